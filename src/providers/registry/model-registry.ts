import { ENGINE_IDS, type EngineId } from './engine-ids';
import type { ModelEntry, ModelType } from './model-entry';
import { RELAY_MODELS } from './models/relay-models';
import { RELAY_VISION_MODELS } from './models/relay-vision-models';
import { SERVICE_MODELS } from './models/service-models';

/**
 * Every model that is known, in the order in which models are offered and names are looked up. A model is added by its
 * row alone: names, lists, sizes and notes are all made from the rows.
 */
export const MODEL_REGISTRY: readonly ModelEntry[] = [...RELAY_MODELS, ...SERVICE_MODELS, ...RELAY_VISION_MODELS];

/** What a user should know of a model before choosing it. */
export interface ModelNote {
  engine: ModelEntry['engine'];
  /** Its display name. */
  model: string;
  id: string;
  type: ModelType;
  note: string;
}

export const NOTES: readonly ModelNote[] = MODEL_REGISTRY.flatMap(({ engine, alias, id, type, note }) =>
  note ? [{ engine, model: alias, id, type, note }] : [],
);

/** The ids of each engine's models. Those that any engine may have are offered by the engine of the user's own. */
export const BUILTIN_MODELS: Readonly<Record<string, readonly string[]>> = Object.fromEntries(
  ENGINE_IDS.map((engine) => [engine, MODEL_REGISTRY.filter((row) => offeredBy(row) === engine).map(({ id }) => id)]),
);

/** The model that an engine begins with; none for an engine without a choice of its own. */
export function defaultModelOf(engine: EngineId): string {
  return MODEL_REGISTRY.find((row) => row.engine === engine && row.default)?.id ?? '';
}

function offeredBy({ engine }: ModelEntry): EngineId {
  return engine === 'any' ? 'custom' : engine;
}
