import { eachPixel, type Pixels, toChannel, VISIBLE } from './pixels';

/** What a picture looks like as a whole. Colours are written as `#rrggbb`. */
export interface ColourSummary {
  /** All of it in one line, for a prompt. */
  summary: string;
  average: string;
  shadows: string;
  midtones: string;
  highlights: string;
  /** Up to four, the commonest first. */
  dominant: string[];
  tone: '偏冷蓝' | '偏暖' | '中性';
  /** The light is clearly cold. */
  cooling: boolean;
}

/** Colours that were put together. */
interface Heap {
  red: number;
  green: number;
  blue: number;
  count: number;
}

/** Fails when the pixels are no picture of this size, or all transparent. */
export function summarizePixels(pixels: Pixels | undefined, width: number, height: number): ColourSummary {
  const length = width * height * 4;
  if (!pixels || length <= 0 || pixels.length < length) throw new Error('参考图像素数据不可用');
  const [all, dark, middle, bright] = [heap(), heap(), heap(), heap()];
  // By the upper three bits of each channel: what is in one heap looks alike.
  const alike = new Map<number, Heap>();
  eachPixel(pixels.subarray(0, length), VISIBLE, (red, green, blue) => {
    const luminance = 0.2126 * red + 0.7152 * green + 0.0722 * blue;
    const key = ((red >> 5) << 6) | ((green >> 5) << 3) | (blue >> 5);
    const similar = alike.get(key) ?? heap();
    alike.set(key, similar);
    for (const one of [all, similar, luminance < 72 ? dark : luminance < 178 ? middle : bright]) {
      one.red += red;
      one.green += green;
      one.blue += blue;
      one.count += 1;
    }
  });
  if (all.count === 0) throw new Error('参考图没有有效像素');

  const commonest = [...alike.values()].sort((one, other) => other.count - one.count).slice(0, 4);
  const coldness = (all.blue - all.red) / all.count;
  const colours = {
    average: meanOf(all),
    shadows: meanOf(dark),
    midtones: meanOf(middle),
    highlights: meanOf(bright),
    dominant: commonest.map(meanOf),
  };
  const tone = coldness > 10 ? '偏冷蓝' : coldness < -18 ? '偏暖' : '中性';
  return { summary: inWords(colours, tone), ...colours, tone, cooling: coldness > 7 };
}

function inWords(
  { dominant, average, shadows, midtones, highlights }: Omit<ColourSummary, 'summary' | 'tone' | 'cooling'>,
  tone: string,
): string {
  const main = dominant.join('、');
  return `主色${main}；平均色${average}；阴影${shadows}；中间调${midtones}；高光${highlights}；整体${tone}`;
}

function heap(): Heap {
  return { red: 0, green: 0, blue: 0, count: 0 };
}

/** Black for none. */
function meanOf({ red, green, blue, count }: Heap): string {
  const digits = [red, green, blue].map((sum) =>
    toChannel(sum / Math.max(1, count))
      .toString(16)
      .padStart(2, '0'),
  );
  return `#${digits.join('')}`;
}
