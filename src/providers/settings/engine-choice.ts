import type { EngineConfigs } from '../../contract/engines';
import { remember, remembered } from '../../shell/remember';
import { ENGINE_IDS, type EngineId, isEngineId } from '../registry/engine-ids';
import { PROVIDERS } from '../registry/engines';

const LAST_ENGINE = 'vd_last_engine';

/** Answers the engines that the open canvas uses, the most used first. */
type EngineUsage = () => readonly string[];

let readUsage: EngineUsage = () => [];

/** Has the settings offer first what the canvas works with. */
export function registerEngineUsage(read: EngineUsage): void {
  readUsage = read;
}

export function enginesInUse(): EngineId[] {
  return [...new Set(readUsage())].filter(isEngineId);
}

/** The engine with which the settings open for the first time. */
export function firstEngine(configs: EngineConfigs): EngineId {
  const last = remembered(LAST_ENGINE);
  const wanted = enginesInUse()[0] ?? (isEngineId(last) ? last : (configured(configs)[0] ?? ENGINE_IDS[0]));
  return engineToSetUp(wanted, configs);
}

/**
 * The engine itself, unless this distribution knows no address of it and the user has given none: nobody could get a key
 * there, so that the first one with an address takes its place. The user's own engine is there to be given one.
 */
export function engineToSetUp(engine: EngineId, configs: EngineConfigs): EngineId {
  const { apiKey, baseURL } = configs[engine] ?? {};
  if (engine === 'custom' || apiKey || baseURL || PROVIDERS[engine].baseURL) return engine;
  return ENGINE_IDS.find((id) => PROVIDERS[id].image && PROVIDERS[id].baseURL) ?? engine;
}

export function rememberEngine(engine: EngineId): void {
  remember(LAST_ENGINE, engine);
}

/** All engines, with those first that the user is likely to look for. */
export function enginesInOrder(current: EngineId, configs: EngineConfigs): EngineId[] {
  return [...new Set([current, ...enginesInUse(), ...configured(configs), ...ENGINE_IDS])];
}

/** What the list says of an engine. */
export function engineProviderState(
  engine: EngineId,
  current: EngineId,
  configs: EngineConfigs,
  inUse: readonly EngineId[],
): '使用中' | '已配置' | '' {
  if (engine === current || inUse.includes(engine)) return '使用中';
  return configs[engine]?.apiKey ? '已配置' : '';
}

function configured(configs: EngineConfigs): EngineId[] {
  return ENGINE_IDS.filter((engine) => configs[engine]?.apiKey);
}
