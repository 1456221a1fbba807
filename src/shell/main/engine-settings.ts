import {
  type EngineConfig,
  type EngineConfigs,
  type EngineLoadAnswer,
  type EngineSaveAnswer,
  KEPT_KEY,
} from '../../contract/engines';
import {
  canEncrypt,
  loadEngineSecrets,
  loadEngineSecretsNow,
  NO_ENCRYPTION,
  saveEngineSecrets,
} from './engine-secrets';

/** The settings with their keys, from the first look at them on. What the disk does not take lasts until the end. */
let current: EngineConfigs | null = null;
let problem = '';

/** The settings for the window, which learns that an engine has a key, and not the key. */
export async function loadEngineConfigs(): Promise<EngineLoadAnswer> {
  current ??= await loadEngineSecrets();
  return {
    configs: current && eachKey(current, () => KEPT_KEY),
    problem: problem || (canEncrypt() ? '' : NO_ENCRYPTION),
  };
}

/** Stores the settings as the window has them. */
export async function saveEngineConfigs(configs: EngineConfigs): Promise<EngineSaveAnswer> {
  const wanted = eachKey(configs, (key, engine) => (key === KEPT_KEY ? engineConfig(engine).apiKey : key));
  current = wanted;
  const saved = await saveEngineSecrets(wanted);
  problem = saved.ok ? '' : saved.msg;
  if (!saved.ok) return { ...saved, mode: 'unavailable' };
  if (current === wanted) current = saved.stored;
  return { ok: true, mode: 'encrypted' };
}

/** One engine's settings with its key, for calls to its service: also before the window has asked for any. */
export function engineConfig(engine: string): EngineConfig {
  current ??= loadEngineSecretsNow();
  return current?.[engine] ?? {};
}

function eachKey(configs: EngineConfigs, change: (key: string, engine: string) => string | undefined): EngineConfigs {
  const changed = { ...configs };
  for (const [engine, config] of Object.entries(configs)) {
    if (config.apiKey) changed[engine] = { ...config, apiKey: change(config.apiKey, engine) };
  }
  return changed;
}
