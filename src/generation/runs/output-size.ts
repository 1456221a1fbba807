import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { NODE_CARD_H, NODE_CARD_MIN_W } from '../../canvas/stage/constants';
import { mediaNodeSizeForOutput } from '../../canvas/stage/media/outputs';
import type { Size } from '../../canvas/stage/media/pictures';
import { fastVisualNodeRect } from '../../canvas/stage/view/boxes';
import { clamp } from '../../contract/numbers';
import { aspectValue, closestAspect } from '../../providers/pictures/closest';
import { getCapabilities } from '../../providers/registry/capabilities';
import { resolveImageSize } from '../../providers/requests/pixel-sizes';
import type { GeneratorParams } from '../recipes/generator-params';

/** Cards of pictures that are narrower or wider than this keep the shape of the last one that is not. */
const RATIO = { least: 0.55, most: 1.9 };

const USUAL = 16 / 9;

/** How large the card of a result will be. One without an aspect of its own takes that of its source. */
export function expectedGeneratorOutputSize({ aspect }: { aspect: string }, source?: CanvasNode): Size {
  const ratio = clamp(aspectValue(aspect) || ratioOfNode(source), RATIO.least, RATIO.most);
  return { width: Math.max(NODE_CARD_MIN_W, Math.round(NODE_CARD_H * ratio)), height: NODE_CARD_H };
}

/**
 * How wide the card of a picture can be when it comes: it has the shape of the picture, and some models draw in few shapes
 * only.
 */
export function widestOutput({ engineId, model = '', size, aspect }: GeneratorParams, source?: CanvasNode): number {
  const ratio = aspectValue(aspect) || ratioOfNode(source);
  const asked = aspectValue(aspect) ? aspect : closestAspect(ratio, getCapabilities(engineId, model).aspects);
  const [across = 0, down = 0] = resolveImageSize(size, asked, model)?.split('x').map(Number) ?? [];
  return Math.round(NODE_CARD_H * Math.max(ratio, aspectValue(asked), across / down || 0));
}

function ratioOfNode(node?: CanvasNode): number {
  if (!node) return USUAL;
  const { w, h } = mediaNodeSizeForOutput(node);
  if (w && h) return w / h;
  const { width, height } = fastVisualNodeRect(node);
  return width && height ? width / height : USUAL;
}
