import settings from '../../../contract/service-settings.json';
import { engineConfig } from '../../../shell/main/engine-settings';

/** Where an engine's service lies: at the address that a request names, else at the stored one, else at the usual one. */
export function baseAddress(engine: keyof typeof settings.baseURLs, named = '', otherwise = '接口地址格式不正确'): URL {
  const address = named || engineConfig(engine).baseURL || settings.baseURLs[engine];
  if (!URL.canParse(address)) throw new Error(otherwise);
  return new URL(address);
}
