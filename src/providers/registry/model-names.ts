import { asRecord, asText } from '../../contract/plain';
import { engineOf } from './engines';
import { readModelCatalog } from './listed-models';
import type { ModelEntry } from './model-entry';
import { MODEL_REGISTRY } from './model-registry';

/** The display name of each id. */
export const MODEL_ALIASES: ReadonlyMap<string, string> = new Map(MODEL_REGISTRY.map(({ id, alias }) => [id, alias]));

/** What may stand behind an id for the size that is asked for. */
const SIZE_SUFFIX = /-(?:1|1\.5|2|4)k$/i;

/** What the user calls a model; the id itself for one that is not known. */
export function aliasOf(model = ''): string {
  const id = model.trim();
  if (id === 'DALL-E 3') return 'DALL·E 3';
  const known = MODEL_ALIASES.get(id);
  return known ?? MODEL_REGISTRY.find(({ idPattern }) => idPattern?.test(id.toLowerCase()))?.alias ?? id;
}

/** What the user calls the model by which something was made; empty where its record names none. */
export function modelNameIn(made: unknown): string {
  return aliasOf(asText(asRecord(made).model));
}

/** What an engine calls the model that the user or a stored record names in any way. */
export function realIdOf(model = '', engine = ''): string {
  const name = withoutSize(model.trim(), engine);
  const own = MODEL_REGISTRY.findLast((row) => row.engine === engine && isNamed(row, name));
  if (own) return own.id;
  const id = MODEL_ALIASES.has(name) ? name : MODEL_REGISTRY.find((row) => isNamed(row, name))?.id;
  if (!id) return name;
  return findModelEntry(engine, id) || isListed(engine, name) ? id : engineOf(engine)?.model || id;
}

/** The row of a model as an engine has it. Its own rows go before those that any engine may have. */
export function findModelEntry(engine: string, model = ''): ModelEntry | undefined {
  const id = model.toLowerCase();
  if (!id) return undefined;
  let fallback: ModelEntry | undefined;
  for (const row of MODEL_REGISTRY) {
    if (row.engine !== engine && row.engine !== 'any') continue;
    if (row.id.toLowerCase() === id) return row;
    if (!row.idPattern?.test(id)) continue;
    if (row.engine === engine) return row;
    fallback ??= row;
  }
  return fallback;
}

function withoutSize(name: string, engine: string): string {
  const base = name.replace(SIZE_SUFFIX, '');
  return base !== name && findModelEntry(engine, base) ? base : name;
}

/** A service may have a model that is known from another one only. */
function isListed(engine: string, id: string): boolean {
  return readModelCatalog(engine).some((listed) => listed.toLowerCase() === id.toLowerCase());
}

function isNamed({ alias, aliases }: ModelEntry, name: string): boolean {
  return alias === name || (aliases?.includes(name) ?? false);
}
