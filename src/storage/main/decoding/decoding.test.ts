/*
 * Checks the small pictures that `reducedPictures` makes, using real decoding processes. The fork
 * function is replaced by one that still starts a process but also records it, so that tests can
 * end it or read its entries under /proc. The decoder keeps one shared process between calls, so
 * each test has to end what it started before the next begins.
 */
import { readFileSync } from 'node:fs';
import { crc32, deflateSync } from 'node:zlib';
import { type UtilityProcess, utilityProcess } from 'electron';
import sharp from 'sharp';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { reducedPictures } from './decoder';

const EDGES = [1024, 256, 32];
/**
 * Taken before the spy is set; through `utilityProcess.fork`, `start` would call itself without
 * end.
 */
const { fork } = utilityProcess;
/**
 * Stored 1500×1000 with orientation 6, a quarter turn, so upright it is 1000×1500. For the edge
 * 1024 the width is 1000 × 1024 / 1500, rounded to 683.
 */
const photograph = await sharp({ create: { width: 1500, height: 1000, channels: 3, background: '#7a8f6a' } })
  .jpeg()
  .withMetadata({ orientation: 6 })
  .toBuffer();

/** The processes that have been started for the test. */
let processes: UtilityProcess[];

beforeEach(() => {
  processes = [];
  vi.spyOn(utilityProcess, 'fork').mockImplementation(start);
});

afterEach(async () => {
  // The next test begins with a process of its own.
  for (const process of processes) {
    // Listens before the kill, so the exit cannot be missed. It is awaited only if the kill
    // succeeded, since a process that is already gone sends no second exit.
    const ended = new Promise((resolve) => process.once('exit', resolve));
    if (process.kill()) await ended;
  }
  vi.restoreAllMocks();
});

function start(...call: Parameters<typeof fork>): UtilityProcess {
  const process = fork(...call);
  processes.push(process);
  return process;
}

/** A black picture that is small as a file, whatever its size. */
function blackPNG(side: number, isInterlaced = false): Buffer {
  const chunk = (name: string, data: Buffer) => {
    const content = Buffer.concat([Buffer.from(name), data]);
    const [length, check] = [Buffer.alloc(4), Buffer.alloc(4)];
    // The length counts the data alone, while the checksum covers the name as well.
    length.writeUInt32BE(data.length);
    check.writeUInt32BE(crc32(content));
    return Buffer.concat([length, content, check]);
  };
  const header = Buffer.alloc(13);
  header.writeUInt32BE(side);
  header.writeUInt32BE(side, 4);
  // One bit for each pixel: a row is a filter byte and side / 8 bytes, rounded up, all zero, which
  // deflates to very little.
  header.writeUInt8(1, 8);
  header.writeUInt8(isInterlaced ? 1 : 0, 12);
  return Buffer.concat([
    Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]),
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(Buffer.alloc(side * (1 + Math.ceil(side / 8))))),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

async function sizesOf(pictures: readonly Uint8Array[] = []): Promise<string[]> {
  const all = await Promise.all(pictures.map((picture) => sharp(picture).metadata()));
  return all.map(({ format, width, height }) => `${format} ${width}×${height}`);
}

test('a picture comes upright in the sizes that are asked for, and is never enlarged', async () => {
  const made = await reducedPictures(photograph, EDGES);
  expect(made?.full).toEqual({ width: 1000, height: 1500 });
  expect(await sizesOf(made?.pictures)).toEqual(['webp 683×1024', 'webp 171×256', 'webp 21×32']);
  // The resize ignores the orientation, so this one is 90×60. The edges 1024 and 256 leave it at
  // that size; only 32 reduces it.
  const small = await sharp(photograph).resize(90).png().toBuffer();
  expect(await sizesOf((await reducedPictures(small, EDGES))?.pictures)).toEqual([
    'webp 90×60',
    'webp 90×60',
    'webp 32×21',
  ]);
  expect(await reducedPictures(photograph.subarray(0, 5000), EDGES)).toBeNull();
});

test('a picture that ends the process fails alone: those beside it and the next one are made', async () => {
  // As when there is no memory left.
  const signal = process.platform === 'win32' ? 'SIGKILL' : 'SIGABRT';
  const fatal = 'fatal.jpg';
  vi.mocked(utilityProcess.fork).mockImplementation((...call) => {
    const child = start(...call);
    const { postMessage } = child;
    // Sends the job on first and then kills, so the process ends with work under way. The wrapper
    // is on every process started here, so the fatal picture also ends the one it gets for itself.
    child.postMessage = (message) => {
      postMessage.call(child, message);
      if (message.job?.source === fatal && child.pid) process.kill(child.pid, signal);
    };
    return child;
  });
  // Started together, all three wait in the shared process when it ends, and each is then tried
  // again alone.
  const [one, two, three] = await Promise.all(
    [photograph, fatal, photograph].map((picture) => reducedPictures(picture, EDGES)),
  );
  expect([one?.pictures.length, two, three?.pictures.length]).toEqual([3, null, 3]);
  expect((await reducedPictures(photograph, EDGES))?.pictures).toHaveLength(3);
});

test.runIf(process.platform === 'linux')('a small file of half a billion pixels takes no gigabytes', async () => {
  const side = 23_000;
  const huge = blackPNG(side);
  expect(huge.length).toBeLessThan(100_000);
  expect(await sizesOf((await reducedPictures(huge, EDGES))?.pictures)).toContain('webp 1024×1024');
  // This one cannot be read row by row.
  expect(await reducedPictures(blackPNG(side, true), EDGES)).toBeNull();
  // The peak of resident memory in kB, which still shows a use that has passed. At even one byte
  // for each of the 529 million pixels, a whole decoded picture would exceed the limit.
  const most = /VmHWM:\s+(\d+) kB/.exec(readFileSync(`/proc/${processes[0]?.pid}/status`, 'utf8'))?.[1];
  expect(Number(most) / 1024).toBeLessThan(500);
});

test.runIf(process.platform === 'linux')('in Electron on Linux, the native library is not loaded', async () => {
  const inElectron = "Object.defineProperty(process,'versions',{value:{...process.versions,electron:'1'}})";
  // Set before the first call, because the environment is copied when the process is forked. The
  // import gives that process an Electron version before its program asks for one.
  vi.stubEnv('NODE_OPTIONS', `--import=data:text/javascript,${encodeURIComponent(inElectron)}`);
  expect(await sizesOf((await reducedPictures(photograph, EDGES))?.pictures)).toContain('webp 683×1024');
  expect(readFileSync(`/proc/${processes[0]?.pid}/maps`, 'utf8')).not.toContain('libvips');
  vi.unstubAllEnvs();
});
