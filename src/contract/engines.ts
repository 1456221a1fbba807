/** The settings of each AI engine by its id, keys included. Whoever stores them does not look inside. */
export type EngineConfigs = Record<string, unknown>;

/** How a save of the engine settings ended. Without encryption nothing was written. */
export type EngineSaveAnswer = { ok: true; mode: 'encrypted' } | { ok: false; mode: 'unavailable' };
