/*
 * Checks how two files of the same name are merged, using real files in a temporary folder and a
 * mocked application path.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { app } from 'electron';
import { expect, test, vi } from 'vitest';
import { readConfiguration } from './configuration';

test('what users have set beside the installed program goes before what it was packaged with', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'installed-'));
  // The path has two levels below `folder` because the users' file is looked for two levels above
  // the application path.
  const archive = join(folder, 'resources', 'app.asar');
  mkdirSync(archive, { recursive: true });
  writeFileSync(join(archive, 'update-config.json'), '{ "telemetry": true, "channel": "beta" }');
  vi.spyOn(app, 'getAppPath').mockReturnValue(archive);
  // Unless the application is packaged, the users' file is not read at all.
  Object.assign(app, { isPackaged: true });
  expect(await readConfiguration()).toEqual({ telemetry: true, channel: 'beta' });
  // As Notepad writes it.
  writeFileSync(join(folder, 'update-config.json'), '\ufeff{ "telemetry": false }');
  // The merge goes key by key: `channel` is missing in the users' file and stays `beta`.
  expect(await readConfiguration()).toEqual({ telemetry: false, channel: 'beta' });
  // Whoever has packaged it can switch the reports off for all.
  writeFileSync(join(archive, 'update-config.json'), '{ "telemetry": false }');
  writeFileSync(join(folder, 'update-config.json'), '{ "telemetry": true, "channel": "stable" }');
  // For `telemetry`, one `false` in either file is enough, while `channel` still follows the
  // users' file.
  expect(await readConfiguration()).toEqual({ telemetry: false, channel: 'stable' });
});
