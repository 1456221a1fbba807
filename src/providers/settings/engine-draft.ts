import type { EngineConfig } from '../../contract/engines';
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

/**
 * Stores the fields, and answers what is wrong, if anything is. What the page does not show stays in the record, and so
 * does the address where the typed one leads nowhere.
 */
export function saveEngineFrom(draft: EngineDraft, engine: EngineId): string {
  const stored = loadConfigs()[engine];
  const typed = meantAddress(draft, engine);
  const address = typed ?? stored?.baseURL ?? '';
  const answer = saveConfig(engine, {
    ...stored,
    // What is copied from a web page may hold signs that nobody sees, and no service takes.
    apiKey: draft.apiKey.replace(/\p{Cf}/gu, '').trim(),
    baseURL: engine === 'runninghub' ? normalizeRunningHubBaseURL(address) : address,
    model: draft.model.trim(),
    visionModel: PROVIDERS[engine].visionModel ? draft.visionModel.trim() : stored?.visionModel,
  });
  if (!answer.ok) return answer.msg;
  return typed === null ? '接口地址没有保存，请填写完整的地址，例如 https://api.example.com/v1' : '';
}

/** Whether the address leads to another server than the stored one, which has another key. */
export function isAnotherService(draft: EngineDraft, engine: EngineId): boolean {
  const usual = PROVIDERS[engine].baseURL;
  const before = hostOf(loadConfigs()[engine]?.baseURL || usual);
  const typed = meantAddress(draft, engine);
  return engine !== 'runninghub' && before !== '' && typed !== null && before !== hostOf(typed || usual);
}

/** The address that the user means: empty for the engine's usual one, and null where it leads nowhere. */
function meantAddress({ baseURL, apiKey }: EngineDraft, engine: EngineId): string | null {
  const typed = typedAddress(baseURL).replace(ENDPOINT, '');
  if (!typed) return PROVIDERS[engine].baseURL || !apiKey ? '' : null;
  const address = typed.includes('://') ? typed : `https://${typed}`;
  return /^https?:/i.test(address) && URL.canParse(address) ? address : null;
}

function hostOf(address: string): string {
  return URL.parse(address)?.host ?? '';
}
