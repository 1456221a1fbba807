import { afterAll, afterEach, beforeEach, vi } from 'vitest';
import { type Services, startServices } from '../../../dev/services/index.js';
import type { EngineConfigs } from '../../contract/engines';
import { saveEngineConfigs } from '../../shell/main/engine-settings';
import { pauses } from './test-pause';

/** The smallest PNG. */
export const PNG =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAQAAAC1HAwCAAAAC0lEQVR42mNkYAAAAAYAAjCB0C8AAAAASUVORK5CYII=';

/** For tests: the services on this machine, which answer for all others. The engines are set up anew before each test. */
export async function openServices(engines: EngineConfigs): Promise<Services> {
  const services = await startServices();
  beforeEach(async () => {
    vi.stubEnv('STAND_IN_WEB', services.address);
    services.requests.length = 0;
    pauses.length = 0;
    await saveEngineConfigs(engines);
  });
  afterEach(() => vi.unstubAllEnvs());
  afterAll(() => services.stop());
  return services;
}
