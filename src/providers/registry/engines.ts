import settings from '../../contract/service-settings.json';
import { type EngineId, isEngineId } from './engine-ids';
import { defaultModelOf } from './model-registry';

/** An AI engine: a service outside, and what the application uses it for. */
export interface Engine {
  label: string;
  /** Where its API is reached unless the user says otherwise; empty when only the user knows. */
  baseURL: string;
  /** The model that it begins with. */
  model: string;
  /** The model that reads pictures, where it is another one. */
  visionModel?: string;
  /** The words in which its models like to be asked. */
  template: 'banana' | 'doubao';
  /** Whether it can be chosen for making pictures on the canvas. */
  image: boolean;
  /** For the user who sets it up. */
  hint: string;
}

const { baseURLs } = settings;

/** All engines in the order in which they are offered. */
export const PROVIDERS: Readonly<Record<EngineId, Engine>> = {
  dazevi: {
    label: 'dov（中转站）',
    baseURL: baseURLs.dazevi,
    model: defaultModelOf('dazevi'),
    visionModel: 'gemini-2.5-flash',
    template: 'banana',
    image: true,
    hint: 'NanoBanana / GPT Image 等走这里，key 在dov控制台获取',
  },
  volc: {
    label: '火山方舟（豆包官方）',
    baseURL: baseURLs.volc,
    model: defaultModelOf('volc'),
    template: 'doubao',
    image: true,
    hint: '豆包 Seedream 官方直连，国内免代理，火山控制台开通',
  },
  runninghub: {
    label: 'RunningHub（豆包/Topaz 等）',
    baseURL: baseURLs.runninghub,
    model: defaultModelOf('runninghub'),
    template: 'banana',
    image: true,
    hint: 'RunningHub 当前接入 Seedream 5 Pro 图生图；Topaz/视频工作流后续补',
  },
  replicate: {
    label: 'Replicate（LaMa 局部修复）',
    baseURL: baseURLs.replicate,
    model: defaultModelOf('replicate'),
    template: 'banana',
    image: false,
    hint: '用于全景极点 LaMa 局部修复。API Token 在 Replicate Account → API Tokens 获取。',
  },
  bailian: {
    label: '阿里云百炼（万相全景修复）',
    baseURL: baseURLs.bailian,
    model: defaultModelOf('bailian'),
    template: 'doubao',
    image: false,
    hint: '国内支付宝/阿里云余额充值。使用万相 2.1 遮罩局部重绘修复全景上下极点，按成功图片计费。',
  },
  topaz302: {
    label: '302.AI（Topaz 图片增强）',
    baseURL: baseURLs.topaz302,
    model: defaultModelOf('topaz302'),
    template: 'banana',
    image: false,
    hint: '用于高清放大、降噪和锐化。在 302.AI 控制台充值并创建 API Key；按图片和积分计费。',
  },
  custom: {
    label: '自定义（OpenAI 兼容）',
    baseURL: baseURLs.custom,
    model: '',
    template: 'banana',
    image: true,
    hint: '任何 OpenAI 兼容接口（其他中转/自建服务）',
  },
  openai: {
    label: 'OpenAI（GPT 视觉识别）',
    baseURL: baseURLs.openai,
    model: 'gpt-5.2',
    template: 'banana',
    image: false,
    hint: '只用于空间材质视觉识别，不用于生图。填写 OpenAI API Key，识别模型可改成账号可用的 GPT 视觉模型。',
  },
  deepseek: {
    label: 'DeepSeek（对话 / 视觉）',
    baseURL: baseURLs.deepseek,
    model: 'deepseek-v4-pro',
    visionModel: 'deepseek-flash',
    template: 'banana',
    image: false,
    hint: '对话默认 deepseek-v4-pro；视觉识别默认 deepseek-flash。模型名可按你的接口修改。',
  },
};

/** The engine of a stored id, if there is one. */
export function engineOf(id: string): Engine | undefined {
  return isEngineId(id) ? PROVIDERS[id] : undefined;
}
