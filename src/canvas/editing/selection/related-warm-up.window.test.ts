/*
 * Asks for the warm-up around a chosen picture and checks which others are queued to become sharp.
 * The queue's `enqueueLod` only writes the ids into `asked`, so their order can be compared too.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { createImageNode, type ImageNode } from '../../kinds/image/image-node';
import { clearScene } from '../../stage/clearing';
import { placeholderPicture } from '../../stage/media/pictures';
import { rebuildNodeIndex } from '../../stage/node-list';
import { openTestNodes } from '../../test-nodes';
import { scheduleRelatedMediaWarmup } from './related-warm-up';

/** The nodes that were to become sharp. */
let asked: string[] = [];

vi.mock(import('../../stage/textures/queue'), async (original) => ({
  ...(await original()),
  enqueueLod: ({ vdId }) => void asked.push(vdId),
}));

openTestNodes();

beforeEach(() => {
  clearScene();
  asked = [];
});

function put(id: string, x: number, record = {}): ImageNode {
  const node = createImageNode({ id, type: 'image', src: `${id}.jpg`, x, ...record }, placeholderPicture());
  node.vdLodQuality = 'placeholder';
  return node;
}

// All lie in view: what does not is hidden as soon as the canvas has been drawn.
test('what a picture was made from, and the nearest of its room, are prepared once', async () => {
  put('source', 90);
  // Put down out of order, so that only the distance can sort them: of the six, those at 10 to 40
  // are taken, four being the most in a project that is not large.
  for (const x of [5, 3, 1, 4, 2, 6]) put(`living ${x}`, x * 10, { room: '客厅' });
  put('bedroom', 1, { room: '卧室' });
  const chosen = put('chosen', 0, { room: '客厅', source: 'source' });
  rebuildNodeIndex();
  scheduleRelatedMediaWarmup(chosen);
  await vi.waitFor(() => expect(asked).toEqual(['source', 'living 1', 'living 2', 'living 3', 'living 4']));
  scheduleRelatedMediaWarmup(chosen);
  // Well beyond the delay of 90 milliseconds. The same node with the same neighbours gives the
  // same key, so nothing is asked for again.
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(asked).toHaveLength(5);
});
