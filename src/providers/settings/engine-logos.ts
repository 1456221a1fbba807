/*
 * Finds the logo of an engine; one without an entry, such as custom or replicate, gets the generic
 * picture.
 */
import type { EngineId } from '../registry/engine-ids';

const ENGINE_PROVIDER_LOGOS: Readonly<Partial<Record<EngineId, string>>> = {
  dazevi: 'logos/provider-dazevi.png',
  bailian: 'logos/alibaba.svg',
  runninghub: 'logos/provider-runninghub.ico',
  deepseek: 'logos/provider-deepseek.ico',
  volc: 'logos/provider-volc.png',
  openai: 'logos/provider-openai.png',
};

export function engineProviderLogo(engine: EngineId): string {
  return ENGINE_PROVIDER_LOGOS[engine] ?? 'logos/generic.svg';
}
