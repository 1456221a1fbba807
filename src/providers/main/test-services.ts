import sharp from 'sharp';
import { afterAll, afterEach, beforeEach, vi } from 'vitest';
import { type Services, startServices } from '../../../dev/services/index.js';
import type { EngineConfigs } from '../../contract/engines';
import { saveEngineConfigs } from '../../shell/main/engine-settings';
import { pauses } from './test-pause';

/** The smallest PNG. */
export const PNG =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAQAAAC1HAwCAAAAC0lEQVR42mNkYAAAAAYAAjCB0C8AAAAASUVORK5CYII=';

/** One of the size that services take. */
export const SQUARE = `data:image/png;base64,${await square()}`;

async function square(): Promise<string> {
  const background = { width: 768, height: 768, channels: 3, background: 'white' } as const;
  return (await sharp({ create: background }).png().toBuffer()).toString('base64');
}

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
