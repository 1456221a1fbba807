import { askAndLog } from '../../../orders/log/logged-words';
import { loadConfigs } from '../../../providers/engine-configs';
import type { EngineId } from '../../../providers/registry/engine-ids';
import { PROVIDERS } from '../../../providers/registry/engines';
import { chat } from '../../../providers/requests/chat';
import type { QuoteQuestion } from './daily-quote';

/** Who may write the quote, the cheapest first. */
const WRITERS: EngineId[] = ['deepseek', 'dazevi', 'openai'];

/** Has the first of the engines that are set up write the quote; answers nothing when there is none. */
export async function writeQuoteByEngine({ system, user, maxTokens }: QuoteQuestion): Promise<string> {
  const configs = loadConfigs();
  const engine = WRITERS.find((id) => configs[id]?.apiKey);
  if (!engine) return '';
  const { quoteModel, model, visionModel } = configs[engine] ?? {};
  const usual = engine === 'dazevi' ? visionModel || PROVIDERS.dazevi.visionModel : model || PROVIDERS[engine].model;
  const wanted = quoteModel || usual;
  const messages = [
    { role: 'system' as const, content: system },
    { role: 'user' as const, content: user },
  ];
  return askAndLog({ engineId: engine, model: wanted ?? '', what: '每日金句' }, (delivery) =>
    chat(engine, { model: wanted, maxTokens, messages, delivery }),
  );
}
