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

/** What may stand behind a model's name in the id of one of its releases. */
const RELEASE = /^(?:-(?:preview|latest|\d{6,8}|\d{4}-\d\d-\d\d))*$/;

/** An id has none of the blanks and Chinese signs that stand in names for people. */
const ID = /^[!-~]+$/;

/** Lists of hundreds of models look the same ones up again and again: what was found is remembered. */
function remembering<Found>(find: (name: string, engine: string) => Found): typeof find {
  const known = new Map<string, Found>();
  return (name, engine) => {
    const key = `${engine} ${name}`;
    if (!known.has(key)) known.set(key, find(name, engine));
    return known.get(key) as Found;
  };
}

/** What the user calls a model; the id itself for one that is not known. */
export function aliasOf(model = ''): string {
  return nameFor(model.trim(), '');
}

const nameFor = remembering((id) => {
  const known = MODEL_ALIASES.get(id) ?? MODEL_REGISTRY.find(({ aliases }) => aliases?.includes(id))?.alias;
  const isLike = (row: ModelEntry) =>
    isOfFamily(row, id) && (row.type === 'generate' ? isRelease(row, id) : !isOtherVersion(row, id));
  return known ?? MODEL_REGISTRY.find(isLike)?.alias ?? id;
});

/** What the user calls the model by which something was made; empty where its record names none. */
export function modelNameIn(made: unknown): string {
  return aliasOf(asText(asRecord(made).model));
}

/**
 * What an engine calls the model that the user or a stored record names in any way. What its service has listed goes
 * before what is known here: releases come and go, and each has an id of its own.
 */
export function realIdOf(model = '', engine = ''): string {
  const named = model.trim();
  // A service of the user's own may have models that are called like others elsewhere.
  if (engine === 'custom' && ID.test(named)) return named;
  const meant = meantBy(named, engine);
  const known = meant.at(-1) ?? named;
  const listed = listedIds(engine);
  if (listed.size === 0) return known;
  const isListed = (id: string) => listed.has(id.toLowerCase());
  return meant.find(isListed) ?? otherRelease(engine, known) ?? (isListed(named) ? named : known);
}

/** What may be meant by a name on an engine, the nearest first. The last is what its service has as far as is known here. */
const meantBy = remembering((named, engine) => {
  const name = withoutSize(named, engine);
  const id = idNamed(name, engine) ?? name;
  return [name, id, standInFor(id, engine) ?? id];
});

/** The row of a model as an engine has it. Its own rows go before those that any engine may have. */
export function findModelEntry(engine: string, model = ''): ModelEntry | undefined {
  return entryFor(model.toLowerCase(), engine);
}

const entryFor = remembering((id, engine) => {
  if (!id) return undefined;
  let fallback: ModelEntry | undefined;
  for (const row of MODEL_REGISTRY) {
    if (row.engine !== engine && row.engine !== 'any') continue;
    if (idsOf.get(row)?.has(id)) return row;
    if (!isOfFamily(row, id)) continue;
    if (row.engine === engine) return row;
    fallback ??= row;
  }
  return fallback;
});

/** The row of a model that makes pictures, whichever engine it is known from. */
export function findDrawingModel(id: string): ModelEntry | undefined {
  return MODEL_REGISTRY.find((row) => row.type === 'generate' && isRelease(row, id));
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

/** By what an engine makes the pictures that were to be made by a model of other engines. */
function standInFor(id: string, engine: string): string | undefined {
  const isElsewhere = MODEL_REGISTRY.some((row) => row.id === id && row.type === 'generate');
  return isElsewhere && !findModelEntry(engine, id) ? engineOf(engine)?.model || undefined : undefined;
}

/** What a service lists in place of a release that it does not have. */
function otherRelease(engine: string, id: string): string | undefined {
  const row = findModelEntry(engine, id);
  if (row?.type !== 'generate' || !isRelease(row, id)) return undefined;
  return readModelCatalog(engine).find((model) => isRelease(row, model) && !SIZE_SUFFIX.test(model));
}

/** Whether an id means the model itself, and no relative of it: GPT Image 1.5 is another one than GPT Image 1. */
function isRelease(row: ModelEntry, model: string): boolean {
  const id = model.toLowerCase().replace(SIZE_SUFFIX, '');
  if (idsOf.get(row)?.has(id)) return true;
  const [family] = row.idPattern?.exec(id) ?? [];
  return family !== undefined && RELEASE.test(id.slice(family.length));
}

/** GPT-5.4 is none of GPT-5, though it reads pictures as that does. */
function isOtherVersion({ idPattern }: ModelEntry, model: string): boolean {
  const id = model.toLowerCase();
  const [family = ''] = idPattern?.exec(id) ?? [];
  return /^\.\d/.test(id.slice(family.length));
}

function isOfFamily({ idPattern }: ModelEntry, model: string): boolean {
  return idPattern?.test(model.toLowerCase()) ?? false;
}

function isNamed({ alias, aliases }: ModelEntry, name: string): boolean {
  return alias === name || (aliases?.includes(name) ?? false);
}
