/*
 * Gathers the providers' functions and tables into three objects and hands them to `publish` in
 * one call. Importing this module only builds the objects; they are handed over when
 * `publishProviders` runs. The global type is derived from the same constant that is published, so
 * the two cannot drift apart.
 */
import { publish } from '../shell/publishing';
import { urlCandidates } from './addresses';
import { labStats, labToRgb, rgbToLab } from './colours/lab';
import { matchPalettePixels, tintPixels } from './colours/palette';
import { analyze, conditionImage } from './colours/reference-analysis';
import { summarizePixels } from './colours/summary';
import { loadConfigs, saveConfig, storageMode } from './engine-configs';
import { imageDataURLSignatureValid, normalizeImageDataURL } from './pictures/image-text';
import { LIGHT_FIXTURE_GROUPS, renderLightPrompt } from './prompts/light';
import { renderPrompt } from './prompts/render-prompt';
import { composePromptSections, promptFlavorForModel } from './prompts/sections';
import { renderWeatherPrompt } from './prompts/weather';
import {
  getAspects,
  getCapabilities,
  getSizes,
  inpaintRouteFor,
  isRegisteredModel,
  seedreamResolutionGate,
  vendorMeta,
  vendorOf,
} from './registry/capabilities';
import { modelAvailability, modelsForEngine } from './registry/catalogue';
import { PROVIDERS } from './registry/engines';
import { modelCatalogStatus } from './registry/listed-models';
import { dedupeModels, filterImageModels, visionModelsForEngine } from './registry/model-lists';
import { aliasOf, MODEL_ALIASES, realIdOf } from './registry/model-names';
import { BUILTIN_MODELS, MODEL_REGISTRY, NOTES } from './registry/model-registry';
import {
  DEFAULT_PROFILE,
  MODEL_PROFILES,
  normalizeMode,
  profileFor,
  promptFlavorFor,
  referenceStrength,
} from './registry/model-tuning';
import { bestModelForSize, sizeOptions } from './registry/size-options';
import { syncModels } from './registry/sync-models';
import { preferredUpscaleEngine } from './registry/upscale-engine';
import { VENDORS } from './registry/vendors';
import { chat } from './requests/chat';
import { generate } from './requests/generate';
import { decomposeLayers } from './requests/layers';
import { seedreamRequestSize } from './requests/pixel-sizes';
import { upscale } from './requests/upscale';

const VDModelTuning = {
  DEFAULT_PROFILE,
  MODEL_PROFILES,
  normalizeMode,
  profileFor,
  referenceStrength,
  promptFlavorFor,
};

/**
 * Shorthand makes each import's name the property name, so renaming an import here also renames
 * what readers of the object use. The tables are the modules' own objects, not copies: a change
 * made through this object reaches the modules too. `MODEL_ALIASES` differs, being a plain object
 * built from the pairs once, at load; pairs added later do not appear in it.
 */
const VDProviders = {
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

const VDReferenceAnalysis = {
  summarizePixels,
  rgbToLab,
  labToRgb,
  labStats,
  matchPalettePixels,
  tintPixels,
  analyze,
  conditionImage,
};

/**
 * The keys are the names given to `publish`, taken from the constants above.
 */
const OBJECTS = { VDModelTuning, VDProviders, VDReferenceAnalysis };

/**
 * Merges the three names into the global `WindowObjects`, so a member added above is typed without
 * a second list. `Readonly` guards just the three names, not the members inside them.
 */
declare global {
  interface WindowObjects extends Readonly<typeof OBJECTS> {}
}

export function publishProviders(): void {
  publish(OBJECTS);
}
