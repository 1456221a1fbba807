/*
 * Sets up a mark tool for generator tests: one card whose graph traits report a camera's source,
 * and a generator input that hands out the same camera.
 */
import { KIND_TRAITS } from '../canvas/cards/kind-traits';
import type { CanvasNode } from '../canvas/stage/canvas-node';
import { registerNodeKind } from '../canvas/stage/node-kinds';
import { putCard } from '../canvas/stage/test-canvas';
import { type MarkCamera, registerGeneratorInputs } from './inputs';

/** Puts a card on the canvas that stands for a mark tool with one picture. */
export function putMarks(camera: MarkCamera): CanvasNode {
  const card = Object.assign(putCard('marks', 0, 900, 100, 100, 'tool'), { vdToolKind: 'mark' });
  registerNodeKind({
    ...KIND_TRAITS.tool,
    type: 'tool',
    // The card is on the canvas already, so building from a record gives back this same one.
    build: () => card,
    write: ({ vdId: id }) => ({ id, type: 'tool' }),
    graph: { ...KIND_TRAITS.tool.graph, cameras: () => [camera.sourceId] },
  });
  registerGeneratorInputs({ markCameras: () => [camera] });
  return card;
}
