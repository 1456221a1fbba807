/*
 * Runs stored upscale metadata through its normalizer and checks the short factor and the full
 * summary made of it. Without a requested scale, 1.96 is rounded to one digit for the factor,
 * "2×", and to two for the summary.
 */
import { expect, test } from 'vitest';
import { normalizeUpscaleMetadata } from './upscale-metadata';
import { upscaleFactor, upscaleSummary } from './upscale-texts';

test.each([
  [{ requestedScale: '2×', actualScale: 1.96 }, '2×', 'AI放大 · 实际 1.96× · RunningHub'],
  [{ actualScale: 1.96 }, '2×', 'AI放大 · 实际 1.96× · RunningHub'],
  [{ provider: 'local' }, '放大', '本地放大 · Local legacy'],
  [
    { resolution: '4K', sharpened: true, outputWidth: 4096, outputHeight: 3072, inputWidth: 1024, inputHeight: 768 },
    '4×',
    'AI放大 | 4K | 4096×3072 | 锐 · 输入 1024×768 · 实际 4× · RunningHub',
  ],
  [{ chain: Array(10).fill({}), channel: 'X' }, '放大', 'AI放大 · X · 连续处理 8 次'],
])('%o is enlarged by %s: %s', (stored, factor, summary) => {
  // Ten chain entries go in and eight are counted in the summary.
  const upscale = normalizeUpscaleMetadata({ upscale: stored });
  expect([upscale && upscaleFactor(upscale), upscaleSummary(upscale, true)]).toEqual([factor, summary]);
});
