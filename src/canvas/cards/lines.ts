/** How wide a piece of text is drawn. */
export type Measure = (text: string) => number;

/** What never begins a line, and what never ends one. */
const CLOSING = /^[、。，．：；！？）］｝〕〉》」』】〗”’…～·%‰℃,.:;!?)\]}]/u;
const OPENING = /[（［｛〔〈《「『【〖“‘([{\u00a0]$/u;

/** A line breaks between any two Chinese characters, but not within a word of these. */
const IN_WORD = /^[!-~×\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}\p{Sc}]/u;

/** What is seen as one character can be several: an emoji, a letter with its accents. Few texts have any. */
const characters = new Intl.Segmenter('zh', { granularity: 'grapheme' });
const COMPOSED = /\p{M}|\u200d|[\u{10000}-\u{10ffff}]/u;

/**
 * Breaks a text into lines of this width, as Chinese and Western texts are set. What goes beyond `most` lines is cut off,
 * which an ellipsis tells.
 */
export function linesOf(text: string, width: number, measure: Measure, most = Number.POSITIVE_INFINITY): string[] {
  const lines: string[] = [];
  for (const paragraph of text.split(/\r\n?|\n/)) {
    let line = '';
    let used = 0;
    for (const unit of unitsOf(paragraph)) {
      for (const part of measure(unit.trimEnd()) > width ? partsOf(unit, width, measure) : [unit]) {
        if (line && used + measure(part.trimEnd()) > width) {
          lines.push(line);
          line = '';
          used = 0;
        }
        line += part;
        used += measure(part);
      }
      if (lines.length > most) return cutAfter(lines, most, width, measure);
    }
    lines.push(line);
  }
  return lines.length > most ? cutAfter(lines, most, width, measure) : lines;
}

function cutAfter(lines: readonly string[], most: number, width: number, measure: Measure): string[] {
  const kept = lines.slice(0, most);
  const last = [...charactersOf(kept.pop()?.trimEnd() ?? '')];
  while (last.length > 0 && measure(`${last.join('')}…`) > width) last.pop();
  return [...kept, `${last.join('')}…`];
}

/** A word that is longer than a line breaks anywhere, but before what closes it. */
function* partsOf(unit: string, width: number, measure: Measure): Generator<string> {
  for (const part of unitsOf(unit, isBound)) {
    yield* measure(part.trimEnd()) > width ? charactersOf(part) : [part];
  }
}

/** The parts of a text within which no line breaks; each has the blanks after it. Of a long text, few are asked for. */
function* unitsOf(text: string, isOne = areOne): Generator<string> {
  let unit = '';
  let before = '';
  for (const next of charactersOf(text)) {
    if (unit && !isOne(before, next)) {
      yield unit;
      unit = '';
    }
    unit += next;
    before = next;
  }
  if (unit) yield unit;
}

/** Whether no line breaks between two characters. */
function areOne(before: string, next: string): boolean {
  // Most of all; the other questions take ten times as long.
  if (isChinese(before) && isChinese(next)) return false;
  return isBound(before, next) || (IN_WORD.test(before) && IN_WORD.test(next));
}

function isBound(before: string, next: string): boolean {
  return /^\s/.test(next) || CLOSING.test(next) || OPENING.test(before);
}

function isChinese(character: string): boolean {
  return character >= '\u4e00' && character <= '\u9fff';
}

function* charactersOf(text: string): Generator<string> {
  if (COMPOSED.test(text)) for (const { segment } of characters.segment(text)) yield segment;
  else yield* text;
}
