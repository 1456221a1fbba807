const HIDDEN = '[已隐藏]';

/** Names whose values are secrets, in whatever way the words are joined. */
const SECRET_NAME = 'api[_-]?key|access[_-]?token|refresh[_-]?token|authorization';

/** Applied in this order, each to the whole text. */
const RULES: Array<[secret: RegExp, shown: string]> = [
  [/\bAuthorization\s*[:=]\s*Bearer\s+[\w.~+/=-]+/gi, `Authorization: ${HIDDEN}`],
  [/\bBearer\s+[\w.~+/=-]+/gi, `Bearer ${HIDDEN}`],
  [/\bsk-[\w-]{8,}/g, `sk-${HIDDEN}`],
  [/\bAIza[\w-]{16,}/g, `AIza${HIDDEN}`],
  [new RegExp(`((?:${SECRET_NAME})["']?\\s*[:=]\\s*["']?)[^"'\\s,;}]+`, 'gi'), `$1${HIDDEN}`],
  [/([?&](?:key|token|api_key|access_token)=)[^&\s]+/gi, `$1${HIDDEN}`],
];

/** The text with API keys, tokens and authorization values masked. */
export function redactSecrets(text: string | null | undefined): string {
  return RULES.reduce((safe, [secret, shown]) => safe.replace(secret, shown), text ?? '');
}

/**
 * A copy of a plain record in which every text is redacted, and every text under a secret's name hidden.
 * Records are redacted before they are written as JSON: afterwards the quotes inside their texts are
 * escaped, and the rules would miss a key that stands between them.
 */
export function redactRecord<T>(record: T, redact: (text: string) => string = redactSecrets): T {
  const secretName = new RegExp(`(?:${SECRET_NAME})$`, 'i');
  return JSON.parse(JSON.stringify(record), (name, value) => {
    if (typeof value !== 'string') return value;
    return value && secretName.test(name) ? HIDDEN : redact(value);
  });
}
