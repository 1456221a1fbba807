/*
 * Checks how a picture gets from a data URL into the project and onto the canvas: its place,
 * label, selection and message, and the reasons given on failure. Each test starts from a freshly
 * opened project, and `answers` lets a test replace what a request returns.
 */
import { beforeEach, expect, test } from 'vitest';
import { nodes } from '../../stage/node-list';
import { changeProject } from '../../stage/project-scope';
import { selection } from '../../stage/selection';
import { setView } from '../../stage/view/view';
import { openFreshProject, openTestNodes, pictureURL, toasts } from '../../test-nodes';
import { addImageFromDataURL } from './add-from-data-url';
import { selectedMediaInfo } from './media-info';
import { saveProjectImageDataURL } from './store-image';

const answers = openTestNodes();
beforeEach(openFreshProject);

test('a picture comes into the middle of the view, and the next one beside the node that it was made from', async () => {
  // With this view the middle lies at world x 0, so a centred card begins at minus half its own
  // width.
  setView({ x: 400, y: 300, scale: 1 });
  const first = await addImageFromDataURL(pictureURL(300, 200), '客厅');
  const box = first.node?.getSelfRect();
  expect(first.node?.x()).toBe(Math.round(-(box?.width ?? 0) / 2));
  expect(toasts()).toEqual(['已保存「客厅」到画布']);
  expect(selectedMediaInfo()).toMatchObject({
    id: first.id,
    label: '客厅',
    dataURL: expect.stringMatching(/^data:image/),
  });

  // An undefined label falls back to the default one, and `silent` keeps the count of messages
  // below at one.
  const { node } = await addImageFromDataURL(pictureURL(300, 200), undefined, first.node, 'upscale', { silent: true });
  expect(node).toMatchObject({ vdLabel: '处理结果', vdToolKind: 'upscale' });
  expect(node?.position()).toEqual({
    x: (first.node?.x() ?? 0) + (first.node?.width() ?? 0) + 48,
    y: first.node?.y(),
  });
  expect(selection()).toEqual([node]);
  expect(toasts()).toHaveLength(1);
});

test('a picture can be stored without a node', async () => {
  const picture = pictureURL(3, 2);
  expect(await saveProjectImageDataURL(picture)).toEqual({ name: picture, w: 1, h: 1 });
  expect(nodes).toEqual([]);
});

test.each([addImageFromDataURL, saveProjectImageDataURL])(
  'without a project, and when the picture cannot be stored, it fails with the reason',
  async (store) => {
    // The project is closed second on purpose: writing still fails then, so the changed message
    // shows that the missing project is noticed first.
    answers['img:write'] = () => ({ ok: false, msg: '磁盘已满' });
    await expect(store(pictureURL(3, 2))).rejects.toThrow('磁盘已满');
    changeProject(null);
    await expect(store(pictureURL(3, 2))).rejects.toThrow('请先打开项目');
  },
);
