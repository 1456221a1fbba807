import { asRecord, parseJSON } from '../../contract/plain';

interface Copy {
  title: string;
  body: string;
}

/** In characters. */
const LONGEST = { concept: 900, title: 24, body: 320 };

const FENCES = /```(?:json|markdown|text)?/gi;
const HEADINGS = /^[^\S\n]*#+[^\S\n]*/gm;

/** The design concept in a model's answer. Fails when there is none. */
export function conceptIn(answer: string): string {
  const concept = wordsOf(answer.replace(FENCES, '').trim())
    .replace(/!\[[^\]]*\]\([^)]*\)/g, '')
    .replace(/^[\s*#]*(?:设计概念|概念说明)[\s*]*[:：][\s*]*/, '')
    .replaceAll('**', '')
    .replace(HEADINGS, '')
    .trim();
  if (!concept) throw new Error('视觉模型没有返回有效设计概念');
  return shortened(concept, LONGEST.concept);
}

/** The copy of a page in a model's answer; `otherwise` is its title where none is named. Fails when there is no copy. */
export function parseLayoutPageCopyAnswer(answer: string, otherwise: string): Copy {
  const text = answer.replace(FENCES, '').trim();
  const { title, body } = text.includes('{') ? namedFields(text) : { body: plainWords(text) };
  const written = oneLine(body);
  if (!written) throw new Error('视觉模型没有返回有效文案');
  return { title: oneLine(title).slice(0, LONGEST.title) || otherwise, body: shortened(written, LONGEST.body) };
}

/** A model that was asked for plain words may still answer a record, under whatever name. No client is to read that. */
function wordsOf(text: string): string {
  const read = parseJSON(text) ?? parseJSON(oneLine(text));
  if (!text.startsWith('{') && !Array.isArray(read)) return text;
  const texts = Object.values(asRecord(read)).filter((value) => typeof value === 'string');
  return texts.toSorted((one, other) => other.length - one.length)[0] ?? '';
}

/** Models write line breaks and quotation marks into their JSON as they are, which makes it none. */
function namedFields(text: string): Record<string, unknown> {
  const object = text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1).replace(/\s+/g, ' ');
  const read = parseJSON(object);
  if (read) return asRecord(read);
  const [, title, body] = /^{ ?"title" ?: ?"(.*?)" ?, ?"body" ?: ?"(.*)" ?,? ?}$/.exec(object) ?? [];
  return { title, body };
}

function plainWords(text: string): string {
  return text.replace(HEADINGS, '').replaceAll('**', '');
}

/** Between Chinese characters, the end of a line is no blank. */
function oneLine(value: unknown): string {
  if (typeof value !== 'string') return '';
  return value
    .replace(/(?<=[^\0-\xff])\s+(?=[^\0-\xff])/g, '')
    .replace(/\s+/g, ' ')
    .trim();
}

/** No longer than that: up to the end of a sentence, where that does not cost too much. */
function shortened(text: string, most: number): string {
  if (text.length <= most) return text;
  const start = text.slice(0, most);
  const end = Math.max(...['。', '！', '？'].map((mark) => start.lastIndexOf(mark))) + 1;
  return (end > most / 2 ? start.slice(0, end) : start).trim();
}
