import { CAP_GEMINI_3_PRO, CAP_GENERIC, CAP_RH_5, CAP_VOLC_5 } from './capability-sets';
import type { AspectRatio, ModelCapabilities, ModelEntry, SizeTier } from './model-entry';
import { findDrawingModel, findModelEntry, realIdOf } from './model-names';
import { VENDORS, type VendorId } from './vendors';

/** What an engine offers for a model that has no row. */
const ENGINE_CAPABILITIES = new Map([
  ['runninghub', CAP_RH_5],
  ['volc', CAP_VOLC_5],
  ['dazevi', CAP_GEMINI_3_PRO],
]);

/** The least that the longer and the shorter side of a Seedream picture must have, by its size. */
const SEEDREAM_SIDES = new Map<string, [longer: number, shorter: number]>([
  ['1K', [1024, 576]],
  ['1.5K', [1536, 864]],
  ['2K', [2048, 1024]],
  ['4K', [3840, 2160]],
]);

/** The sizes and aspects that a model can make. */
export function getCapabilities(engine: string, model?: string): ModelCapabilities {
  const own = entryOf(engine, model);
  if (own) return { sizes: own.sizes, aspects: own.aspects };
  const usual = ENGINE_CAPABILITIES.get(engine) ?? CAP_GENERIC;
  // One that is known from another engine makes no more here than there.
  const { sizes, aspects } = findDrawingModel(realIdOf(model, engine)) ?? usual;
  return { sizes: usual.sizes.filter((size) => sizes.includes(size)), aspects };
}

export function getSizes(engine: string, model?: string): SizeTier[] {
  return [...getCapabilities(engine, model).sizes];
}

export function getAspects(engine: string, model?: string): AspectRatio[] {
  return [...getCapabilities(engine, model).aspects];
}

export function isRegisteredModel(engine: string, model?: string): boolean {
  return entryOf(engine, model) !== undefined;
}

/**
 * How a model repaints a part of a picture: through a mask, or by a copy in which the part is marked red. `unsupported`
 * for one that does neither.
 */
export function inpaintRouteFor(engine: string, model?: string): 'mask' | 'reference' | 'unsupported' {
  const id = realIdOf(model, engine);
  const row = findModelEntry(engine, id);
  if (!id || (row && row.type !== 'generate')) return 'unsupported';
  if (engine === 'runninghub') return /seedream|doubao/i.test(id) ? 'reference' : 'unsupported';
  if (/^gpt-image-[12]/i.test(id)) return 'mask';
  return /^dall-e-3/i.test(id) ? 'unsupported' : 'reference';
}

export function vendorOf(engine: string, model?: string): VendorId {
  return entryOf(engine, model)?.vendor ?? 'generic';
}

export function vendorMeta(engine: string, model?: string): { id: VendorId; label: string; logo: string } {
  const id = vendorOf(engine, model);
  return { id, ...VENDORS[id] };
}

/** Whether a Seedream picture is as large as the size that was asked for. What was not measured passes. */
export function seedreamResolutionGate(size: string, measured: { w?: number; h?: number } = {}): boolean {
  const { w, h } = measured;
  const [longer, shorter] = SEEDREAM_SIDES.get(size.toUpperCase()) ?? [];
  if (!longer || !shorter || !w || !h) return true;
  return Math.max(w, h) >= longer && Math.min(w, h) >= shorter;
}

function entryOf(engine: string, model?: string): ModelEntry | undefined {
  return findModelEntry(engine, realIdOf(model, engine));
}
