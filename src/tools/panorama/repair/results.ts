import { fedBy } from '../../../canvas/graph/connected';
import type { ImageFields } from '../../../canvas/kinds/image/add-image';
import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import type { Size } from '../../../canvas/stage/media/pictures';
import { presentNode } from '../../../canvas/stage/merged-nodes';
import { fastVisualNodeRect } from '../../../canvas/stage/view/boxes';
import { freePlaceAt } from '../../../canvas/stage/view/free-place';
import type { Point } from '../../../canvas/stage/view/view';
import type { ToolNode } from '../../tool-node';

const [GAP, GAP_TO_TOOL] = [40, 48];

/** Where a repaired panorama belongs: right of its tool, below all that has come from that before, and on nothing else. */
export function placeOfRepaired(card: ToolNode, size: Size): Point {
  const tool = fastVisualNodeRect(card);
  const below = fedBy(card)
    .map(fastVisualNodeRect)
    .map((box) => box.y + box.height + GAP);
  const at = { x: Math.round(tool.x + tool.width + GAP_TO_TOOL), y: Math.round(Math.max(tool.y, ...below)) };
  return freePlaceAt({ ...at, ...size });
}

/** What a repaired panorama is, but for its place: it belongs to the room that it shows. */
export function describeRepaired({ vdId: source }: ToolNode, from: CanvasNode, label: string): ImageFields {
  const { vdRoom: room } = presentNode(from.vdId) ?? from;
  return {
    label,
    toolKind: 'panorama-repair',
    source,
    workedOn: from.vdId,
    room,
    edge: { from: source, port: 'source', role: 'flow' },
  };
}
