import { SIZE_TIERS } from '../registry/model-entry';

const PORTRAIT = ['2:3', '3:4', '4:5', '9:16'];
const LANDSCAPE = ['3:2', '4:3', '5:4', '16:9', '2:1', '21:9'];

const SEEDREAM_PIXEL_SIZES = new Map<string, Partial<Record<string, string>>>([
  ['1K', row('1024x1024', '1376x768', '768x1376', '1152x864', '1248x832', '832x1248', '1440x720', '1600x688')],
  ['1.5K', row('1536x1536', '2048x1152', '1152x2048', '1728x1296', '1872x1248', '1248x1872', '2160x1080', '2400x1024')],
  ['2K', row('2048x2048', '2752x1536', '1536x2752', '2304x1728', '2496x1664', '1664x2496', '2880x1440', '3200x1376')],
  ['4K', row('4096x4096', '5464x3072', '3072x5464', '4608x3456', '4992x3328', '3328x4992', '5760x2880', '6400x2752')],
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
]);

/** The pixels that a model is asked for, as `1536x1024`. Undefined when it is to decide by itself. */
export function resolveImageSize(size: string, aspect: string, model: string): string | undefined {
  if (model.includes('gemini')) return size === 'auto' && aspect === 'auto' ? undefined : '1024x1024';
  if (/seedream|doubao/.test(model)) return seedreamRequestSize(size, aspect) || undefined;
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

function row(...sizes: string[]): Record<string, string> {
  const aspects = ['1:1', '16:9', '9:16', '4:3', '3:2', '2:3', '2:1', '21:9'];
  return Object.fromEntries(aspects.map((aspect, place) => [aspect, sizes[place] ?? '']));
}
