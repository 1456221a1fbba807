/*
 * Runs the image runtime against a disk that is kept in two maps, with real decoding and, except
 * where Worker is stubbed, real workers. The mocks for reading serve from these maps and the one
 * for writing fills the second, so what one runtime has stored is there for the next. Storing goes
 * on after a picture has been handed out, so tests that look at the disk wait for it first. The
 * photographs have corners of known colours, which show whether a picture was turned correctly.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { ThumbTier } from '../../../contract/canvas-state';
import { createImageRuntime, type ImageRuntime } from './image-runtime';
import { type Picture, pictureSize } from './pictures';
import type { ImageRuntimeOptions } from './runtime-options';
import { colorAt, photographFile } from './test-photographs';

/**
 * Width and height are those of the original, not of the encoded thumbnail: the runtime compares
 * the two to find files that are too small.
 */
interface Thumb {
  dataURL: string;
  width: number;
  height: number;
}

/**
 * What lies on the disk: pictures by name, and their thumbnails by name and size. Each test has names of its own: the
 * last thumbnails of the one before may still be on their way.
 */
const files = new Map<string, Blob>();
const thumbs = new Map<string, Thumb>();

/**
 * An unknown name is answered with ok as well, but its address leads nowhere, so the failure comes
 * from loading it and not from the answer.
 */
const read = vi.fn(async (src: string) => {
  const file = files.get(src);
  return { ok: true, url: file ? URL.createObjectURL(file) : '/no/such/picture.jpg' };
});
/** As the store does it: 512 and 768 pixels come from the file of 1024. */
const readThumb = vi.fn(async (src: string, tier: ThumbTier) => {
  const thumb = thumbs.get(`${src} ${tier > 256 ? 1024 : tier}`);
  return thumb ? { ok: true, ...thumb } : { ok: false };
});
const writeThumb = vi.fn(async (src: string, tier: ThumbTier, thumb: Thumb) => {
  thumbs.set(`${src} ${tier}`, thumb);
  return { ok: true };
});

// The mocks and maps are shared by all tests; without this, calls counted in one would add to the
// next.
beforeEach(() => {
  files.clear();
  thumbs.clear();
  vi.restoreAllMocks();
  vi.clearAllMocks();
});

/**
 * Each runtime starts with an empty memory but the same disk. An option given as undefined
 * replaces the mock, which is how a test leaves out writing or reading.
 */
function open(options: Partial<ImageRuntimeOptions> = {}): ImageRuntime {
  return createImageRuntime({ read, readThumb, writeThumb, ...options });
}

function sizeOf(picture: Picture): number[] {
  const { width, height } = pictureSize(picture);
  return [width, height];
}

/**
 * Decodes what was stored, since the recorded width and height would not show its true pixels. The
 * entries are sorted as text, so 1024 comes before 256, and 256 before 32.
 */
async function storedSizes(): Promise<[string, number[]][]> {
  const made = [...thumbs].map(async ([name, { dataURL }]): Promise<[string, number[]]> => {
    expect(dataURL).toMatch(/^data:image\/webp;base64,/);
    return [name, sizeOf(await createImageBitmap(await (await fetch(dataURL)).blob()))];
  });
  return (await Promise.all(made)).sort();
}

test('a photograph of 24 megapixels is decoded once for every size that is wanted of it', async () => {
  files.set('a.jpg', await photographFile(5600, 4200));
  const runtime = open();
  // Up to 64 pixels the smallest size will do, and 65 already needs 256. Both 300 and 500 come to
  // 512, and 5000 ends at the largest, 1024.
  const wanted = await Promise.all([64, 65, 300, 500, 5000].map((edge) => runtime.getThumb('a.jpg', edge)));
  expect(wanted.map(sizeOf)).toEqual([
    [32, 24],
    [256, 192],
    [512, 384],
    [512, 384],
    [1024, 768],
  ]);
  // The second request finds the first one pending under the same name and gets the very same
  // picture.
  expect(wanted[2]).toBe(wanted[3]);
  for (const picture of wanted) {
    expect(picture).toMatchObject({ _vdNaturalWidth: 5600, _vdNaturalHeight: 4200, _vdSrc: 'a.jpg' });
  }
  expect(runtime.stats()).toMatchObject({ worker: true, thumbCount: 4, pending: 0 });

  // Four sizes were made but three are stored: 512 is later read from the file of 1024.
  await vi.waitFor(() => expect(thumbs.size).toBe(3));
  expect(await storedSizes()).toEqual([
    ['a.jpg 1024', [1024, 768]],
    ['a.jpg 256', [256, 192]],
    ['a.jpg 32', [32, 24]],
  ]);
  // From now on, nobody needs the original. What is made of a larger file has the pixels that were asked for.
  const later = open();
  expect(sizeOf(await later.getThumb('a.jpg', 512))).toEqual([512, 384]);
  expect(await later.warmThumb('a.jpg')).toBe(true);
  // The one reading is that of the first runtime. Warming only looks whether the files are there,
  // so it adds nothing to the hits below.
  expect(read).toHaveBeenCalledTimes(1);
  expect(later.stats()).toMatchObject({ cacheHits: 1, cacheMisses: 0, timings: [{ src: 'a.jpg', size: 512 }] });
});

test('a blurred thumbnail of an earlier version is made anew', async () => {
  files.set('blurred.jpg', await photographFile(2000, 1000));
  const canvas = Object.assign(document.createElement('canvas'), { width: 512, height: 256 });
  // The file claims an original of 2000 pixels but has 512 where 1024 are due, so it is passed
  // over and the original is decoded.
  thumbs.set('blurred.jpg 1024', { dataURL: canvas.toDataURL(), width: 2000, height: 1000 });
  expect(sizeOf(await open().getThumb('blurred.jpg', 1024))).toEqual([1024, 512]);
  // Until the new file is written, the old PNG fails the WebP check in storedSizes, and waitFor
  // tries again.
  await vi.waitFor(async () => expect(await storedSizes()).toContainEqual(['blurred.jpg 1024', [1024, 512]]));
});

test.each([
  ['image/jpeg', 6, 4000, 3000],
  ['image/jpeg', 6, 400, 300],
  ['image/jpeg', 3, 4000, 3000],
  ['image/png', 1, 4000, 3000],
])('a %s that was held in way %i stands upright, from %i × %i pixels', async (type, orientation, width, height) => {
  const name = `${type} ${orientation} ${width}`;
  files.set(name, await photographFile(width, height, { type, orientation }));
  const runtime = open();
  const isOnItsSide = orientation === 6;
  const pictures = [await runtime.getThumb(name, 256), await runtime.getFull(name)];
  expect(pictures.map(sizeOf)).toEqual(
    isOnItsSide
      ? [
          [192, 256],
          [height, width],
        ]
      : [
          [256, 192],
          [width, height],
        ],
  );
  for (const picture of pictures) {
    expect(picture).toMatchObject({ _vdNaturalWidth: isOnItsSide ? height : width });
    // Top left, top right, bottom left, bottom right. Upright they read grbb; half a turn reverses
    // that to bbrg, and a quarter turn clockwise brings the lower left corner to the top left,
    // giving bgbr.
    const corners = [0.1, 0.9].flatMap((y) => [0.1, 0.9].map((x) => colorAt(picture, x, y)));
    expect(corners.join('')).toBe({ 1: 'grbb', 3: 'bbrg', 6: 'bgbr' }[orientation]);
  }
});

test('memory has a budget: the picture that was used longest ago goes first', async () => {
  for (const name of ['a', 'b', 'c']) files.set(name, await photographFile(100, 100));
  // At four bytes a pixel, a picture of 100 × 100 takes 40,000 bytes, so two fit. No thumbnail
  // fits into 10 bytes: it is handed out but not kept.
  const runtime = open({ fullBudgetBytes: 80_000, thumbBudgetBytes: 10 });
  const first = await runtime.getFull('a');
  const second = await runtime.getFull('b');
  // Using a once more leaves b as the oldest, so c pushes out b.
  await runtime.getFull('a');
  await runtime.getFull('c');
  expect(await runtime.getFull('a')).toBe(first);
  expect(await runtime.getFull('b')).not.toBe(second);
  expect(runtime.stats()).toMatchObject({ fullCount: 2 });
  expect(sizeOf(await runtime.getThumb('a', 32))).toEqual([32, 32]);
  expect(runtime.stats()).toMatchObject({ thumbCount: 0 });
  runtime.invalidate('b');
  expect(runtime.stats()).toMatchObject({ fullCount: 1 });
});

test('a picture that cannot be read or decoded says so, and is tried again', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const runtime = open();
  await expect(runtime.getThumb('gone.jpg')).rejects.toThrow('无法读取图片 gone.jpg');
  await expect(runtime.getFull('gone.jpg')).rejects.toThrow('无法读取图片 gone.jpg');
  await expect(runtime.readDataURL('gone.jpg')).rejects.toThrow('无法读取图片 gone.jpg');
  // Warming answers false where the other calls reject, as nobody is waiting to see the picture.
  expect(await runtime.warmThumb('gone.jpg')).toBe(false);
  // Now the file can be read but not decoded, which gives the other message.
  files.set('gone.jpg', new Blob(['no picture'], { type: 'image/jpeg' }));
  await expect(runtime.getThumb('gone.jpg')).rejects.toThrow('图片解码失败');
  files.set('gone.jpg', await photographFile(400, 300));
  expect(sizeOf(await runtime.getThumb('gone.jpg'))).toEqual([256, 192]);
  const refusing = open({ read: async () => ({ ok: false, msg: '磁盘已断开' }) });
  await expect(refusing.getThumb('a.jpg')).rejects.toThrow('磁盘已断开');
  expect(() => open({ read: undefined })).toThrow('image runtime requires read(src)');
});

test('of a photograph that was cut short, what there is of it is shown', async () => {
  const whole = await photographFile(2000, 1500);
  // A slice loses its type unless it is given again.
  files.set('cut.jpg', whole.slice(0, whole.size / 2, 'image/jpeg'));
  const picture = await open().getThumb('cut.jpg', 512);
  expect([sizeOf(picture), colorAt(picture, 0.1, 0.1)]).toEqual([[512, 384], 'g']);
});

test('without its worker, the page makes the thumbnails itself', async () => {
  files.set('first.jpg', await photographFile(2000, 1000));
  files.set('second.jpg', await photographFile(2000, 1000));
  const disposed = open();
  await disposed.getThumb('first.jpg');
  disposed.dispose();
  // The constructor itself throws, so the second runtime never gets a worker, while the first had
  // one and gave it back.
  vi.stubGlobal(
    'Worker',
    class {
      constructor() {
        throw new Error('no workers here');
      }
    },
  );
  const without = open();
  for (const runtime of [disposed, without]) {
    expect(sizeOf(await runtime.getThumb('second.jpg', 700))).toEqual([768, 384]);
    expect(runtime.stats()).toMatchObject({ worker: false });
    await vi.waitFor(() => expect(thumbs.has('second.jpg 1024')).toBe(true));
    // The size of 1024 is written last, so no write of this round can follow the clearing. The
    // next runtime then finds no thumbnail and has to make its own.
    thumbs.clear();
  }
  vi.unstubAllGlobals();
});

test('a worker that never answers is waited for 20 seconds, and the next picture gets another', async () => {
  for (const name of ['silent.jpg', 'next.jpg']) files.set(name, await photographFile(2000, 1000));
  // It takes every message and answers none, so only the time limit can end the job.
  vi.stubGlobal(
    'Worker',
    class extends EventTarget {
      postMessage() {}
      terminate() {}
    },
  );
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // With nothing to store, no encoding job is sent to the silent worker as well.
  const runtime = open({ writeThumb: undefined });
  const picture = runtime.getThumb('silent.jpg');
  // The stored thumbnail and the original's address are asked for first, so the job reaches the
  // worker only after some steps.
  await vi.waitFor(() => expect(runtime.stats().workerPending).toBe(1));
  vi.advanceTimersByTime(19_000);
  expect(runtime.stats().workerPending).toBe(1);
  vi.advanceTimersByTime(1000);
  // Once the wait is over, the page decodes the picture itself, so the caller still gets it.
  expect(sizeOf(await picture)).toEqual([256, 128]);
  vi.useRealTimers();
  vi.unstubAllGlobals();
  expect(sizeOf(await runtime.getThumb('next.jpg'))).toEqual([256, 128]);
  expect(runtime.stats()).toMatchObject({ worker: true });
});

test('a picture of half a billion pixels is called too large, and is not decoded', async () => {
  const bytes = new DataView(await (await photographFile(9, 9, { type: 'image/png' })).arrayBuffer());
  // In a PNG, width and height stand at bytes 16 and 20. The file stays tiny while its header
  // claims 23,000 × 23,000, about 529 million pixels.
  for (const place of [16, 20]) bytes.setUint32(place, 23_000);
  files.set('huge.png', new Blob([bytes], { type: 'image/png' }));
  for (const wanted of [open().getFull('huge.png'), open().getThumb('huge.png')]) {
    await expect(wanted).rejects.toThrow('图片过大（23000×23000），无法显示');
  }
});
