/** Who makes the models. */
export const VENDORS = {
  google: { label: 'Google', logo: 'logos/google.svg' },
  openai: { label: 'OpenAI', logo: 'logos/openai.svg' },
  anthropic: { label: 'Anthropic', logo: 'logos/anthropic.svg' },
  deepseek: { label: 'DeepSeek', logo: 'logos/deepseek.svg' },
  volc: { label: '火山引擎', logo: 'logos/volc.svg' },
  flux: { label: 'Black Forest Labs', logo: 'logos/flux.svg' },
  alibaba: { label: '阿里巴巴', logo: 'logos/alibaba.svg' },
  stability: { label: 'Stability AI', logo: 'logos/stability.svg' },
  kuaishou: { label: '可灵', logo: 'logos/kuaishou.svg' },
  tencent: { label: '腾讯混元', logo: 'logos/tencent.svg' },
  topaz: { label: 'Topaz Labs', logo: 'logos/generic.svg' },
  zhipu: { label: '智谱', logo: 'logos/zhipu.svg' },
  xai: { label: 'xAI', logo: 'logos/xai.svg' },
  midjourney: { label: 'Midjourney', logo: 'logos/midjourney.svg' },
  generic: { label: '其他', logo: 'logos/generic.svg' },
};

/**
 * The keys of `VENDORS`, as a union of literals, so a new entry widens it by itself and a removed
 * one shows up wherever its key is still used. Giving `VENDORS` a type such as `Record<string, …>`
 * would turn this into plain `string` and end that check.
 */
export type VendorId = keyof typeof VENDORS;
