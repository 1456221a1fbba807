import { loadConfigs } from '../engine-configs';
import { PROVIDERS } from './engines';
import { readModelCatalog } from './listed-models';
import { aliasOf, realIdOf } from './model-names';
import { MODEL_REGISTRY } from './model-registry';

/** How the ids of models read that make pictures, and how those that do not. */
const IMAGE_MODEL =
  /image|seedream|seededit|dall-e|flux|banana|imagen|stable-diffusion|sd3|midjourney|paint|pix|qwen-image|wanx|kolors|hunyuan-image|cogview/i;
const OTHER_MODEL =
  /instruct|embedding|transcrib|tts|vision|chat|o1|o3|glm|llama|deepseek|moonshot-v|layer-decomposition|layer-decompose|-layer\b/i;

/** How such ids read at a service of the user's own, which may call its models anything. */
const LIKELY_IMAGE_MODEL =
  /image|seedream|seededit|dall-e|flux|banana|imagen|stable-diffusion|sd3|sd-|midjourney|paint|pix|wanx|kolors|cogview|step-|ideogram|recraft|hidream|photon|playground|grok-image|sora|dream/i;
const LIKELY_OTHER_MODEL =
  /embedding|transcrib|tts|whisper|audio|speech|rerank|moderation|vision|chat|o1|o3|glm|llama|deepseek|moonshot|instruct|layer-decomp/i;

const VISION_MODEL = /gpt-[45]|gemini|claude|qwen.*vl|vision/i;
const NO_VISION_MODEL = /image|seedream|banana|embedding/i;

export interface VisionModelChoice {
  id: string;
  alias: string;
}

/**
 * The models that make pictures, by their names. A service of the user's own may call them anything: there, none is left
 * out, and the likely ones come first.
 */
export function filterImageModels(models: readonly string[] = [], engine = ''): string[] {
  if (engine !== 'custom') return models.filter((id) => IMAGE_MODEL.test(id) && !OTHER_MODEL.test(id));
  const isLikely = (id: string) => LIKELY_IMAGE_MODEL.test(id) && (/image/i.test(id) || !LIKELY_OTHER_MODEL.test(id));
  return [...models.filter(isLikely), ...models.filter((id) => id && !isLikely(id))];
}

/** Whether an engine makes pictures with a model: RunningHub has a single family for that. */
export function drawsWith(engine: string, model: string): boolean {
  return engine !== 'runninghub' || /seedream-(5-0-pro|v5-pro)/i.test(model);
}

/** The models of an engine that read pictures: known ones, listed ones, and the one that the user has set. */
export function visionModelsForEngine(engine: string): VisionModelChoice[] {
  const known = MODEL_REGISTRY.filter((row) => row.engine === engine && row.type === 'vision');
  const listed = readModelCatalog(engine).filter((id) => VISION_MODEL.test(id) && !NO_VISION_MODEL.test(id));
  const choices = new Map<string, VisionModelChoice>();
  const add = (name: string, alias?: string) => {
    const id = realIdOf(name, engine);
    if (!id || choices.has(id)) return;
    // Relatives of a known model go by its name: "gpt-4o-mini", "gpt-4o-realtime", and some twenty more.
    const isTaken = [...choices.values()].some((choice) => choice.alias === aliasOf(id));
    choices.set(id, { id, alias: alias ?? (isTaken ? id : aliasOf(id)) });
  };
  for (const { id, alias } of known) add(id, alias);
  for (const id of listed) add(id);
  add(configuredVisionModel(engine));
  return [...choices.values()];
}

function configuredVisionModel(engine: string): string {
  const config = loadConfigs()[engine];
  if (engine === 'openai') return config?.model || PROVIDERS.openai.model;
  if (engine !== 'dazevi' && engine !== 'deepseek') return '';
  return config?.visionModel || PROVIDERS[engine].visionModel || '';
}

/** Real ids, one for each display name, so that no list shows a name twice. The preferred model comes first. */
export function dedupeModels(models: readonly string[], engine: string, preferred = ''): string[] {
  const byName = new Map<string, string>();
  for (const model of [preferred, ...models]) {
    const id = realIdOf(model, engine);
    const name = aliasOf(id);
    if (id && !byName.has(name)) byName.set(name, id);
  }
  return [...byName.values()];
}
