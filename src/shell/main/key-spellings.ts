/** Signs that have names on web pages. */
const NAMES: Record<string, string> = { '&': 'amp', '<': 'lt', '>': 'gt', '"': 'quot', "'": 'apos' };

/**
 * Finds each of the keys however a server has written it: in an address, in JSON or on a web page, also twice over, and in
 * large or small letters, as in the name of a host.
 */
export function spellingsOf(keys: string[]): RegExp {
  const longestFirst = [...keys].sort((one, other) => other.length - one.length);
  return new RegExp(longestFirst.map((key) => [...key].map(spellingsOfSign).join('')).join('|') || '(?!)', 'gi');
}

function spellingsOfSign(sign: string): string {
  const code = sign.charCodeAt(0);
  const hex = code.toString(16).padStart(2, '0');
  const plain = /\w/.test(sign) ? sign : `\\u${code.toString(16).padStart(4, '0')}`;
  const forms = [plain, `%(?:25)*${hex}`, `\\\\+u${hex.padStart(4, '0')}`, `&(?:amp;)?#(?:x0*${hex}|0*${code});`];
  if (!/\w/.test(sign)) forms.push(`\\\\+${plain}`);
  if (NAMES[sign]) forms.push(`&(?:amp;)?${NAMES[sign]};`);
  if (sign === ' ') forms.push('\\+');
  return `(?:${forms.join('|')})`;
}
