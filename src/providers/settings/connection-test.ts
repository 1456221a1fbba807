import { request } from '../../desktop/seam';
import { withoutSlash } from '../addresses';
import { callService, isWebPage } from '../calls';
import { loadConfigs } from '../engine-configs';
import { EngineError } from '../engine-error';
import { modelAvailability } from '../registry/catalogue';
import type { EngineId } from '../registry/engine-ids';
import { PROVIDERS } from '../registry/engines';
import { aliasOf } from '../registry/model-names';
import { syncModels } from '../registry/sync-models';
import { chat, NoWordsLeft } from '../requests/chat';
import { type OutcomeLine, problem, success } from './outcome-line';

const LIMIT = 15_000;

/** Some models think before they say a word, and refuse a limit that leaves no room for it. */
const ENOUGH_TOKENS = 512;

/** A hotel's network, or a wrong address, answers every question with a page of its own. */
const NOT_THE_SERVICE = '对方返回的不是接口数据，请检查接口地址和网络';

/** Each answers what it has found out, and fails with what is wrong. */
const TESTS: Record<EngineId, (engine: EngineId) => Promise<string | OutcomeLine>> = {
  dazevi: testModel,
  volc: testAddress,
  runninghub: testRunningHub,
  replicate: testReplicate,
  bailian: testAddress,
  topaz302: testTopaz,
  custom: testModelList,
  openai: testModel,
  deepseek: testModel,
};

/** Tries out an engine with its stored settings. */
export async function testConnection(engine: EngineId): Promise<OutcomeLine> {
  try {
    const found = await TESTS[engine](engine);
    return typeof found === 'string' ? success(found) : found;
  } catch (failure) {
    return problem(failure, '连接失败');
  }
}

/** Whether the service knows the model, and whether a model answers. */
async function testModel(engine: EngineId): Promise<string | OutcomeLine> {
  const known = PROVIDERS[engine];
  const { count } = await syncModels(engine);
  const config = loadConfigs()[engine];
  const model = config?.model || known.model;
  const { status, message } = modelAvailability(engine, model);
  if (status === 'missing') return withoutModel(model, message);
  const asked = known.visionModel ? config?.visionModel || known.visionModel : model;
  if (!asked) throw new Error('请先填写要测试的模型');
  try {
    await chat(engine, { model: asked, maxTokens: ENOUGH_TOKENS, messages: [{ role: 'user', content: '只回复 OK' }] });
  } catch (failure) {
    if (failure instanceof EngineError && failure.failure === 'model') return withoutModel(asked, failure.message);
    if (!(failure instanceof NoWordsLeft)) throw failure;
  }
  return `接口、密钥和当前模型可用 · 模型目录 ${count} 个`;
}

/** The service answers and takes the key: only this model is not to be had. */
function withoutModel(model: string, message: string): OutcomeLine {
  const advice = `连接正常，接口和密钥可用，只缺「${aliasOf(model)}」：请换一个模型，或到服务商控制台开通它`;
  return { text: `× ${message}`, advice };
}

/** Whether the user's own service lists its models. */
async function testModelList(engine: EngineId): Promise<string> {
  const { count, models } = await syncModels(engine);
  const first = models.slice(0, 3).join('、');
  return `接口和密钥可用，读到 ${count} 个模型：${first}${count > 3 ? ' 等' : ''}`;
}

/** Whether there is a service that does not refuse the key. These list no models. */
async function testAddress(engine: EngineId): Promise<string> {
  const { label, baseURL } = PROVIDERS[engine];
  const config = loadConfigs()[engine];
  if (!config?.apiKey) throw new Error(`请先填写「${label}」的 API Key`);
  const base = config.baseURL || baseURL;
  if (!base) throw new Error('请先填写 Base URL');
  const { status, text } = await callService({ engine, url: withoutSlash(base), limit: LIMIT });
  if (status === 401 || status === 403) throw new EngineError('key', `${status} Key 无效或无权限`);
  if (status >= 500) throw new Error(`服务暂时不可用（${status}）`);
  if (status < 300 && isWebPage(text)) throw new Error(NOT_THE_SERVICE);
  return '地址可访问（未拉取模型列表，密钥会在生成时验证）';
}

async function testRunningHub(): Promise<string> {
  const answer = await request('runninghub:check', {});
  if (!answer.ok) throw new Error(answer.message);
  const { remainMoney, currency, remainCoins } = answer.account;
  const credit = remainMoney ? `${remainMoney}${currency ?? ''}` : remainCoins && `${remainCoins} 币`;
  return `RunningHub 连接成功${credit ? `，余额 ${credit}` : ''}`;
}

async function testReplicate(): Promise<string> {
  const answer = await request('replicate:check', {});
  if (!answer.ok) throw new Error(answer.message || 'Replicate 连接失败');
  if (!answer.account) throw new Error(NOT_THE_SERVICE);
  return 'Replicate Token 可用，LaMa 模型可访问';
}

async function testTopaz(): Promise<string> {
  const answer = await request('topaz302:check', {});
  if (!answer.ok) throw new Error(answer.message || '302.AI 连接失败');
  if (!answer.models) throw new Error(NOT_THE_SERVICE);
  return '302.AI Key 可用';
}
