import { sourcesAt } from '../../canvas/graph/connected';
import { picturesGiven } from '../../canvas/graph/given-pictures';
import { pictureName } from '../../canvas/kinds/image/image-node';
import { followMutations } from '../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { mediaNodeSource, mediaNodeTransform } from '../../canvas/stage/media/sources';
import { canvasNodes, nodeById } from '../../canvas/stage/node-list';
import { redrawAround } from '../../canvas/stage/scene/redrawing-nodes';
import type { EdgeRecord } from '../../contract/canvas-state';
import { type Compared, type CompareNode, isCompareNode, sideOf } from './compare-node';

/** What a picture at an input takes the place of. */
const SIDES: Readonly<Record<string, 'ref' | 'gen'>> = { a: 'ref', b: 'gen' };

/** A picture that is connected to a comparison is compared from then on. */
export function compareInput(card: CompareNode, { from, port }: Readonly<EdgeRecord>): void {
  const side = SIDES[port];
  const [picture] = picturesGiven(nodeById(from));
  if (!side) return;
  const before = { [`${side}Before`]: sideOf(card.vdCompare, side) };
  redrawAround([card], () => Object.assign(card.vdCompare, before, picture && shownOf(picture, side)));
}

/** Of a generator or a tool that is connected to a comparison, that shows what has been made last, whenever that comes. */
export function followComparedMakers(): void {
  followMutations('labels', () => {
    for (const card of canvasNodes().filter(isCompareNode)) {
      for (const [port, side] of Object.entries(SIDES)) {
        const [maker] = sourcesAt(card, port);
        const [picture] = picturesGiven(maker);
        if (!picture || picture === maker || picture.vdId === card.vdCompare[`${side}Id`]) continue;
        redrawAround([card], () => Object.assign(card.vdCompare, shownOf(picture, side)));
      }
    }
  });
}

function shownOf(picture: CanvasNode, side: 'ref' | 'gen'): Partial<Compared> {
  return {
    [`${side}Id`]: picture.vdId,
    [`${side}Src`]: mediaNodeSource(picture),
    [`${side}Turned`]: mediaNodeTransform(picture),
    [`${side}Label`]: pictureName(picture) || (side === 'ref' ? '参考图' : '生成图'),
  };
}

/** Without that edge, the comparison shows what it did before; an undo brings the picture back. */
export function forgetInput(card: CompareNode, { from, port }: Readonly<EdgeRecord>) {
  const side = SIDES[port];
  if (!side) return undefined;
  const { vdCompare } = card;
  const before = vdCompare[`${side}Before`];
  // Cards of earlier versions have not noted it: they keep the picture, and no line to it.
  if (!before && vdCompare[`${side}Id`] !== from) return undefined;
  const shown = { ...sideOf(vdCompare, side), [`${side}Before`]: before };
  const earlier = { [`${side}Id`]: '', ...before, [`${side}Before`]: undefined };
  redrawAround([card], () => Object.assign(vdCompare, earlier));
  return {
    putBack: (again: CompareNode) => redrawAround([again], () => Object.assign(again.vdCompare, shown)),
  };
}
