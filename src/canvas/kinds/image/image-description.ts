/*
 * Turns a picture's node into three texts, which share one label, one size and one upscale note.
 * The short text is built first, the full one wraps it and adds the card's size, and the compact
 * one starts anew from the bare label. Every label is closed by `ended` before a size follows it.
 */
import { aliasOf } from '../../../providers/registry/model-names';
import { joined } from '../../../shell/texts';
import { mediaNodeSizeForOutput } from '../../stage/media/outputs';
import type { NodeDescription } from '../../stage/node-looks';
import { type ImageNode, pictureName } from './image-node';
import { enlargedBy, upscaleSummary } from './upscale-texts';

/** What a tool puts before the label of a picture that it has enlarged. */
const UPSCALE_PREFIX = /^高清放大\s+[^·]*·\s*短边\d+\s*·\s*/;

const LONGEST_LABEL = 24;

/** After such letters, numbers would run from right to left, too: "600×400" would be read as "400×600". */
const RIGHT_TO_LEFT = /[\p{Script=Hebrew}\p{Script=Arabic}]/u;
const LEFT_TO_RIGHT_MARK = '\u200e';

export function describeImage(node: ImageNode): NodeDescription {
  const { vdSrc, vdUpscale: upscale, vdRecipe } = node;
  const label = pictureName(node) || '图片';
  const card = sizeText(node.width(), node.height());
  const { w, h } = mediaNodeSizeForOutput(node);
  // If either edge is 0, the card's own size stands in, so that half a size is never shown.
  const size = w && h ? sizeText(w, h) : card;
  const enlarged = upscale ? `${enlargedBy(upscale)} ${upscale.resolution.toUpperCase()}`.trim() : '';
  const sharp = upscale?.sharpened ? '锐' : '';
  const file = vdSrc ? ` ${vdSrc.split('.').at(-1)?.toUpperCase()}` : '';

  const short = joined(ended(label), size, aliasOf(vdRecipe?.model), enlarged, sharp);
  return {
    short,
    full: joined(`图片：${short}${file}`, `画布 ${card}`, upscaleSummary(upscale, true)),
    compact: joined(ended(shortened(label.replace(UPSCALE_PREFIX, ''))), size, `${enlarged} ${sharp}`.trim()),
  };
}

function ended(label: string): string {
  return RIGHT_TO_LEFT.test(label) ? label + LEFT_TO_RIGHT_MARK : label;
}

/**
 * Counts code points, so that no surrogate pair is cut in two. A label of 24 stays; one of 25
 * keeps 23 and gets the ellipsis.
 */
function shortened(label: string): string {
  const letters = [...label];
  return letters.length > LONGEST_LABEL ? `${letters.slice(0, LONGEST_LABEL - 1).join('')}…` : label;
}

function sizeText(width: number, height: number): string {
  return `${Math.round(width)}×${Math.round(height)}`;
}
