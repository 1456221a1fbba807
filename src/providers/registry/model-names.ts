import { asRecord, asText } from '../../contract/plain';
import { engineOf } from './engines';
import { listedIds, readModelCatalog } from './listed-models';
import type { ModelEntry } from './model-entry';
import { MODEL_REGISTRY } from './model-registry';

/** The display name of each id. */
export const MODEL_ALIASES: ReadonlyMap<string, string> = new Map(MODEL_REGISTRY.map(({ id, alias }) => [id, alias]));

/** All that a service may call a model, in small letters. */
const idsOf = new Map(
  MODEL_REGISTRY.map((row) => [row, new Set([row.id, ...(row.aliases ?? [])].map((id) => id.toLowerCase()))]),
);

/** What may stand behind an id for the size that is asked for. */
const SIZE_SUFFIX = /-(?:1|1\.5|2|4)k$/i;

/** What the user calls a model; the id itself for one that is not known. */
export function aliasOf(model = ''): string {
  const id = model.trim();
  const known = MODEL_ALIASES.get(id) ?? MODEL_REGISTRY.find(({ aliases }) => aliases?.includes(id))?.alias;
  return known ?? MODEL_REGISTRY.find(({ idPattern }) => idPattern?.test(id.toLowerCase()))?.alias ?? id;
}

/** What the user calls the model by which something was made; empty where its record names none. */
export function modelNameIn(made: unknown): string {
  return aliasOf(asText(asRecord(made).model));
}

/**
 * What an engine calls the model that the user or a stored record names in any way. What its service has listed goes
 * before what is known here: releases come and go, and each has an id of its own.
 */
export function realIdOf(model = '', engine = ''): string {
  const name = withoutSize(model.trim(), engine);
  const id = idNamed(name, engine);
  if (!id) return name;
  const known = findModelEntry(engine, id) ? id : engineOf(engine)?.model || id;
  const listed = listedIds(engine);
  if (listed.size === 0) return known;
  return [name, id, known].find((each) => listed.has(each.toLowerCase())) ?? otherRelease(engine, known) ?? known;
}

/** The row of a model as an engine has it. Its own rows go before those that any engine may have. */
export function findModelEntry(engine: string, model = ''): ModelEntry | undefined {
  const id = model.toLowerCase();
  if (!id) return undefined;
  let fallback: ModelEntry | undefined;
  for (const row of MODEL_REGISTRY) {
    if (row.engine !== engine && row.engine !== 'any') continue;
    if (idsOf.get(row)?.has(id)) return row;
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

/** The id of a model that is known by this name, on the engine itself if there is one; undefined for any other name. */
function idNamed(name: string, engine: string): string | undefined {
  const own = MODEL_REGISTRY.findLast((row) => row.engine === engine && isNamed(row, name));
  if (own) return own.id;
  return MODEL_ALIASES.has(name) ? name : MODEL_REGISTRY.find((row) => isNamed(row, name))?.id;
}

/** What a service lists in place of one of its models: neither a size that is sold by itself, nor what makes layers. */
function otherRelease(engine: string, id: string): string | undefined {
  const row = findModelEntry(engine, id);
  if (row?.engine !== engine || row.type !== 'generate') return undefined;
  const isOfRow = (model: string) => row.aliases?.includes(model) || row.idPattern?.test(model.toLowerCase());
  return readModelCatalog(engine).find(
    (model) => isOfRow(model) && !SIZE_SUFFIX.test(model) && !model.includes('layer'),
  );
}

function isNamed({ alias, aliases }: ModelEntry, name: string): boolean {
  return alias === name || (aliases?.includes(name) ?? false);
}
