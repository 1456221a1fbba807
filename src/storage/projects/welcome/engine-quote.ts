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
  return chat(engine, {
    model: quoteModel || usual,
    maxTokens,
    messages: [
      { role: 'system', content: system },
      { role: 'user', content: user },
    ],
  });
}
