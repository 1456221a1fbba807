import type { EngineConfigs } from '../../contract/engines';
import { ENGINE_IDS, type EngineId, isEngineId } from '../registry/engine-ids';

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
  const last = localStorage.getItem(LAST_ENGINE);
  return enginesInUse()[0] ?? (isEngineId(last) ? last : (configured(configs)[0] ?? ENGINE_IDS[0]));
}

export function rememberEngine(engine: EngineId): void {
  localStorage.setItem(LAST_ENGINE, engine);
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
