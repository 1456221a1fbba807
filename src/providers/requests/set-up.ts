import type { EngineConfig } from '../../contract/engines';
import { loadConfigs } from '../engine-configs';
import { EngineError } from '../engine-error';
import { type Engine, engineOf } from '../registry/engines';
import { realIdOf } from '../registry/model-names';

/** An engine as the user has set it up. */
export interface SetUpEngine {
  id: string;
  label: string;
  baseURL: string;
  /** The real id of the wanted model, else of the user's, else of the engine's own; empty when there is none. */
  model: string;
  config: EngineConfig;
}

/** Fails with what the user has to fill in. `noAddress` says that the address is missing. */
export function setUpEngine(id: string, wanted: string | undefined, noAddress: string): SetUpEngine {
  const { engine, config } = engineWithKey(id, (label) => `请先在 设置 → 引擎 里填写「${label}」的 API Key`);
  const baseURL = config.baseURL || engine.baseURL;
  if (!baseURL) throw new EngineError('settings', noAddress);
  const model = realIdOf(wanted || config.model || engine.model, id);
  return { id, label: engine.label, baseURL, model, config };
}

export function engineWithKey(id: string, noKey: (label: string) => string): { engine: Engine; config: EngineConfig } {
  const engine = engineOf(id);
  if (!engine) throw new EngineError('settings', `未知引擎：${id}`);
  const config = loadConfigs()[id] ?? {};
  if (!config.apiKey) throw new EngineError('settings', noKey(engine.label));
  return { engine, config };
}
