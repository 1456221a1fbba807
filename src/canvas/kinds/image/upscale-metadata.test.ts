/*
 * Runs records of pictures through `normalizeUpscaleMetadata`, from one without any enlargement to
 * one with stored data, and compares the fields that matter to each case.
 */
import { expect, test } from 'vitest';
import { normalizeUpscaleMetadata } from './upscale-metadata';

// In the last case the label's 锐化版 outweighs the stored `sharpened: false`, 99.6 rounds to 100,
// and of the ten numbered chain entries the last 8 stay, 2 to 9.
test.each([
  ['a plain picture', { label: '参考图' }, null],
  [
    'an old result of the online service',
    { toolKind: 'upscale', label: '高清放大 2× 客厅' },
    {
      provider: 'runninghub',
      channel: 'RunningHub',
      resolution: '2k',
      targetShortEdge: 2048,
      requestedScale: '2×',
      outputWidth: 4000,
      outputHeight: 3000,
      actualScale: 0,
      legacy: true,
    },
  ],
  [
    'an old result of this machine',
    { toolKind: 'upscale-local', label: '本地放大' },
    { provider: 'local', channel: 'Local legacy', appId: '', resolution: '', targetShortEdge: 0, requestedScale: '' },
  ],
  [
    'stored data',
    {
      toolKind: 'upscale',
      label: '客厅 锐化版 1×',
      upscale: {
        resolution: '4K',
        sharpened: false,
        variant: 'mine',
        inputWidth: 99.6,
        source: 'n1',
        chain: [null, ...Array.from({ length: 10 }, (_, nodeId) => ({ nodeId }))],
        later: { than: 'this version' },
      },
    },
    {
      resolution: '4k',
      sharpened: true,
      variant: 'mine',
      inputWidth: 100,
      sourceNodeId: 'n1',
      chain: Array.from({ length: 8 }, (_, index) => ({ nodeId: index + 2 })),
      later: { than: 'this version' },
      legacy: false,
    },
  ],
])('%s', (_, record, expected) => {
  const metadata = normalizeUpscaleMetadata(record, { width: 4000, height: 3000 });
  if (expected) expect(metadata).toMatchObject(expected);
  else expect(metadata).toBeNull();
  // Normalizing a result again has to change nothing, even without label, tool or size: what was
  // inferred once is now stored. For null, the record holds no enlargement and gives null again.
  expect(normalizeUpscaleMetadata({ upscale: metadata })).toEqual(metadata);
});
