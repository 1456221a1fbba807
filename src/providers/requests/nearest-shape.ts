import type { ImageSize } from '../../contract/image-header';
import { tellingName } from '../addresses';
import { addressOf } from '../engine-configs';
import { aspectValue, closestSizeTier } from '../pictures/closest';
import { getCapabilities } from '../registry/capabilities';
import type { GenerateOptions } from './generate-options';
import { resolveImageSize } from './pixel-sizes';
import { isGeminiOrBanana } from './prepared-request';
import { REF_UPLOAD_MAX_SIDE } from './small-pictures';

/** What to ask an engine for, and the shape that its answer then has. */
interface NearestShape extends Required<Pick<GenerateOptions, 'size' | 'aspect'>> {
  /** Width by height; 0 where the model decides by itself. */
  ratio: number;
}

/** Of two names for the same pixels, the truer one. */
const NAME_COUNTS = 0.001;

/**
 * The size and the aspect in which a model comes nearest to a picture's own. What it is asked for by name can be another
 * shape in pixels: whoever needs the answer to lie on the picture sends that in the shape which is answered here.
 */
export function nearestShape(
  engine: string,
  model: string,
  { w, h }: ImageSize,
  wanted: Pick<GenerateOptions, 'size' | 'aspect'> = {},
): NearestShape {
  const { sizes, aspects } = getCapabilities(engine, model);
  const scale = Math.min(1, REF_UPLOAD_MAX_SIDE / Math.max(w, h));
  const [width, height] = [Math.round(w * scale), Math.round(h * scale)];
  const size = isChosen(wanted.size) ? wanted.size : closestSizeTier(width, height, sizes);
  const named = isChosen(wanted.aspect) ? [wanted.aspect] : aspects.filter(aspectValue);
  const offered = (named.length ? named : ['auto']).map((aspect) => {
    const ratio = madeRatio(engine, model, size, aspect);
    const distance = apart(ratio, w / h) + NAME_COUNTS * apart(ratio, aspectValue(aspect));
    return { asked: { size, aspect, ratio }, distance };
  });
  return offered.reduce((nearest, each) => (each.distance < nearest.distance ? each : nearest)).asked;
}

function isChosen(value: string | undefined): value is string {
  return !!value && value !== 'auto';
}

function madeRatio(engine: string, model: string, size: string, aspect: string): number {
  const named = aspectValue(aspect);
  // These are told the shape in words only.
  if (engine === 'runninghub' || isGeminiOrBanana(model)) return named;
  const pixels = resolveImageSize(size, aspect, tellingName(model, addressOf(engine)));
  return aspectValue((pixels ?? '').replace('x', ':')) || named;
}

function apart(one: number, other: number): number {
  return one && other ? Math.abs(Math.log(one / other)) : 0;
}
