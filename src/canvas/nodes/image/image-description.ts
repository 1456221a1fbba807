/*
 * Builds the texts that describe a picture node in three lengths, from its label, size, model and
 * enlargement; parts that are empty drop out together with their separators.
 */
import { aliasOf } from '../../../providers/registry/model-names';
import type { NodeDescription } from '../../engine/node-kinds';
import type { ImageNode } from './image-node';
import { enlargedBy, upscaleSummary } from './upscale-texts';

/** What a tool puts before the label of a picture that it has enlarged. */
const UPSCALE_PREFIX = /^高清放大\s+[^·]*·\s*短边\d+\s*·\s*/;

const LONGEST_LABEL = 24;

export function describeImage(node: ImageNode): NodeDescription {
  const { vdLabel, vdSrc, vdOw, vdOh, vdUpscale: upscale, vdRecipe } = node;
  const label = vdLabel || '图片';
  const card = sizeText(node.width(), node.height());
  // The picture's own size when both edges are known, otherwise that of its card.
  const size = vdOw && vdOh ? sizeText(vdOw, vdOh) : card;
  const enlarged = upscale ? `${enlargedBy(upscale)} ${upscale.resolution.toUpperCase()}`.trim() : '';
  const sharp = upscale?.sharpened ? '锐' : '';
  const file = vdSrc ? ` ${vdSrc.split('.').at(-1)?.toUpperCase()}` : '';

  const short = joined(label, size, aliasOf(vdRecipe?.model), enlarged, sharp);
  // In the compact text the tool's prefix goes before the label is shortened, so that the letters
  // left are spent on the label proper.
  return {
    short,
    full: joined(`图片：${short}${file}`, `画布 ${card}`, upscaleSummary(upscale, true)),
    compact: joined(shortened(label.replace(UPSCALE_PREFIX, '')), size, `${enlarged} ${sharp}`.trim()),
  };
}

function shortened(label: string): string {
  // Spreading splits by code points, so no surrogate pair is cut in half. Of 30 letters, 23 stay,
  // and the ellipsis makes 24.
  const letters = [...label];
  return letters.length > LONGEST_LABEL ? `${letters.slice(0, LONGEST_LABEL - 1).join('')}…` : label;
}

function sizeText(width: number, height: number): string {
  return `${Math.round(width)}×${Math.round(height)}`;
}

function joined(...parts: string[]): string {
  return parts.filter(Boolean).join(' · ');
}
