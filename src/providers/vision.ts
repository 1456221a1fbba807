import { remember, remembered } from '../shell/remember';
import { loadConfigs } from './engine-configs';
import { PROVIDERS } from './registry/engines';
import { aliasOf } from './registry/model-names';

const VISION_PROVIDER = 'vd_vision_provider';

/** The engines that can be asked what is in a picture, in the order in which they are tried. */
const VISION_ENGINES = ['openai', 'deepseek', 'dazevi'] as const;

export type VisionEngine = (typeof VISION_ENGINES)[number];

/** What a message asks for where none is set up. Nobody could get a key for the relay where its address is not known. */
export const SET_UP_VISION = PROVIDERS.dazevi.baseURL ? '配置dov、OpenAI 或 DeepSeek' : '配置 OpenAI 或 DeepSeek';

/** A model that reads pictures, and is set up. */
export interface VisionTarget {
  engineId: VisionEngine;
  model: string;
  /** For the user. */
  label: string;
}

/** The engine that the user prefers for what is recognised in pictures. */
export function visionProvider(): VisionEngine {
  const stored = remembered(VISION_PROVIDER);
  return VISION_ENGINES.find((engine) => engine === stored) ?? 'openai';
}

export function setVisionProvider(engine: string): void {
  remember(VISION_PROVIDER, engine);
}

/** Who is asked what is in a picture: the preferred engine or, where that is not set up, another one. Null when none is. */
export function loadVisionConfig(): VisionTarget | null {
  for (const engineId of new Set([visionProvider(), ...VISION_ENGINES])) {
    const model = visionModelOf(engineId);
    if (!model || !loadConfigs()[engineId]?.apiKey) continue;
    return { engineId, model, label: `${PROVIDERS[engineId].label} / ${aliasOf(model)}` };
  }
  return null;
}

/** The model by which an engine reads pictures; empty when it has none. */
export function visionModelOf(engineId: VisionEngine): string {
  const { model, visionModel } = loadConfigs()[engineId] ?? {};
  const usual = PROVIDERS[engineId];
  if (engineId === 'openai') return model || usual.model;
  // It only talks.
  const isBlind = engineId === 'deepseek' && visionModel?.toLowerCase() === 'deepseek-chat';
  return (!isBlind && visionModel) || usual.visionModel || '';
}
