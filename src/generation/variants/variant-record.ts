import { NODE_CARD_H, NODE_CARD_MIN_W } from '../../canvas/engine/constants';
import type { CanvasNode } from '../../canvas/engine/node-kinds';
import { fastVisualNodeRect } from '../../canvas/engine/view/boxes';
import type { Point } from '../../canvas/engine/view/view';
import type { NodeRecord } from '../../contract/canvas-state';
import { clonePlain } from '../../contract/plain';
import { fmtTime } from '../../shell/page-elements';

interface Size {
  w: number;
  h: number;
}

interface Made {
  id: string;
  /** The stored pictures. */
  names: string[];
  recipe: { engineId: string; styleName: string; aspect: string };
  at: Point;
  /** In pixels, of the picture that is shown: a generator has no shape of its own. */
  shown?: Size;
  /** The room's style reference that they were made by. */
  reference?: { version: unknown; nodeId: unknown };
}

const ASPECTS = new Map([
  ['1:1', 1],
  ['16:9', 16 / 9],
  ['9:16', 9 / 16],
  ['4:3', 4 / 3],
  ['3:2', 3 / 2],
]);

/** The record of a new card of results, made from a node. */
export function variantRecord(source: CanvasNode, { id, names, recipe, at, shown, reference }: Made): NodeRecord {
  return {
    id,
    type: 'variant',
    x: Math.round(at.x),
    y: Math.round(at.y),
    vdW: cardWidth(recipe.aspect, source, shown),
    vdH: NODE_CARD_H,
    results: names,
    cur: 0,
    recipe: clonePlain(recipe),
    engine: recipe.engineId,
    styleName: recipe.styleName,
    time: fmtTime(Date.now()),
    source: source.vdId,
    ...(source.vdRoom && { room: source.vdRoom }),
    ...(reference && { refVersion: reference.version, refId: reference.nodeId }),
  };
}

/** As wide as the aspect asks; else as wide as the source, or the picture itself, within bounds. */
function cardWidth(aspect: string, source: CanvasNode, { w = 0, h = 1 }: Partial<Size> = {}): number {
  const { width, height } = fastVisualNodeRect(source);
  const shape = Math.min(1.7, Math.max(0.75, (source.vdParams ? w / h : width / height) || 0));
  return Math.max(NODE_CARD_MIN_W, Math.round(NODE_CARD_H * (ASPECTS.get(aspect) ?? shape)));
}
