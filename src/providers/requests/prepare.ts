/*
 * Turns a set-up engine and the caller's options into the one request that the ways of sending
 * share. The steps build on each other: the shape is settled first, the size may change the
 * model's name, and that name decides whether a mask goes along and what the size is in pixels.
 * Sizes or aspects that cannot be worked out stay `auto`.
 */
import { logBoot } from '../../shell/boot-log';
import { isArk, tellingName } from '../addresses';
import { closestAspect } from '../pictures/closest';
import { readImageSize } from '../pictures/upload';
import { getCapabilities, inpaintRouteFor } from '../registry/capabilities';
import { listedIds } from '../registry/listed-models';
import { followedSize } from './followed-size';
import type { GenerateOptions } from './generate-options';
import { resolveImageSize } from './pixel-sizes';
import type { PreparedImageRequest } from './prepared-request';
import type { SetUpEngine } from './set-up';
import { smallPictures } from './small-pictures';

/** The relay sells the larger pictures of these models under names of their own. */
const DAZEVI_SIZE_ALIASED = [
  'nano-banana-pro',
  'nano-banana-2',
  'gemini-nano-banana-2.1',
  'gemini-3-pro-image',
  'gemini-3.1-flash-image',
];

/** Decides size and aspect, by the source where they follow it, and makes the pictures small enough to be sent. */
export async function prepareImageRequest(
  engine: SetUpEngine,
  options: GenerateOptions,
): Promise<PreparedImageRequest> {
  const { size: effectiveSize, aspect: effectiveAspect } = await shapeFor(engine, options);
  const model = modelForSize(engine, effectiveSize);
  // Asked with the final name. For a model without a mask route the mask is taken out before the
  // pictures are made small.
  const takesMask = inpaintRouteFor(engine.id, model) === 'mask';
  const images = await smallPictures(takesMask ? options : { ...options, maskDataURL: undefined });
  const { imageDataURL, styleReferenceDataURL } = images;
  // Source and style share one picture only where there is a style, the source is no plan and the
  // composing gave a result; else the source goes alone.
  const isComposed = styleReferenceDataURL && !options.planMode && images.composedReferenceDataURL;
  return {
    model,
    prompt: options.prompt,
    effectiveSize,
    effectiveAspect,
    // RunningHub's jobs work out the pixels by themselves.
    resolvedSize:
      engine.id === 'runninghub'
        ? undefined
        : resolveImageSize(effectiveSize, effectiveAspect, tellingName(model, engine.baseURL)),
    conceptMode: !!options.conceptMode,
    visualMode: !!options.visualMode,
    planMode: !!options.planMode,
    isMoodReference: !!options.isMoodReference,
    referenceIsMarked: !!options.referenceIsMarked,
    isArk: isArk(engine.baseURL),
    singleRef: isComposed ? images.composedReferenceDataURL : imageDataURL,
    ...images,
  };
}

async function shapeFor({ id, model }: SetUpEngine, { size, aspect, imageDataURL, sourceSize }: GenerateOptions) {
  const asked = { size: size || 'auto', aspect: aspect || 'auto' };
  if (!imageDataURL) return asked;
  // Both sides must be known and not zero, or the picture itself is read. If that fails too,
  // `auto` stays.
  const { w, h } = sourceSize?.w && sourceSize.h ? sourceSize : ((await readImageSize(imageDataURL)) ?? {});
  const { aspects } = getCapabilities(id, model);
  // Only what was left open follows the source: 1600×900 gives 1.78, so `16:9` where the model
  // offers it, but a chosen `1:1` stays.
  if (w && h && asked.aspect === 'auto') asked.aspect = closestAspect(w / h, aspects);
  if (w && h && asked.size === 'auto') {
    // The given source size may differ from that of the picture at hand, so its longer side is
    // measured separately.
    const sent = await readImageSize(imageDataURL);
    asked.size = followedSize(id, model, { w, h }, sent ? Math.max(sent.w, sent.h) : undefined);
  }
  const source = w && h ? `${w}×${h}` : '未知';
  logBoot(`[image] 跟随原图 → 参考 ${source} · 比例 ${asked.aspect} · 尺寸 ${asked.size}`);
  return asked;
}

function modelForSize({ id, model }: SetUpEngine, size: string): string {
  if (id !== 'dazevi' || !/^[24]K$/i.test(size)) return model;
  // An ending from an earlier choice goes first: `nano-banana-pro-2k` at `4K` becomes
  // `nano-banana-pro-4k`, not a name with two endings.
  const base = model.replace(/-[24]k$/i, '');
  const larger = `${base}-${size.toLowerCase()}`;
  const listed = listedIds(id);
  // A listed name wins for any model. Without one, only the models above get the ending, and only
  // if the list lacks their plain name; otherwise the model stays as it was set.
  if (listed.has(larger.toLowerCase())) return larger;
  // Not every relay does so.
  return DAZEVI_SIZE_ALIASED.includes(base) && !listed.has(base) ? larger : model;
}
