/*
 * Runs picture nodes through their life against a test project whose desktop requests are answered
 * from `answers`: building, writing back, getting sharper pictures, being rebuilt, and being added
 * anew. Most expected widths follow from one rule, the picture's proportions times a card height
 * of 408, rounded. Each test starts from an empty scene and a newly opened project, and those that
 * need a different reply from storing replace it for themselves.
 */
import { beforeEach, expect, test } from 'vitest';
import type { NodeRecord } from '../../../contract/canvas-state';
import { clearScene } from '../../stage/clearing';
import { isPicture, pictureSize, placeholderPicture } from '../../stage/media/pictures';
import { registerThumbIndex } from '../../stage/media/runtimes';
import { nodes } from '../../stage/node-list';
import { type ProjectScope, projectScope } from '../../stage/project-scope';
import { applyNodeQuality } from '../../stage/textures/applying';
import { takeTextures } from '../../stage/textures/taking-over';
import { centerWorld, setView } from '../../stage/view/view';
import { openProject, openTestNodes, pictureURL, storePicture } from '../../test-nodes';
import { addImage } from './add-image';
import { imageKind } from './image-kind';
import { createImageNode, type ImageNode } from './image-node';

const answers = openTestNodes();

function scope(): ProjectScope {
  const open = projectScope();
  if (!open) throw new Error('there is no project');
  return open;
}

// Some tests below replace the answer to `img:write`; it is put back here, so that their order
// does not matter.
beforeEach(() => {
  clearScene();
  openProject('别墅');
  document.getElementById('toasts')?.replaceChildren();
  answers['img:write'] = storePicture;
});

/**
 * Deferring media makes `build` answer at once with a placeholder, so tests can look at the node
 * before any picture has loaded. The check also narrows the type.
 */
function load(record: Omit<NodeRecord, 'id' | 'type'>): ImageNode {
  const node = imageKind.build({ id: 'n1', type: 'image', ...record }, { deferMedia: true });
  if (node instanceof Promise) throw new Error('a placeholder needs no waiting');
  return node;
}

/** What is in view is asked for in a quality of its own meanwhile. */
function lookElsewhere(): void {
  setView({ x: -90_000, y: 0, scale: 1 });
}

function shownSize(node: ImageNode): number[] {
  const picture = node.image();
  return isPicture(picture) ? Object.values(pictureSize(picture)) : [];
}

// The longer side is cut to 1600 pixels: 4000×3000 becomes 1600×1200. The card takes only the
// proportions: 1000 / 4000 × 408 is 102, and 1600 / 900 × 408 is rounded to 725.
test.each([
  // picture, what the card shows of it, the card's width
  [[4000, 3000], [1600, 1200], 544],
  [[1000, 4000], [400, 1600], 102],
  [[1600, 900], [1600, 900], 725],
])('a picture of %s is shown in %s pixels', async ([width = 0, height = 0], shown, cardWidth) => {
  // The recorded `w` and `h` fit none of the pictures, which shows that the card's size comes from
  // the picture.
  const record = { id: 'n1', type: 'image', w: 900, h: 300, source: 'n0' };
  const node = await createImageNode(record, pictureURL(width, height));
  expect(node && shownSize(node)).toEqual(shown);
  expect(node?.size()).toEqual({ width: cardWidth, height: 408 });
  expect(node).toMatchObject({ vdOw: width, vdOh: height, vdSourceId: 'n0' });
});

test('a picture that cannot be decoded leaves nothing behind', async () => {
  const broken = 'data:image/png;base64,AAAA';
  await expect(createImageNode({ id: 'n1', type: 'image' }, broken)).rejects.toThrow('图片解码失败（导入文件损坏）');
  // Decoding comes before building, so a failure leaves no entry in the node list.
  expect(nodes).toEqual([]);
});

test('a loaded picture has its full size before it is seen', () => {
  // 4000 / 2000 × 408 is 816. The size is that before scaling, so the factors of 0.5 do not show
  // in it.
  expect(load({ ow: 4000, oh: 2000, sx: 0.5, sy: 0.5 }).size()).toEqual({ width: 816, height: 408 });
  expect(load({})).toMatchObject({ vdOw: 1024, vdOh: 1024 });
  // Unusable edges count as missing: the picture is taken for a square of 1024, and its card is
  // 408 wide.
  expect(load({ ow: -3, oh: 'high' }).size()).toEqual({ width: 408, height: 408 });
  // The record's size wins over that of the picture handed in, which is a mere placeholder.
  expect(createImageNode({ id: 'n2', type: 'image', ow: 4000, oh: 2000 }, placeholderPicture())).toMatchObject({
    vdOw: 4000,
    vdOh: 2000,
  });
});

const stored: [string, Omit<NodeRecord, 'id' | 'type'>][] = [
  [
    'with everything',
    {
      src: 'content-1.png',
      label: '客厅',
      star: true,
      favorite: true,
      toolKind: 'inpaint',
      source: 'n0',
      workedOn: 'n00',
      generationContext: { prompt: '暖光' },
      imageVersions: [{ src: 'content-0.png' }],
      confirmed: true,
      room: '客厅',
      x: -12,
      y: 34,
      w: 544,
      h: 408,
      ow: 4000,
      oh: 3000,
      rotation: 90,
      sx: 0.5,
      sy: -0.5,
    },
  ],
  ['of an earlier version', { y: 3.4, x: 1, w: 900, h: 300, star: false, label: '', toolKind: 'upscale', mood: '暖' }],
  ['with damaged fields', { x: 'left', y: null, src: 7, imageVersions: {}, ow: -1 } as never],
];

test.each(stored)('a record %s comes back as it was until the node changes', (_, fields) => {
  const record = { id: 'n1', type: 'image', ...fields };
  const node = load(fields);
  // Comparing the JSON texts also covers the order of keys, fields that no code here knows, such
  // as `mood`, and damaged values.
  expect(JSON.stringify(imageKind.write(node))).toBe(JSON.stringify(record));
  // One real change is enough to give up the old record; 500.4 is then written as 500.
  node.x(500.4);
  expect(imageKind.write(node)).toMatchObject({ id: 'n1', type: 'image', x: 500 });
});

test('a changed picture is written in today’s form: rounded, in fixed order, without what is empty', () => {
  const node = load({ label: '', star: false, w: 900, h: 300, ow: 600, oh: 400 });
  // The places are rounded to 0 and 8 and the rotation to 360. `w` and `h` are the card's own
  // 612×408 now, as 600 / 400 × 408 is 612, and no longer the recorded 900×300.
  node.setAttrs({ ...node.getAttrs(), x: 0.4, y: 7.5, rotation: 359.6, scaleX: 1.25, scaleY: 1 });
  expect(JSON.stringify(imageKind.write(node))).toBe(
    '{"id":"n1","type":"image","x":0,"y":8,"w":612,"h":408,"ow":600,"oh":400,"rotation":360,"sx":1.25}',
  );
});

test('no picture changes the size of a card whose record knows it; the first one settles that of any other', async () => {
  lookElsewhere();
  // A thumbnail of 32 pixels is 32 × 21, and a card of its proportions would be 622 wide.
  const src = pictureURL(1000, 667);
  const sized = load({ src, ow: 1000, oh: 667 });
  const silent = load({ src, w: 560 });
  // The known size gives 1000 / 667 × 408, or 612. The silent record has only its `w` and the
  // assumed height: 560 / 1024 × 408 is 223.
  expect([sized.width(), silent.width()]).toEqual([612, 223]);

  // Thumbnails that come along with a project do not know how large their originals are.
  const dataURL = pictureURL(32, 21);
  const thumb = { ok: true, url: dataURL, dataURL, width: 0, height: 0 } as const;
  registerThumbIndex(() => ({ 32: { 'stored.jpg': thumb } }));
  // Only the thumbnail that is read tells the original's size; the one in the index says 0, which
  // settles nothing.
  answers['thumb:read'] = () => ({ ...thumb, width: 1000, height: 667 });

  const moved = load({ src: 'stored.jpg' });
  moved.x(10);
  // Moving the node makes it write a new record, and the assumed 1024 must not get into that as if
  // it were known.
  expect(Object.keys(imageKind.write(moved))).not.toContain('ow');
  for (const node of [sized, silent, moved]) {
    await applyNodeQuality(node, 32);
    expect(shownSize(node)).toEqual([32, 21]);
    expect(node.size()).toEqual({ width: 612, height: 408 });
  }
  // That was no change of the user's, so nothing is to be saved for it.
  expect(imageKind.write(silent)).toEqual({ id: 'n1', type: 'image', src, w: 560 });
  // The next real change does write a new record, and the size learned meanwhile goes along with
  // it.
  silent.x(10);
  expect(imageKind.write(silent)).toMatchObject({ ow: 1000, oh: 667 });
});

test('a node that is built anew shows at once what its earlier one showed, unless the picture is another', async () => {
  lookElsewhere();
  const src = pictureURL(300, 200);
  const earlier = load({ src });
  await applyNodeQuality(earlier, 256);
  // Both new nodes start as placeholders; only the first has the source of the earlier node.
  const [same, other] = [load({ src }), load({ src: pictureURL(30, 20) })];
  takeTextures([earlier], [same, other]);
  // The texture is handed over together with its quality. At 256 pixels, a picture of 300×200 is
  // 171 high.
  expect([shownSize(same), same.vdLodQuality]).toEqual([[256, 171], 256]);
  expect([shownSize(other), other.vdLodQuality]).toEqual([[64, 64], 'placeholder']);
});

test('a new picture is stored, named and put in the middle of the view', async () => {
  setView({ x: 100, y: -50, scale: 0.5 });
  const { node, name } = await addImage(scope(), pictureURL(300, 200));
  // The card's middle is compared, not its corner, as a node's position is its upper left.
  expect(node && [node.x() + node.width() / 2, node.y() + node.height() / 2]).toEqual(centerWorld());
  expect(node).toMatchObject({ vdLabel: '参考图', vdSrc: name });
});

test('a new picture is shown with the thumbnail that it comes back with, upright as that is', async () => {
  setView({ x: 0, y: 0, scale: 0.5 });
  const index = { 256: {}, 1024: {} };
  registerThumbIndex(() => index);
  const thumb = { ok: true, url: pictureURL(171, 256), width: 4000, height: 6000 };
  // The reply gives the file as 6000×4000 but its thumbnails as 4000×6000. The node has to take
  // the latter, or the card would lie on its side around an upright picture.
  answers['img:write'] = () => ({
    ok: true,
    name: 'content-2.jpg',
    w: 6000,
    h: 4000,
    thumbs: { 256: thumb, 1024: thumb },
  });
  const { node } = await addImage(scope(), pictureURL(3, 2));
  expect(node).toMatchObject({ vdOw: 4000, vdOh: 6000, vdLodQuality: 256 });
  expect(node && shownSize(node)).toEqual([171, 256]);
});

// Storing comes first, so a refusal leaves no card behind, and its message reaches the caller
// unchanged.
test('a picture that is not stored does not appear, and whoever brings it is told why', async () => {
  answers['img:write'] = () => ({ ok: false, msg: '保存失败：磁盘已满' });
  await expect(addImage(scope(), pictureURL(3, 2))).rejects.toThrow('保存失败：磁盘已满');
  expect(nodes).toEqual([]);
});

test('a picture whose thumbnail cannot be read now has its card all the same', async () => {
  answers['img:write'] = () => ({ ok: true, name: 'content-1.jpg', w: 300, h: 200 });
  const { node } = await addImage(scope(), pictureURL(3, 2));
  expect(node).toMatchObject({ vdOw: 300, vdOh: 200, vdLodQuality: 'placeholder' });
  // The size in the reply is enough for the final width: 300 / 200 × 408 is 612, though only a
  // placeholder is shown.
  expect(node?.width()).toBe(612);
});
