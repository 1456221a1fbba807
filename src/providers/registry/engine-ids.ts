/** The engines in the order in which they are offered. */
export const ENGINE_IDS = [
  'dazevi',
  'volc',
  'runninghub',
  'replicate',
  'bailian',
  'topaz302',
  'custom',
  'openai',
  'deepseek',
] as const;

export type EngineId = (typeof ENGINE_IDS)[number];

/** Whether a stored text names an engine. */
export function isEngineId(id: unknown): id is EngineId {
  return ENGINE_IDS.some((engine) => engine === id);
}
