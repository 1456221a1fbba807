/** A deep copy of a plain record, made by writing it as JSON and reading it back. */
export function clonePlain<T>(value: T): T {
  return value === undefined ? value : JSON.parse(JSON.stringify(value));
}

/** A deep copy of what was read from JSON, in a fraction of the time that `clonePlain` takes for any record. */
export function copyStored<T>(value: T): T {
  if (typeof value !== 'object' || value === null) return value;
  const copy = (Array.isArray(value) ? [...value] : { ...value }) as T;
  for (const key in copy) if (typeof copy[key] === 'object') copy[key] = copyStored(copy[key]);
  return copy;
}

/** What a text says as JSON; null for one that is none, and where there is no text. Some editors begin it with a mark. */
export function parseJSON(text: string | null): unknown {
  try {
    return JSON.parse(text?.startsWith('\ufeff') ? text.slice(1) : (text ?? ''));
  } catch {
    return null;
  }
}

/** Whether a value read from outside is an object with named fields (not null, not a list). */
export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** A value read from outside as an object with named fields: without any when it is none. */
export function asRecord(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {};
}

/** The objects with named fields in a list that was read from outside: none when it is no list. */
export function recordsIn(list: unknown): Record<string, unknown>[] {
  return Array.isArray(list) ? list.filter(isRecord) : [];
}

/** A value read from outside as a text: empty when it is none. */
export function asText(value: unknown): string {
  return typeof value === 'string' ? value : '';
}

/** What to tell the user of a caught failure. */
export function failureText(failure: unknown, otherwise = '未知错误'): string {
  if (typeof failure === 'string') return failure || otherwise;
  if (isRecord(failure) && typeof failure.message === 'string' && failure.message) return failure.message;
  return otherwise;
}
