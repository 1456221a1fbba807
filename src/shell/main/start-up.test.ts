import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { app } from 'electron';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { readJSON, userDataPath } from '../../desktop/main/files';
import { startApplication } from './start-up';

const register = vi.fn();
const parts = { requests: [register], routes: {}, startSteps: [], quitSteps: [] };
let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'virda-start-'));
  vi.stubEnv('XDG_CONFIG_HOME', folder);
  vi.spyOn(app, 'whenReady').mockReturnValue(new Promise(() => {}));
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

test('a second start quits before it writes or registers anything', async () => {
  vi.spyOn(app, 'requestSingleInstanceLock').mockReturnValue(false);
  const quit = vi.spyOn(app, 'quit').mockImplementation(() => {});
  await startApplication(parts);
  expect(quit).toHaveBeenCalledOnce();
  expect(register).not.toHaveBeenCalled();
  expect(existsSync(userDataPath('runtime-health.json'))).toBe(false);
});

test('a development build keeps its own user data; safe mode switches hardware acceleration off', async () => {
  vi.spyOn(app, 'requestSingleInstanceLock').mockReturnValue(true);
  const software = vi.spyOn(app, 'disableHardwareAcceleration').mockImplementation(() => {});
  process.argv.push('--safe-mode');
  await startApplication(parts);
  process.argv.pop();
  expect(software).toHaveBeenCalledOnce();
  expect(register).toHaveBeenCalledOnce();
  expect(readJSON(join(folder, 'virda-studio-dev', 'runtime-health.json'))).toMatchObject({
    cleanExit: false,
    safeRenderMode: true,
    reason: 'forced-safe-mode',
  });
});
