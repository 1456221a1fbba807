import type { EngineConfig, EngineSaveAnswer } from '../../contract/engines';
import { loadConfigs, saveConfig } from '../engine-configs';
import type { EngineId } from '../registry/engine-ids';
import { PROVIDERS } from '../registry/engines';
import { modelOfEngine } from './engine-model';
import { normalizeRunningHubBaseURL } from './runninghub-address';
import { typedAddress } from './typed-address';

/** What the fields of the engine page hold. */
export type EngineDraft = Required<Pick<EngineConfig, 'apiKey' | 'baseURL' | 'model' | 'visionModel'>>;

/** An engine's settings as its fields begin: where nothing is stored, with what the engine uses then. */
export function draftOf(engine: EngineId): EngineDraft {
  const known = PROVIDERS[engine];
  const { apiKey = '', baseURL, visionModel } = loadConfigs()[engine] ?? {};
  const address = baseURL || known.baseURL;
  return {
    apiKey,
    baseURL: engine === 'runninghub' ? normalizeRunningHubBaseURL(address) : address,
    model: modelOfEngine(engine),
    visionModel: visionModel || known.visionModel || '',
  };
}

/** What stands behind an engine's address where its documents show a whole request, and users copy it along. */
const ENDPOINT = /\/(chat\/completions|images\/(generations|edits)|models)\/*$/i;

/** Stores the fields. What the page does not show stays in the record. */
export function saveEngineFrom(draft: EngineDraft, engine: EngineId): EngineSaveAnswer {
  const stored = loadConfigs()[engine];
  const address = typedAddress(draft.baseURL).replace(ENDPOINT, '');
  return saveConfig(engine, {
    ...stored,
    // What is copied from a web page may hold signs that nobody sees, and no service takes.
    apiKey: draft.apiKey.replace(/\p{Cf}/gu, '').trim(),
    baseURL: engine === 'runninghub' ? normalizeRunningHubBaseURL(address) : address,
    model: draft.model.trim(),
    visionModel: PROVIDERS[engine].visionModel ? draft.visionModel.trim() : stored?.visionModel,
  });
}

/** Whether the address leads to another server than the stored one, which has another key. */
export function isAnotherService({ baseURL }: EngineDraft, engine: EngineId): boolean {
  const before = hostOf(loadConfigs()[engine]?.baseURL || PROVIDERS[engine].baseURL);
  return engine !== 'runninghub' && before !== '' && before !== hostOf(typedAddress(baseURL));
}

function hostOf(address: string): string {
  return URL.parse(address)?.host ?? '';
}
