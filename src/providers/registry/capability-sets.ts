/*
 * Builds the size and aspect sets once at load, as shared objects for the registry to look up.
 * Several sets hold the very same aspect array, so changing one in place would change the others;
 * getSizes and getAspects hand out copies.
 */
import type { AspectRatio, ModelCapabilities, SizeTier } from './model-entry';

const WIDE = ['auto', '1:1', '2:3', '3:4', '4:3', '3:2', '16:9', '9:16'] as const;
const WIDEST = [...WIDE, '2:1'] as const;
const PRINT = ['auto', '1:1', '3:2', '2:3'] as const;

export const CAP_GEMINI_3_PRO = set(['auto', '1K', '2K', '4K'], WIDEST);
export const CAP_GEMINI_3_FLASH = set(['auto', '1K', '2K', '4K'], WIDEST);
export const CAP_GEMINI_2_5 = set(['auto', '1K', '2K'], WIDEST);
export const CAP_GEMINI_2_0 = set(['auto', '1K'], WIDE);
export const CAP_GPT_IMAGE_2 = set(['auto', '1K', '2K'], WIDE);
export const CAP_GPT_IMAGE_1 = set(['auto', '1K'], PRINT);
export const CAP_DALLE3 = set(['auto', '1K', '2K'], ['auto', '1:1', '16:9', '9:16']);
/**
 * Also the volc engine's limit for models without a row there: one known elsewhere with auto, 1K,
 * 2K and 4K comes out as auto, 1K and 2K.
 */
export const CAP_VOLC_5 = set(['auto', '1K', '1.5K', '2K'], WIDE);
export const CAP_VOLC_45 = set(['auto', '2K', '4K'], WIDE);
export const CAP_VOLC_40 = set(['auto', '1K', '2K', '4K'], WIDE);
export const CAP_RH_5 = set(['auto', '1K', '2K'], WIDE);
export const CAP_FLUX = set(['auto', '1K', '2K'], WIDEST);
export const CAP_GENERIC = set(['auto', '1K', '2K'], WIDEST);

/** For a model that makes no pictures, or only as large as their source. */
export const CAP_AUTO = set(['auto'], ['auto']);

function set(sizes: readonly SizeTier[], aspects: readonly AspectRatio[]): ModelCapabilities {
  return { sizes, aspects };
}
