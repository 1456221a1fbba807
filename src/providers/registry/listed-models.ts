import { asRecord, asText, parseJSON } from '../../contract/plain';
import { isMirrorUrl } from '../addresses';
import { addressOf } from '../engine-configs';
import { PROVIDERS } from './engines';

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

/** A list as it was read. Panels ask for the same ones again and again, and some have hundreds of models. */
interface ReadList {
  /** From what it was read. */
  from: [list: string, about: string | null, address: string];
  status: CatalogStatus;
  /** The ids in small letters: services write them in capitals or not. */
  ids: ReadonlySet<string>;
}

const NONE: ReadList = {
  from: ['', null, ''],
  status: { count: 0, syncedAt: 0, source: '', models: [] },
  ids: new Set(),
};

const lists = new Map<string, ReadList>();

export function readModelCatalog(engine: string): readonly string[] {
  return listOf(engine).status.models;
}

/** Nothing is listed yet when the engine has moved to another service since: that one has models of its own. */
export function modelCatalogStatus(engine: string): CatalogStatus {
  return listOf(engine).status;
}

/** The ids that an engine has listed, in small letters. */
export function listedIds(engine: string): ReadonlySet<string> {
  return listOf(engine).ids;
}

function listOf(engine: string): ReadList {
  const list = localStorage.getItem(MODEL_CATALOG_PREFIX + engine);
  if (!list) return NONE;
  const about = localStorage.getItem(`${MODEL_CATALOG_PREFIX}${engine}_meta`);
  const from: ReadList['from'] = [list, about, addressOf(engine)];
  const known = lists.get(engine);
  if (known?.from.every((text, place) => text === from[place])) return known;
  const read = readList(from);
  lists.set(engine, read);
  return read;
}

function readList(from: ReadList['from']): ReadList {
  const [list, about, address] = from;
  const { syncedAt, source } = asRecord(parseJSON(about));
  const known = asText(source);
  if (isElsewhere(address, known)) return { ...NONE, from };
  const stored = parseJSON(list);
  const models = Array.isArray(stored) ? stored.map(String).filter(Boolean) : [];
  return {
    from,
    status: { count: models.length, syncedAt: typeof syncedAt === 'number' ? syncedAt : 0, source: known, models },
    ids: new Set(models.map((id) => id.toLowerCase())),
  };
}

function isElsewhere(address: string, source: string): boolean {
  if (!source || !address) return false;
  // The second line belongs to the relay's usual address, and can be set itself.
  const asked = isMirrorUrl(source) && !isMirrorUrl(address) ? PROVIDERS.dazevi.baseURL : source;
  return URL.parse(asked)?.host !== URL.parse(address)?.host;
}
