/*
 * Tests the export and the opening of the folder with the desktop's answers replaced. `exported`
 * records what would be sent, and the toasts show what the user is told, in order.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { createImageNode } from '../../canvas/kinds/image/image-node';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { placeholderPicture } from '../../canvas/stage/media/pictures';
import { openFreshProject, openTestNodes, pictureURL, toasts } from '../../canvas/test-nodes';
import { exportProjectImagesToFolder, openImageFolder } from './project-folder';

/**
 * Not a stored picture, so the export has to leave it out.
 */
const PICTURE = pictureURL(3, 2);

const exported = vi.fn();

openTestNodes({
  'project:exportImages': exported,
  'project:openFolder': () => ({ ok: false, msg: '文件夹不存在：/projects/别墅/Content' }),
});
beforeEach(openFreshProject);

function node(src: string, label = '') {
  const made = createImageNode({ id: src, type: 'image', src, label }, placeholderPicture());
  afterMutation();
  return made;
}

test('the stored pictures of the canvas are copied out once each, under their names', async () => {
  exported.mockResolvedValueOnce({ ok: true, dir: '', copied: 1, skipped: 1 });
  // The canvas is still empty, so this gives the first toast and sends no request; the answer
  // prepared above is left for the second call.
  await exportProjectImagesToFolder();
  node('a.png', '客厅');
  node('a.png', '客厅 副本');
  node(PICTURE, '未存');
  node('b.png').rotation(90);
  await exportProjectImagesToFolder();
  const items = [
    { name: 'a.png', label: '客厅' },
    { name: 'b.png', label: '图片', turned: { rotation: 90, flipX: false, flipY: false } },
  ];
  // One call for two exports. The second a.png is missing because the first, with its label 客厅,
  // already stands for that file.
  expect(exported.mock.calls).toEqual([[{ projectPath: '/projects/别墅', items }]]);
  await openImageFolder();
  expect(toasts()).toEqual([
    '项目里还没有存到文件夹的图片',
    '正在导出 2 张图片…',
    '已导出 1 张到「导出图片」，跳过 1 张',
    '文件夹不存在：/projects/别墅/Content',
  ]);
});
