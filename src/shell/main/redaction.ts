import { spellingsOf } from './key-spellings';

const HIDDEN = '[已隐藏]';

/** Names whose values are secrets, in whatever way the words are joined. */
const SECRET_NAME = 'api[_-]?key|access[_-]?token|refresh[_-]?token|authorization';

/** Applied in this order, each to the whole text. */
const RULES: Array<[secret: RegExp, shown: string]> = [
  // Behind its question mark, an address can have the signature that opens it.
  [/(\bhttps?:\/\/[^\s"'<>?]*\?)(?!\[已隐藏])[!#-&(-;=?-~]+/gi, `$1${HIDDEN}`],
  // The user's own folder as Windows, macOS and Linux name it, up to the end of the user's name.
  [/[a-z]:\\Users\\[^\\/"'\r\n]+|\/(?:Users|home)\/[^\\/"'\s]+/gi, '<user>'],
  // Messages put what the user has named in these marks: projects, rooms and pictures are called like clients.
  [/「(?!设置)[^「」\r\n]+」/g, '「<name>」'],
  [/\bAuthorization\s*[:=]\s*Bearer\s+[\w.~+/=-]+/gi, `Authorization: ${HIDDEN}`],
  [/\bBearer\s+[\w.~+/=-]+/gi, `Bearer ${HIDDEN}`],
  [/\bsk-[\w-]{8,}/g, `sk-${HIDDEN}`],
  [/\bAIza[\w-]{16,}/g, `AIza${HIDDEN}`],
  [new RegExp(`((?:${SECRET_NAME})["']?\\s*[:=]\\s*["']?)[^"'\\s,;}]+`, 'gi'), `$1${HIDDEN}`],
  [/([?&](?:key|token|api_key|access_token)=)[^&\s]+/gi, `$1${HIDDEN}`],
];

/** Shorter texts are no keys, and hiding them would hide words. */
const SHORTEST_KEY = 8;

/** Stands for a remembered key while the rules are applied, which then treat it as the key that it is. */
const KEY_MARK = 'a_remembered_key_stood_here';

/** Keys that were stored or loaded in this run. They may look like anything. */
const remembered = new Set<string>();
let spellings = spellingsOf([]);

/** From now on, every text under a secret's name in this record is hidden wherever it appears. */
export function rememberSecrets(record: unknown): void {
  const { size } = remembered;
  JSON.stringify(record, (name, value) => {
    if (typeof value === 'string' && value.trim().length >= SHORTEST_KEY && isSecretName(name)) {
      remembered.add(value.trim());
    }
    return value;
  });
  if (remembered.size > size) spellings = spellingsOf([...remembered]);
}

/** Finds the keys of this run in all their spellings. */
export function knownKeys(): RegExp {
  return spellings;
}

export function hasKey(text: string, keys = spellings): boolean {
  return text.search(keys) >= 0;
}

/** The text without the keys of this run. */
export function withoutKeys(text: string): string {
  return text.replace(spellings, HIDDEN);
}

/**
 * What a server has sent without the keys of this run, in whatever encoding. What only looks like a key stays: among the
 * letters of a picture there can be anything.
 */
export function bodyWithoutKeys(
  body: Buffer,
  keys = spellings,
  shown = (_key: string) => Buffer.from(HIDDEN).toString('latin1'),
): Buffer {
  const text = body.toString('latin1');
  return hasKey(text, keys) ? Buffer.from(text.replace(keys, shown), 'latin1') : body;
}

/** The folders of projects, which are called like the user's clients, the longest first. */
let folders: string[] = [];

/** From now on, this folder is not named in what is written for others. */
export function rememberFolder(folder: string): void {
  folders = [...new Set([...folders, ...writtenForms(folder)])].sort((one, other) => other.length - one.length);
}

/** In an address and in JSON it can be written otherwise, and is still legible. */
function writtenForms(folder: string): string[] {
  return [folder, encodeURIComponent(folder), JSON.stringify(folder).slice(1, -1)];
}

/**
 * The text with API keys, tokens, authorization values and signed addresses masked, and without the names of the user,
 * of the projects' folders and of what is in them.
 */
export function redactSecrets(text: string | null | undefined): string {
  let safe = text ?? '';
  for (const folder of folders) safe = safe.replaceAll(folder, '<project>');
  safe = safe.replace(spellings, (key) => `${/^(?:sk-|AIza)?/.exec(key)}${KEY_MARK}`);
  for (const [secret, shown] of RULES) safe = safe.replace(secret, shown);
  return safe.replaceAll(KEY_MARK, HIDDEN);
}

/**
 * A copy of a plain record in which every text is redacted, and every text under a secret's name hidden.
 * Records are redacted before they are written as JSON: afterwards the quotes inside their texts are
 * escaped, and the rules would miss a key that stands between them.
 */
export function redactRecord<T>(record: T): T {
  return JSON.parse(JSON.stringify(record), (name, value) => {
    if (typeof value !== 'string') return value;
    return value && isSecretName(name) ? HIDDEN : redactSecrets(value);
  });
}

function isSecretName(name: string): boolean {
  return new RegExp(`(?:${SECRET_NAME})$`, 'i').test(name);
}
