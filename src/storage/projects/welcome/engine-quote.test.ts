/*
 * Checks which model is asked for the daily quote, by reading the first request that the test
 * window records for a given set of engine configs.
 */
import { expect, test, vi } from 'vitest';
import { type EngineConfigs, KEPT_KEY } from '../../../contract/engines';
import { openTestWindow } from '../../../providers/test-window';

const apiKey = KEPT_KEY;

// Writers are tried in the order deepseek, dazevi, openai. A deepseek without a key is passed
// over, and dazevi falls back to its vision model, not to `model`.
test.each<[configs: EngineConfigs, model?: string]>([
  [{ openai: { apiKey }, deepseek: { apiKey } }, 'deepseek-v4-pro'],
  [
    { openai: { apiKey }, dazevi: { apiKey, model: 'nano-banana-pro', baseURL: 'https://own.example' } },
    'gemini-2.5-flash',
  ],
  [{ openai: { apiKey, model: 'gpt-4.1', quoteModel: 'gpt-5' }, deepseek: {} }, 'gpt-5'],
  [{ volc: { apiKey } }, undefined],
])('with %j the quote is written by %s', async (configs, model) => {
  const page = openTestWindow(configs);
  vi.resetModules();
  const { writeQuoteByEngine } = await import('./engine-quote');
  const question = { system: '你是编辑', user: '今天', maxTokens: 90 };
  if (model) await expect(writeQuoteByEngine(question)).rejects.toThrow();
  else await expect(writeQuoteByEngine(question)).resolves.toBe('');
  expect(page.calls[0]?.body?.model).toBe(model);
});
