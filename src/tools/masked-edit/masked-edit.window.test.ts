/*
 * Runs masked edits from a picture on the canvas to the finished node, with a test engine in place
 * of a service. The checks look at both ends: what the engine was sent, and which pixels of the
 * result differ from the source. They rely on the engine's answer having full blue with red and
 * green nearly as sent, so a pasted pixel shows both that it was replaced and where it came from.
 * The last test covers refusals and a failed save.
 */
import { beforeEach, expect, test } from 'vitest';
import { loadImageElement } from '../../canvas/stage/media/pictures';
import { mediaNodeSource } from '../../canvas/stage/media/sources';
import { canvasNodes, nodeById } from '../../canvas/stage/node-list';
import { openFreshProject, openTestNodes, pictureURL, putNode, storePicture } from '../../canvas/test-nodes';
import { isErrorNode } from '../../orders/failed/error-node';
import { readCosts } from '../../orders/log/generation-log';
import { retryErrorNode } from '../../orders/retrying/retry';
import { openTestEngine } from '../../orders/test-engine';
import { saveConfig } from '../../providers/engine-configs';
import { asDataURL, emptyCanvas } from '../../shell/workers/off-screen';
import { startMaskedEdits } from './prepare-masked-edit';
import { runMaskedEdit } from './run';
import { chart, makeBlue, pixelsOf, sentIn } from './test-pictures';

const answers = openTestNodes();
const engine = openTestEngine(answers);
// Registers the step that pastes the area back. It is needed once, before the first order
// finishes.
startMaskedEdits();

// Costs are cleared so that each test counts its own, and saving works again even if a test broke
// off while the disk was failing.
beforeEach(() => {
  openFreshProject();
  localStorage.removeItem('vd_costs');
  answers['img:write'] = storePicture;
});

/** Transparent in a box, given in parts of the picture. */
async function maskOf(width: number, height: number, [x, y, w, h]: readonly number[]): Promise<string> {
  const { canvas, context } = emptyCanvas({ width, height });
  // Opaque everywhere first, then cleared in the box. A box without size clears nothing, which
  // gives a mask with no area to repaint.
  context.fillRect(0, 0, width, height);
  context.clearRect(Number(x) * width, Number(y) * height, Number(w) * width, Number(h) * height);
  return asDataURL(await canvas.convertToBlob());
}

/**
 * In a picture of 300×400 this is 150 to 225 across and 200 to 300 down.
 */
const BOX = [0.5, 0.5, 0.25, 0.25] as const;

test.each([
  ['an upright photograph, which the model cannot make', 'flux-pro', { w: 300, h: 400 }, {}, BOX, 5],
  ['the same through a mask', 'gpt-image-1', { w: 300, h: 400 }, {}, BOX, 5],
  ['a wide one at its border', 'gpt-image-1', { w: 640, h: 240 }, {}, [0, 0.25, 0.25, 0.5], 5],
  ['a turned and mirrored one', 'flux-pro', { w: 400, h: 300 }, { rotation: 90, sx: -1 }, BOX, 0],
])(
  'only the area changes, and what is in it lies where it was: %s',
  async (_what, model, size, turned, box, feather) => {
    saveConfig('custom', { apiKey: 'any', baseURL: 'https://own.example', model });
    const src = await chart(size.w, size.h);
    await putNode({ id: 'room', type: 'image', x: 0, y: 0, ow: size.w, oh: size.h, src, ...turned });
    // A quarter turn swaps the sides: 400×300 is seen as 300×400, and the mask follows what is
    // seen.
    const seen = 'rotation' in turned ? { w: size.h, h: size.w } : size;
    engine.fates.push(makeBlue);
    // Half the size of the picture, so the mask has to be scaled when the area is sent and pasted.
    const maskDataURL = await maskOf(seen.w / 2, seen.h / 2, box);
    const made = await runMaskedEdit({
      engineId: 'custom',
      sourceId: 'room',
      maskDataURL,
      feather,
      prompt: '换成深色沙发',
    });

    const now = await pixelsOf(mediaNodeSource(made.node));
    const { canvas, context } = emptyCanvas({ width: seen.w, height: seen.h });
    // Mirrored and then turned by a quarter, a source pixel (x, y) lands at (300 − y, 400 − x), so
    // the source's top left corner ends up at the bottom right.
    if ('rotation' in turned) context.transform(0, -1, -1, 0, seen.w, seen.h);
    context.drawImage(await loadImageElement(src), 0, 0);
    const before = await pixelsOf(await asDataURL(await canvas.convertToBlob()));
    const [left, top, width, height] = box;
    const changed: string[] = [];
    // Takes 40 samples along each side, 1600 in all, at the middle of equal cells.
    for (let x = 0.0125; x < 1; x += 0.025) {
      for (let y = 0.0125; y < 1; y += 0.025) {
        const [was, is] = [before(x, y), now(x, y)];
        // The margin leaves the soft outline unjudged. On a side of 300 pixels, a feather of 5
        // reaches 15 pixels and one enlarged mask pixel adds 2, about 0.057 of the side.
        const isNear = (margin: number) =>
          x > left - margin && x < left + width + margin && y > top - margin && y < top + height + margin;
        const isSame = was.join() === is.join();
        // What is in the area was drawn smaller and larger again.
        const isBlue = is[2] === 255 && Math.abs(is[0] - was[0]) < 5 && Math.abs(is[1] - was[1]) < 5;
        if (!isNear(0.06) && !isSame) changed.push(`outside ${x} ${y}: ${was} → ${is}`);
        // An area that starts at the picture's left border has no soft outline there, so `left &&
        // 0.06` takes no margin when left is 0 and the pixels at the very edge must be blue too.
        const isWithin =
          x > left + (left && 0.06) && x < left + width - 0.06 && y > top + 0.06 && y < top + height - 0.06;
        if (isWithin && !isBlue) changed.push(`inside ${x} ${y}: ${was} → ${is}`);
      }
    }
    // Collecting the deviations instead of stopping at the first shows in one failure where the
    // area is shifted or too large.
    expect(changed).toEqual([]);
    expect([made.node?.vdLabel, readCosts().length]).toEqual(['局部重绘 · 换成深色沙发', 1]);
  },
);

test('a transparent picture gets nothing outside of the area', async () => {
  await putNode({
    id: 'lamp',
    type: 'image',
    x: 0,
    y: 0,
    ow: 200,
    oh: 200,
    src: await chart(200, 200, 'image/png', 0.4),
  });
  engine.fates.push(makeBlue);
  const maskDataURL = await maskOf(200, 200, [0.6, 0.6, 0.2, 0.2]);
  const made = await runMaskedEdit({ engineId: 'custom', sourceId: 'lamp', maskDataURL });
  const now = await pixelsOf(mediaNodeSource(made.node));
  // The picture is laid on white before it is sent, so white at the first two points would mean
  // that more than the area was pasted. The third lies inside the area; the last is untouched
  // chart, where 51 is 0.2 of 255.
  expect([now(0.5, 0.5), now(0.95, 0.1), now(0.7, 0.7)[2], now(0.2, 0.2)]).toEqual([
    [0, 0, 0, 0],
    [0, 0, 0, 0],
    255,
    [51, 51, 0, 255],
  ]);
});

// A model that takes a mask gets one picture and the mask. The other gets the plain picture and a
// copy with the area in red, and its words must explain the second picture.
test.each([
  ['gpt-image-1', 1, true, /^换成深色沙发/m],
  ['flux-pro', 2, false, /第二张图片红色半透明区域.*修改要求：换成深色沙发/],
])('what %s is sent: all of one size, each thing once', async (model, count, hasMask, words) => {
  saveConfig('custom', { apiKey: 'any', baseURL: 'https://own.example', model });
  await putNode({
    id: 'room',
    type: 'image',
    x: 0,
    y: 0,
    ow: 3000,
    oh: 4000,
    src: pictureURL(3000, 4000),
  });
  engine.fates.push(makeBlue);
  const maskDataURL = await maskOf(300, 400, BOX);
  await runMaskedEdit({ engineId: 'custom', sourceId: 'room', maskDataURL, prompt: '换成深色沙发' });
  const [call] = engine.calls;
  if (!call) throw new Error('nothing was asked');
  const { pictures, mask, words: said } = sentIn(call);
  expect([pictures.length, !!mask]).toEqual([count, hasMask]);
  expect(said).toMatch(words);
  const sizes = await Promise.all(
    [...pictures, ...(mask ? [mask] : [])].map(async (each) => {
      const { width, height } = await loadImageElement(each);
      return `${width}×${height}`;
    }),
  );
  // The expected size is a 2:3 shape around a 3:4 picture: 3000×4000 needs 3000×4500, which is
  // scaled by 2048 / 4500 to 1365×2048. The picture itself takes 1365×1820 of that, with 114
  // pixels of surroundings above and below.
  expect(new Set(sizes)).toEqual(new Set(['1365×2048']));
  if (!mask) {
    const marked = await pixelsOf(pictures[1]);
    const plain = await pixelsOf(pictures[0]);
    // The tint must raise red clearly within the area. Elsewhere a small difference is allowed,
    // because both copies are encoded as JPEG separately.
    expect(marked(0.6, 0.6)[0] - plain(0.6, 0.6)[0]).toBeGreaterThan(20);
    expect(Math.abs(marked(0.2, 0.2)[0] - plain(0.2, 0.2)[0])).toBeLessThan(8);
    return;
  }
  const kept = await pixelsOf(mask);
  // Index 3 is the opacity: 0 where the engine repaints, 255 where the picture stays.
  expect([kept(0.6, 0.6)[3], kept(0.2, 0.2)[3]]).toEqual([0, 255]);
});

test('a photograph that was turned is sent, and comes back, as it is seen', async () => {
  saveConfig('custom', { apiKey: 'any', baseURL: 'https://own.example', model: 'flux-pro' });
  const src = await chart(1200, 800);
  await putNode({ id: 'room', type: 'image', x: 0, y: 0, ow: 1200, oh: 800, src, rotation: 90 });
  engine.fates.push(makeBlue);
  const maskDataURL = await maskOf(800, 1200, BOX);
  const made = await runMaskedEdit({ engineId: 'custom', sourceId: 'room', maskDataURL });
  // The first picture is the plain one; on this route the copy with the red area comes second.
  const sent = engine.calls.flatMap((call) => sentIn(call).pictures)[0];
  for (const address of [sent, mediaNodeSource(made.node)]) {
    const { width, height } = await loadImageElement(String(address));
    // What was left below is above on the left now.
    const [red, green] = (await pixelsOf(address))(0.1, 0.1);
    expect([width, height, red < 60, green > 200]).toEqual([800, 1200, true, true]);
  }
});

test('what cannot be asked for costs nothing; what has been made waits for the disk', async () => {
  await putNode({ id: 'room', type: 'image', x: 0, y: 0, ow: 60, oh: 40, src: await chart(60, 40) });
  // `more` is spread last, so a case can replace the engine or the source.
  const ask = (box: readonly number[], more = {}) =>
    maskOf(60, 40, box).then((maskDataURL) =>
      runMaskedEdit({ engineId: 'custom', sourceId: 'room', maskDataURL, ...more }),
    );
  await expect(ask([0, 0, 0, 0])).rejects.toThrow('没有要重绘的区域');
  await expect(ask(BOX, { engineId: 'volc' })).rejects.toThrow('请先在设置中配置「火山方舟（豆包官方）」的 API Key');
  await expect(ask(BOX, { model: 'dall-e-3' })).rejects.toThrow('当前模型不支持局部重绘');
  await expect(ask(BOX, { sourceId: 'gone' })).rejects.toThrow('请先选中一张图片');
  // Each refusal comes before the engine is called and leaves no error card behind, only the room.
  expect([engine.calls.length, canvasNodes().length]).toEqual([0, 1]);

  answers['img:write'] = () => ({ ok: false, msg: '磁盘已满' });
  await expect(ask(BOX)).rejects.toThrow('磁盘已满');
  const card = canvasNodes().find(isErrorNode);
  answers['img:write'] = storePicture;
  // The retry finishes from what the engine has already made: the call count stays at 1, and the
  // result stands where the error card was.
  if (card) await retryErrorNode(card);
  expect([engine.calls.length, canvasNodes().map(({ vdLabel }) => vdLabel)]).toEqual([
    1,
    [nodeById('room')?.vdLabel, '局部重绘 · '],
  ]);
  // Failing to save and trying again must not log the cost twice.
  expect(readCosts()).toMatchObject([{ engine: 'custom', n: 1 }]);
});
