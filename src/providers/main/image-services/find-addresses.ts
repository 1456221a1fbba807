import { isRecord } from '../../../contract/plain';

export interface Search {
  /** The fields to look into before all others. */
  first: string[];
  /** Also texts that are pictures themselves. */
  pictures?: true;
}

/** The web addresses in an answer, wherever in it they stand. Services change the shape of their results. */
export function findAddresses(value: unknown, search: Search): string[] {
  return [...new Set(addressesIn(value, search))];
}

function* addressesIn(value: unknown, search: Search): Generator<string> {
  if (typeof value === 'string') {
    if (/^https?:\/\//i.test(value) || (search.pictures && value.startsWith('data:image/'))) yield value;
  } else if (Array.isArray(value)) {
    for (const item of value) yield* addressesIn(item, search);
  } else if (isRecord(value)) {
    for (const field of search.first) yield* addressesIn(value[field], search);
    // Looked into twice, an answer of some hundred bytes would take for ever.
    const others = Object.entries(value).filter(([field]) => !search.first.includes(field));
    for (const [, part] of others) yield* addressesIn(part, search);
  }
}
