/*
 * Runs background removal in a real page, from the button or the command through to the new node,
 * its edge and its stored picture. Each test puts one picture on the canvas through
 * `selectPicture`, because the removal takes the selected node. Work goes on after the click, so
 * results are polled for before anything else is checked.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import '../../../../page/styles/index.css';
import { runCommand } from '../../../../shell/keys/commands';
import { select } from '../../../editing/selection/selection';
import { graphStore } from '../../../graph/open-graph';
import { afterMutation } from '../../../stage/after-mutation';
import { undo } from '../../../stage/history/history';
import { loadDataURLImage } from '../../../stage/media/pictures';
import { colorAt } from '../../../stage/media/test-photographs';
import { nodes } from '../../../stage/node-list';
import { cancelNodeWork, workOnCanvas } from '../../../stage/node-work/node-work';
import { openFreshProject, openTestNodes, pictureURL, toasts } from '../../../test-nodes';
import { createImageNode, type ImageNode } from '../image-node';

openTestNodes();
beforeEach(openFreshProject);

async function selectPicture(dataURL: string): Promise<void> {
  const node = await createImageNode(
    { id: 'chair', type: 'image', x: 400, y: 300, src: dataURL, label: '椅子' },
    dataURL,
  );
  afterMutation();
  select(node);
}

test('the subject of a picture comes beside it as a new one, in its full size and without its ground', async () => {
  const canvas = Object.assign(document.createElement('canvas'), { width: 2400, height: 1200 });
  const context = canvas.getContext('2d');
  if (!context) throw new Error('no canvas');
  context.fillStyle = '#f4f2ee';
  context.fillRect(0, 0, 2400, 1200);
  context.fillStyle = '#c00000';
  // The subject covers x 800 to 1600 and y 400 to 800. The samples taken below at 0.1 and 0.5 of
  // each side fall on (240, 120), which is ground, and (1200, 600), which is subject.
  context.fillRect(800, 400, 800, 400);
  await selectPicture(canvas.toDataURL());
  // Needed for the expected place: the new card stands 48 to the right of the old one's edge, at
  // 400 + width + 48.
  const width = nodes[0]?.sceneNode.width() ?? 0;
  await page.getByRole('button', { name: '去除背景' }).click();
  await expect.poll(() => nodes.length).toBe(2);

  const made = nodes[1]?.sceneNode as ImageNode;
  expect(made).toMatchObject({ vdLabel: '椅子 · 去背景', vdToolKind: 'removebg' });
  expect([made.x(), made.y()]).toEqual([400 + width + 48, 300]);
  expect([...graphStore().edges.values()]).toMatchObject([{ from: 'chair', to: made.vdId, role: 'flow' }]);
  // Decodes the source of the node and not what its card shows, since a card may hold a reduced
  // picture that says nothing about the full size.
  const picture = await loadDataURLImage(made.vdSrc ?? '');
  expect([picture.width, picture.height]).toEqual([2400, 1200]);
  expect([colorAt(picture, 0.1, 0.1), colorAt(picture, 0.5, 0.5)]).toEqual(['none', 'r']);

  // A single undo has to take back both the node and its edge.
  await undo();
  expect(nodes).toHaveLength(1);
  expect(graphStore().edges.size).toBe(0);
});

test('a removal that is cancelled leaves nothing behind, and the next one can begin', async () => {
  await selectPicture(pictureURL(300, 200));
  runCommand('removebg');
  // Comes while the first run is still at work on the same picture, so it is refused with a
  // message.
  runCommand('removebg');
  expect(toasts().at(-1)).toBe('正在去除这张图片的背景，完成后再试');
  cancelNodeWork('chair');
  // Waits until the work has gone from the list; checked earlier, the count of nodes could not
  // show that the cancelled run added none.
  await vi.waitFor(() => expect(workOnCanvas()).toEqual([]));
  expect([nodes.length, toasts().some((text) => text?.startsWith('去除背景失败'))]).toEqual([1, false]);
});

test('a picture without a subject is left as it is, and the user is told', async () => {
  await selectPicture(pictureURL(300, 200));
  await page.getByRole('button', { name: '去除背景' }).click();
  await expect.poll(toasts).toContain('去除背景失败：这张图片没有能与主体分开的背景');
  expect(nodes).toHaveLength(1);
});
