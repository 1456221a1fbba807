import { failureText, isRecord, parseJSON } from '../../../contract/plain';
import { logBoot } from '../../../shell/boot-log';
import { account } from '../../../shell/session';
import { fmtDate } from '../../../shell/texts';
import { WELCOME_QUOTES } from './quotes';

/** What an engine is asked for a quote. */
export interface QuoteQuestion {
  system: string;
  user: string;
  maxTokens: number;
}

/** Answers the engine's words as they come; empty when no engine is set up. */
type QuoteWriter = (question: QuoteQuestion) => Promise<string>;

const WELCOME_QUOTE_CACHE = 'vd_daily_design_quote_v1';
const SYSTEM =
  '你是室内设计工作室的中文文案编辑。只输出一句简洁、克制、有设计思考的中文短句，不解释，不使用 Markdown，不署名。';

/** What a model thinks counts, too. */
const MOST_WORDS = 1500;

let writeQuote: QuoteWriter | null = null;

/** The days for which an engine has been asked, whatever came of it. */
const welcomeQuoteAttempted = new Set<string>();

/** Has an engine write each day's quote, once a day. Until then, and without one, it is one of our own. */
export function registerQuoteWriter(write: QuoteWriter): void {
  writeQuote = write;
}

/** Today's quote. */
export function welcomeQuote(): string {
  const today = welcomeDateKey();
  return readWelcomeQuoteCache(today) || localWelcomeQuote(today);
}

/** Has today's quote written, unless that has been tried. */
export async function ensureWelcomeQuote(): Promise<void> {
  const date = welcomeDateKey();
  if (!writeQuote || readWelcomeQuoteCache(date) || welcomeQuoteAttempted.has(date)) return;
  welcomeQuoteAttempted.add(date);
  const user = `今天是 ${date}。请围绕空间、光影、材质、秩序、生活或人与空间的关系，生成一句新的设计金句。要求 12 到 26 个汉字，不复用常见网络套话。`;
  try {
    const text = normalizeGeneratedQuote(await writeQuote({ system: SYSTEM, user, maxTokens: MOST_WORDS }));
    if (!text) return;
    localStorage.setItem(WELCOME_QUOTE_CACHE, JSON.stringify({ date, text, source: 'online', updatedAt: Date.now() }));
  } catch (failure) {
    logBoot(`[welcome] 金句更新失败：${failureText(failure)}`);
  }
}

/** The local date: 2026-01-01. */
export function welcomeDateKey(date = new Date()): string {
  return fmtDate(date.getTime()).replaceAll('/', '-');
}

/** One of our own, the same for the whole day. */
export function localWelcomeQuote(date: string): string {
  const sum = [...`${date}${account()?.id ?? ''}`].reduce((total, character) => total + character.charCodeAt(0), 0);
  return WELCOME_QUOTES[sum % WELCOME_QUOTES.length] ?? WELCOME_QUOTES[0];
}

/** The first sentence of an engine's answer, without what engines like to put around it; empty when it is no quote. */
export function normalizeGeneratedQuote(answer: string): string {
  const text = answer
    .replace(/```[\s\S]*?```/g, ' ')
    .replace(/^\s*(?:设计金句|金句|句子|答案)\s*[:：]\s*/, '')
    .replace(/[\r\n]+/g, ' ')
    .replace(/^[\s"'“”‘’「」《》]+|[\s"'“”‘’「」《》]+$/g, '');
  const [sentence = ''] = text.split(/[。！？!?]/);
  return [sentence.trim(), text].find(({ length }) => length >= 6 && length <= 34) ?? '';
}

function readWelcomeQuoteCache(date: string): string {
  const record = parseJSON(localStorage.getItem(WELCOME_QUOTE_CACHE));
  return isRecord(record) && record.date === date && typeof record.text === 'string' ? record.text.trim() : '';
}
