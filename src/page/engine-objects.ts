/*
 * Gathers functions and tables from the providers' modules into three plain objects, so that
 * whoever holds one of them reaches these without importing each module. One holds the tuning of
 * models, one the engines with their prompts, models and requests, and one the work on colours and
 * reference pictures. The objects add no behaviour: apart from one table that is converted, their
 * members are the imported values themselves.
 */
import { urlCandidates } from '../providers/addresses';
import { labStats, labToRgb, rgbToLab } from '../providers/colours/lab';
import { matchPalettePixels, tintPixels } from '../providers/colours/palette';
import { analyze, conditionImage } from '../providers/colours/reference-analysis';
import { summarizePixels } from '../providers/colours/summary';
import { loadConfigs, saveConfig, storageMode } from '../providers/engine-configs';
import { imageDataURLSignatureValid, normalizeImageDataURL } from '../providers/pictures/image-text';
import { LIGHT_FIXTURE_GROUPS, renderLightPrompt } from '../providers/prompts/light';
import { renderPrompt } from '../providers/prompts/render-prompt';
import { composePromptSections, promptFlavorForModel } from '../providers/prompts/sections';
import { renderWeatherPrompt } from '../providers/prompts/weather';
import {
  getAspects,
  getCapabilities,
  getSizes,
  inpaintRouteFor,
  isRegisteredModel,
  seedreamResolutionGate,
  vendorMeta,
  vendorOf,
} from '../providers/registry/capabilities';
import { modelAvailability, modelCatalogStatus, modelsForEngine } from '../providers/registry/catalogue';
import { PROVIDERS } from '../providers/registry/engines';
import { dedupeModels, filterImageModels, visionModelsForEngine } from '../providers/registry/model-lists';
import { aliasOf, MODEL_ALIASES, realIdOf } from '../providers/registry/model-names';
import { BUILTIN_MODELS, MODEL_REGISTRY, NOTES } from '../providers/registry/model-registry';
import {
  DEFAULT_PROFILE,
  MODEL_PROFILES,
  normalizeMode,
  profileFor,
  promptFlavorFor,
  referenceStrength,
} from '../providers/registry/model-tuning';
import { bestModelForSize, sizeOptions } from '../providers/registry/size-options';
import { syncModels } from '../providers/registry/sync-models';
import { preferredUpscaleEngine } from '../providers/registry/upscale-engine';
import { VENDORS } from '../providers/registry/vendors';
import { chat } from '../providers/requests/chat';
import { generate } from '../providers/requests/generate';
import { decomposeLayers } from '../providers/requests/layers';
import { seedreamRequestSize } from '../providers/requests/pixel-sizes';
import { upscale } from '../providers/requests/upscale';

/**
 * `promptFlavorFor` is not `promptFlavorForModel`, which comes from the prompt sections and stands
 * in `VDProviders`.
 */
export const VDModelTuning = {
  DEFAULT_PROFILE,
  MODEL_PROFILES,
  normalizeMode,
  profileFor,
  referenceStrength,
  promptFlavorFor,
};

/**
 * The keys are the import names, so renaming an export changes what users of the object must
 * write, unless the old key is spelt out. `MODEL_ALIASES` is turned from pairs into a plain object
 * once, on loading: a pair added to the source later is not seen here. The other tables are
 * shared, so writing into one of them here changes it for its importers too.
 */
export const VDProviders = {
  PROVIDERS,
  loadConfigs,
  saveConfig,
  storageMode,
  renderPrompt,
  renderWeatherPrompt,
  renderLightPrompt,
  composePromptSections,
  promptFlavorForModel,
  LIGHT_FIXTURE_GROUPS,
  generate,
  decomposeLayers,
  upscale,
  preferredUpscaleEngine,
  chat,
  NOTES,
  BUILTIN_MODELS,
  modelsForEngine,
  syncModels,
  modelCatalogStatus,
  modelAvailability,
  getSizes,
  getAspects,
  getCapabilities,
  inpaintRouteFor,
  MODEL_ALIASES: Object.fromEntries(MODEL_ALIASES),
  MODEL_REGISTRY,
  VENDORS,
  aliasOf,
  realIdOf,
  isRegisteredModel,
  vendorOf,
  vendorMeta,
  urlCandidates,
  filterImageModels,
  visionModelsForEngine,
  dedupeModels,
  normalizeImageDataURL,
  imageDataURLSignatureValid,
  seedreamRequestSize,
  seedreamResolutionGate,
  bestModelForSize,
  sizeOptions,
};

/**
 * The functions keep no tie to this object: replacing a member here does not change what the
 * modules call among themselves.
 */
export const VDReferenceAnalysis = {
  summarizePixels,
  rgbToLab,
  labToRgb,
  labStats,
  matchPalettePixels,
  tintPixels,
  analyze,
  conditionImage,
};
