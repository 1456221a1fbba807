import { aspectValue } from '../pictures/closest';
import { SIZE_TIERS } from '../registry/model-entry';

const PORTRAIT = ['2:3', '3:4', '4:5', '9:16'];
const LANDSCAPE = ['3:2', '4:3', '5:4', '16:9', '2:1', '21:9'];

/** Their makers take up to 16,777,216 pixels. */
const SEEDREAM_PIXEL_SIZES = new Map<string, Partial<Record<string, string>>>([
  ['1K', row('1024x1024', '1376x768', '1152x864', '1248x832', '1440x720', '1600x688')],
  ['1.5K', row('1536x1536', '2048x1152', '1728x1296', '1872x1248', '2160x1080', '2400x1024')],
  ['2K', row('2048x2048', '2752x1536', '2304x1728', '2496x1664', '2880x1440', '3200x1376')],
  ['4K', row('4096x4096', '5504x3040', '4608x3456', '4992x3328', '5760x2880', '6240x2656')],
]);

/** For the models that no family is known of. */
const USUAL_PIXEL_SIZES = new Map<string, string>([
  ['16:9', '1792x1024'],
  ['2:1', '1792x1024'],
  ['21:9', '1792x1024'],
  ['9:16', '1024x1792'],
  ['2:3', '1024x1536'],
  ['3:4', '1024x1536'],
  ['4:5', '1024x1536'],
  ['5:4', '1536x1024'],
  ['4:3', '1536x1024'],
  ['3:2', '1536x1024'],
]);

/** The longer side of a GPT Image 2 picture that is not square, by its size. */
const GPT_IMAGE_2_SIDES = new Map([
  ['auto', 1536],
  ['1K', 1536],
  ['2K', 2048],
]);

/** What Seedream's makers draw where no size is named: a square, whatever the words say of the aspect. */
const SEEDREAM_USUAL = '2K';

/** The pixels that a model is asked for, as `1536x1024`. Undefined when it is to decide by itself. */
export function resolveImageSize(size: string, aspect: string, model: string): string | undefined {
  if (model.includes('gemini')) return size === 'auto' && aspect === 'auto' ? undefined : '1024x1024';
  const isShaped = aspectValue(aspect) > 0;
  if (/seedream|doubao/.test(model)) {
    return seedreamRequestSize(size === 'auto' && isShaped ? SEEDREAM_USUAL : size, aspect) || undefined;
  }
  const side = model.startsWith('gpt-image-2') && GPT_IMAGE_2_SIDES.get(size);
  const shape = isShaped ? aspect : size === '2K' && '3:2';
  if (side && shape) return inSteps(side, shape);
  if (model.startsWith('gpt-image')) return ofThree(size, aspect, '1536x1024', '1024x1536');
  if (model.startsWith('dall-e-3')) return ofThree(size, aspect, '1792x1024', '1024x1792');
  const isOwnText = aspect === 'auto' && !SIZE_TIERS.some((tier) => tier === size);
  return isOwnText ? size : (USUAL_PIXEL_SIZES.get(aspect) ?? '1024x1024');
}

/** The pixels of a Seedream picture; empty when the size is left to the model. */
export function seedreamRequestSize(size: string, aspect: string): string {
  const sizes = SEEDREAM_PIXEL_SIZES.get(size.toUpperCase());
  return sizes?.[aspect] ?? sizes?.['1:1'] ?? '';
}

/** For models that make a square, a landscape and a portrait. */
function ofThree(size: string, aspect: string, landscape: string, portrait: string): string {
  if (PORTRAIT.includes(aspect)) return portrait;
  return LANDSCAPE.includes(aspect) || (aspect === 'auto' && size === '2K') ? landscape : '1024x1024';
}

/** GPT Image 2 takes any sides that are multiples of 16. */
function inSteps(side: number, aspect: string): string {
  const ratio = aspectValue(aspect);
  if (ratio === 1) return side < 2048 ? '1024x1024' : `${side}x${side}`;
  const shorter = Math.round((side * Math.min(ratio, 1 / ratio)) / 16) * 16;
  return ratio > 1 ? `${side}x${shorter}` : `${shorter}x${side}`;
}

/** A size's pixels by their aspect. Upright pictures have those of lying ones. */
function row(square: string, ...lying: string[]): Record<string, string> {
  const aspects = ['16:9', '4:3', '3:2', '2:1', '21:9'];
  const sizes: Record<string, string> = { '1:1': square };
  for (const [place, aspect] of aspects.entries()) {
    const pixels = lying[place] ?? '';
    sizes[aspect] = pixels;
    if (place < 3) sizes[turned(aspect, ':')] = turned(pixels, 'x');
  }
  return sizes;
}

function turned(text: string, sign: string): string {
  return text.split(sign).reverse().join(sign);
}
