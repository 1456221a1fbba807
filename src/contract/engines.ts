/** The settings of one AI engine. A record may hold more than these fields, and keeps it. */
export interface EngineConfig {
  /** In the window, `KEPT_KEY` stands for a key that the main process has. Without a key the engine is not set up. */
  apiKey?: string;
  /** Empty for the engine's own default address. */
  baseURL?: string;
  /** A real model id or a display name. */
  model?: string;
  visionModel?: string;
  /** The prompt template in place of the engine's own. No page offers it. */
  template?: string;
  /** The model that writes the welcome quote. No page offers it. */
  quoteModel?: string;
}

/** The settings of each engine by its id. */
export type EngineConfigs = Record<string, EngineConfig>;

/**
 * What the window knows of a stored key. The main process puts the key itself into every call to the engine's service;
 * saved in a record, this text leaves the key as it is.
 */
export const KEPT_KEY = '••••••••••••••••';

export interface EngineLoadAnswer {
  /** Null when there are no settings, or none that can be read now. */
  configs: EngineConfigs | null;
  /** Why keys last only until the application closes; empty when they are stored. */
  problem: string;
}

/** How a save ended. What was not written still holds until the application closes; `msg` tells the user why. */
export type EngineSaveAnswer =
  | { ok: true; mode: 'encrypted' }
  /** Refused, a change holds nowhere: the window asks for the settings anew. */
  | { ok: false; mode: 'unavailable' | 'refused'; msg: string };
