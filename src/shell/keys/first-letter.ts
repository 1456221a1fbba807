const LETTERS = 'abcdefghjklmnopqrstwxyz';
/** The character with which each of these letters begins, where Chinese characters stand in the order of their sound. */
const FIRST = [...'阿八嚓哒妸发旮哈讥咔垃痳拏噢妑七呥扨它穵夕丫帀'];
/** Characters that stand there by another sound than the one with which they begin a command. */
const SOUNDS: Partial<Record<string, string>> = { 重: 'c' };

const bySound = new Intl.Collator('zh-CN-u-co-pinyin');

/** The key by which a text is known: its first letter or digit, or the first letter of how its first character sounds. */
export function firstLetter(text: string): string {
  const first = text.match(/[\p{L}\p{N}]/u)?.[0] ?? '';
  if (!/\p{Script=Han}/u.test(first)) return first.toLowerCase();
  return SOUNDS[first] ?? LETTERS[FIRST.findLastIndex((limit) => bySound.compare(limit, first) <= 0)] ?? '';
}
