import { pictureName } from '../../canvas/kinds/image/image-node';
import { mediaNodeSource, mediaNodeTransform } from '../../canvas/stage/media/sources';
import { nodeById } from '../../canvas/stage/node-list';
import { redrawAround } from '../../canvas/stage/scene/redrawing-nodes';
import type { EdgeRecord } from '../../contract/canvas-state';
import { standsFor } from '../newest-results';
import type { CompareNode } from './compare-node';

type Compared = CompareNode['vdCompare'];

/** What a picture at an input takes the place of. */
const SIDES: Readonly<Record<string, 'ref' | 'gen'>> = { a: 'ref', b: 'gen' };

/** What was shown before a picture was connected, by the edge. */
const before = new Map<string, Partial<Compared>>();

/** A picture that is connected to a comparison is compared from then on. */
export function compareInput(card: CompareNode, { id, from, port }: Readonly<EdgeRecord>): void {
  const side = SIDES[port];
  const source = nodeById(from);
  const [picture] = source ? standsFor(source) : [];
  if (!side || !picture) return;
  before.set(id, sideOf(card.vdCompare, side));
  const shown: Partial<Compared> = {
    [`${side}Id`]: picture.vdId,
    [`${side}Src`]: mediaNodeSource(picture),
    [`${side}Turned`]: mediaNodeTransform(picture),
    [`${side}Label`]: pictureName(picture) || (side === 'ref' ? '参考图' : '生成图'),
  };
  redrawAround([card], () => Object.assign(card.vdCompare, shown));
}

/** Without that edge, the comparison shows what it did before; an undo brings the picture back. */
export function forgetInput(card: CompareNode, { id, port }: Readonly<EdgeRecord>) {
  const side = SIDES[port];
  const earlier = before.get(id);
  if (!side || !earlier) return undefined;
  const shown = sideOf(card.vdCompare, side);
  redrawAround([card], () => Object.assign(card.vdCompare, earlier));
  return {
    putBack: (again: CompareNode) => redrawAround([again], () => Object.assign(again.vdCompare, shown)),
  };
}

function sideOf(compared: Compared, side: 'ref' | 'gen'): Partial<Compared> {
  return Object.fromEntries(Object.entries(compared).filter(([name]) => name.startsWith(side) && name !== 'refRole'));
}
