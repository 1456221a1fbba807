import { loadConfigs } from '../engine-configs';

/** Who enlarges pictures: the first of the two services that the user has set up. */
export function preferredUpscaleEngine(configs = loadConfigs()): 'topaz302' | 'runninghub' {
  const isSetUp = (engine: string) => Boolean(configs[engine]?.apiKey?.trim());
  return !isSetUp('topaz302') && isSetUp('runninghub') ? 'runninghub' : 'topaz302';
}
