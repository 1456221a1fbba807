import settings from '../../contract/service-settings.json';

/** Who stands behind an address or a model of the user's own. */
interface CustomVendor {
  id: string;
  label: string;
  logo: string;
}

interface CustomAddress extends CustomVendor {
  baseURL: string;
  /** An address that contains one of these is this service's. */
  domains: string[];
}

const { dazevi, openai, deepseek, volc, topaz302 } = settings.baseURLs;

const ADDRESSES: CustomAddress[] = [
  {
    id: 'google',
    label: 'Gemini',
    logo: 'logos/google.svg',
    baseURL: 'https://generativelanguage.googleapis.com/v1beta/openai/',
    domains: ['googleapis.com'],
  },
  {
    id: 'dazevi',
    label: 'dov',
    logo: 'logos/provider-dazevi.png',
    baseURL: dazevi && `${dazevi}/v1`,
    domains: [dazevi.replace(/^https?:\/\//, '')],
  },
  { id: 'openai', label: 'OpenAI', logo: 'logos/openai.svg', baseURL: openai, domains: ['openai.com'] },
  { id: 'deepseek', label: 'DeepSeek', logo: 'logos/deepseek.svg', baseURL: deepseek, domains: ['deepseek.com'] },
  { id: 'volc', label: '火山方舟', logo: 'logos/volc.svg', baseURL: volc, domains: ['volces.com', 'volcengine.com'] },
  {
    id: 'alibaba',
    label: '阿里百炼',
    logo: 'logos/alibaba.svg',
    baseURL: 'https://dashscope.aliyuncs.com/compatible-mode/v1',
    domains: ['aliyuncs.com'],
  },
  {
    id: 'topaz302',
    label: '302.AI',
    logo: 'logos/generic.svg',
    baseURL: `${topaz302}/v1`,
    domains: ['302.ai'],
  },
];

/** The services whose address is one click away: those that have one. */
export const CUSTOM_URL_PROVIDERS = ADDRESSES.filter(({ baseURL }) => baseURL);

/** What the names of models tell of their makers. */
const CUSTOM_MODEL_HINTS: ReadonlyArray<[id: string, model: RegExp]> = [
  ['google', /gemini|nano-banana|imagen/i],
  ['openai', /gpt|dall-?e/i],
  ['deepseek', /deepseek/i],
  ['volc', /seedream|seededit|doubao/i],
  ['alibaba', /qwen|wanx|wan2/i],
  ['kuaishou', /kling/i],
  ['flux', /flux/i],
  ['stability', /stable-diffusion|sd3|sdxl/i],
  ['zhipu', /glm|cogview/i],
  ['xai', /grok/i],
  ['midjourney', /midjourney|\bmj[-_]/i],
  ['tencent', /hunyuan/i],
];

/** Whose service the user's own engine is, by its address, else by its model. */
export function detectCustomProvider(baseURL = '', model = ''): CustomVendor {
  const address = baseURL.toLowerCase();
  const service = CUSTOM_URL_PROVIDERS.find(({ domains }) => domains.some((domain) => address.includes(domain)));
  if (service) return { id: service.id, label: service.label, logo: service.logo };
  const [id] = CUSTOM_MODEL_HINTS.find(([, name]) => name.test(model)) ?? [];
  return id
    ? { id, label: id, logo: `logos/${id}.svg` }
    : { id: 'generic', label: '自定义', logo: 'logos/generic.svg' };
}
