import { asRecord, asText, parseJSON } from '../../contract/plain';
import { isMirrorUrl } from '../addresses';
import { loadConfigs } from '../engine-configs';
import { engineOf } from './engines';

/** Where the models stand that an engine has listed. */
export const MODEL_CATALOG_PREFIX = 'vd_models_';

/** The models that an engine's service has listed when it was last asked. */
interface CatalogStatus {
  count: number;
  /** 0 when it was never asked. */
  syncedAt: number;
  /** The address that has answered. */
  source: string;
  models: readonly string[];
}

export function readModelCatalog(engine: string): readonly string[] {
  return modelCatalogStatus(engine).models;
}

/** Nothing is listed yet when the engine has moved to another service since: that one has models of its own. */
export function modelCatalogStatus(engine: string): CatalogStatus {
  const about = parseJSON(localStorage.getItem(`${MODEL_CATALOG_PREFIX}${engine}_meta`));
  const { syncedAt, source } = asRecord(about);
  const known = asText(source);
  if (isElsewhere(engine, known)) return { count: 0, syncedAt: 0, source: '', models: [] };
  const models = modelsIn(localStorage.getItem(MODEL_CATALOG_PREFIX + engine));
  return { count: models.length, syncedAt: typeof syncedAt === 'number' ? syncedAt : 0, source: known, models };
}

/** What was read last: panels ask for the same list again and again, and some have hundreds of models. */
let read: { text: string | null; models: readonly string[] } = { text: null, models: [] };

function modelsIn(text: string | null): readonly string[] {
  if (text !== read.text) {
    const stored = parseJSON(text);
    read = { text, models: Array.isArray(stored) ? stored.map(String).filter(Boolean) : [] };
  }
  return read.models;
}

function isElsewhere(engine: string, source: string): boolean {
  const base = loadConfigs()[engine]?.baseURL || engineOf(engine)?.baseURL;
  if (!source || !base || isMirrorUrl(source)) return false;
  return URL.parse(source)?.host !== URL.parse(base)?.host;
}
