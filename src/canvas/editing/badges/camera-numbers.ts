/*
 * Numbers the pictures that generators take as cameras and keeps those numbers on the nodes as
 * badges. Each change of connections or nodes works out the whole assignment anew from the edges
 * of the graph and hands it to `showNumbers`, which finds out what differs. Nothing is stored here
 * between updates.
 */
import { paintPieces } from '../../cards/paint-pieces';
import { sourcesAt } from '../../graph/connected';
import { camerasGiven } from '../../graph/given-pictures';
import { followConnections, graphStore } from '../../graph/open-graph';
import { followMutations } from '../../stage/after-mutation';
import { MAX_GENERATOR_CAMERAS, SELECT_BLUE } from '../../stage/constants';
import { nodeById } from '../../stage/node-list';
import type { Badge } from '../../stage/node-looks';
import { showNumbers } from './numbers';

/** Whatever shows a generator what to build upon has the number of that camera. */
export function startCameraNumbers(): void {
  const number = showNumbers(cameraBadge);
  const update = () =>
    number(
      new Map(
        [...structureCameraAssignments()].flatMap(([id, camera]) => {
          // An id without a node on the canvas is passed over.
          const node = nodeById(id);
          return node ? [[node, camera]] : [];
        }),
      ),
    );
  followConnections(update);
  followMutations('badges', update);
}

/** The number of each camera, by its node's id. One that serves several generators keeps its first. */
export function structureCameraAssignments(): Map<string, number> {
  const inputs = [...graphStore().edges.values()].filter(({ port }) => port === 'structure');
  const cameras = new Map<string, number>();
  // The set names each generator once, in the order of its first `structure` edge. That order
  // decides whose number a shared picture shows.
  for (const target of new Set(inputs.flatMap(({ to }) => nodeById(to) ?? []))) {
    const given = sourcesAt(target, 'structure').flatMap(camerasGiven);
    // Doubles go before the cut, so a picture that arrives by two ways does not use up two
    // numbers.
    const ids = new Set(given.map(({ picture }) => picture.vdId));
    for (const [place, id] of [...ids].slice(0, MAX_GENERATOR_CAMERAS).entries()) {
      // A picture numbered earlier still takes up its place here. With a, b in one generator and
      // b, c in the next, b stays 2 and c becomes 2 as well, being second in its own generator.
      if (!cameras.has(id)) cameras.set(id, place + 1);
    }
  }
  return cameras;
}

function cameraBadge(camera: number): Badge {
  const plate = { x: 0, y: 0, width: 18, height: 18 };
  const number = { ...plate, y: 3.75, text: `${camera}`, isBold: true, tone: '#ffffff', align: 'center' } as const;
  return {
    side: 'left',
    width: 18,
    height: 18,
    inset: 6,
    tip: `机位 ${camera}`,
    draw(pen) {
      Object.assign(pen, { shadowColor: 'rgba(0, 0, 0, 0.28)', shadowBlur: 4, shadowOffsetY: 1 });
      paintPieces(pen, [{ ...plate, radius: 6, fill: SELECT_BLUE }], 1);
      // The shadow belongs to the filled plate alone; left on, it would also fall from the border
      // and the digit.
      pen.shadowColor = 'transparent';
      paintPieces(pen, [{ ...plate, radius: 6, stroke: 'panel', strokeWidth: 1.5 }, number], 1);
    },
  };
}
