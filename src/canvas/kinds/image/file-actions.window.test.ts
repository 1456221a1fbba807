/*
 * Exercises saving, reading, copying and revealing pictures of nodes, with the desktop's answers
 * stubbed and the project's files served by a replaced `fetch`. Where an answer matters, it is
 * queued first; then the requests that got through and the messages shown are compared.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { afterMutation } from '../../stage/after-mutation';
import { clearScene } from '../../stage/clearing';
import { loadDataURLImage, placeholderPicture } from '../../stage/media/pictures';
import { changeProject } from '../../stage/project-scope';
import { openProject, openTestNodes, pictureURL, toasts } from '../../test-nodes';
import { copyImageSrcToClipboard, downloadImageByNode, revealImageInFolder, srcToDataURL } from './file-actions';
import { createImageNode } from './image-node';

const PICTURE = pictureURL(3, 2);

const saveDialog = vi.fn();
const revealed = vi.fn();

openTestNodes({
  'export:png': saveDialog,
  'project:revealImage': revealed,
  'clipboard:writeImage': () => ({ ok: false, msg: '图片格式无法复制' }),
});

/**
 * Kept before `fetch` is replaced, so that the replacement can pass other addresses on without
 * calling itself.
 */
const readAddress = window.fetch;
const stored = await (await fetch(PICTURE)).blob();

beforeEach(() => {
  clearScene();
  openProject('别墅');
  document.getElementById('toasts')?.replaceChildren();
  // Must come before the spy below, whose implementation it would wipe. Answers left over from an
  // earlier test go, too.
  vi.resetAllMocks();
  // Of the project's pictures, there is one.
  vi.spyOn(window, 'fetch').mockImplementation(async (address) => {
    if (!String(address).startsWith('pictures/')) return readAddress(address);
    // A new response each time, since a body can be read only once, while the blob can be read
    // again.
    return String(address).endsWith('/a.png') ? new Response(stored) : new Response(null, { status: 404 });
  });
});

function node(src: string, label = '') {
  const made = createImageNode({ id: src, type: 'image', src, label }, placeholderPicture());
  afterMutation();
  return made;
}

test('a picture is downloaded under a name that every system takes', async () => {
  saveDialog
    .mockResolvedValueOnce('/home/lin/客厅.png')
    .mockResolvedValueOnce(null)
    .mockRejectedValueOnce('磁盘空间不足');
  for (const name of ['客厅/南: 一稿', ' ', '长'.repeat(99)]) await downloadImageByNode(node('a.png'), name);
  const gone = node('gone.png');
  await downloadImageByNode(gone, '客厅');
  await downloadImageByNode(node(''), '客厅');
  // The slash and the colon become dashes, a blank name gets the default, and 99 characters are
  // cut to 80. The missing file and the empty source never reach the dialog.
  expect(saveDialog.mock.calls).toEqual(
    ['客厅-南- 一稿', '岚筑导出', '长'.repeat(80)].map((name) => [{ dataURL: PICTURE, name }]),
  );
  const turned = node('a.png');
  turned.rotation(90);
  await downloadImageByNode(turned, '客厅');
  expect(await loadDataURLImage(saveDialog.mock.calls.pop()?.[0].dataURL)).toMatchObject({ width: 2, height: 3 });
  // The canvas still shows a small copy of this one.
  gone.image(await createImageBitmap(stored));
  await downloadImageByNode(gone, '客厅');
  const unavailable = '这张图没有可下载的原图';
  // The cancelled dialog adds no message, nor does the turned picture, for which no path was
  // queued.
  expect(toasts()).toEqual(['图片已导出：/home/lin/客厅.png', '下载失败：磁盘空间不足', ...Array(3).fill(unavailable)]);
});

test('any source becomes a data URL, or its failure names it', async () => {
  expect(await srcToDataURL('a.png')).toBe(PICTURE);
  const blob = URL.createObjectURL(await (await fetch(PICTURE)).blob());
  // This one is drawn on a canvas and encoded anew, so its bytes may differ from PICTURE.
  expect(await srcToDataURL(blob)).toMatch(/^data:image\/png;base64,/);
  await expect(srcToDataURL('gone.png')).rejects.toThrow('图片加载失败（来源：gone.png）');
  await expect(copyImageSrcToClipboard('')).rejects.toThrow('没有可读取的图片');
  await expect(copyImageSrcToClipboard('a.png')).rejects.toThrow('图片格式无法复制');
});

test('only stored pictures are looked for in the file manager', async () => {
  revealed.mockResolvedValueOnce({ ok: true, path: '' }).mockResolvedValueOnce({ ok: false, msg: '打开文件夹失败：…' });
  const stored = node('a.png');
  // The first two use up the queued answers; a data URL and an empty source are turned away before
  // any request.
  for (const shown of [stored, stored, node(PICTURE), node('')]) await revealImageInFolder(shown);
  changeProject(null);
  await revealImageInFolder(stored);
  expect(revealed.mock.calls).toEqual([1, 2].map(() => [{ projectPath: '/projects/别墅', name: 'a.png' }]));
  expect(toasts()).toEqual([
    '已在文件夹中定位',
    '打开文件夹失败：…',
    '这张图还没存进项目文件夹，先在画布上保存后再试',
    '这张图没有文件可以定位',
    '还没有打开项目',
  ]);
});
