/*
 * Checks three separate things: which configuration yields an address for crash reports, how long
 * a refusal of reports holds, and what a report still contains after scrubbing. The address and
 * scrub tests work on values alone. The refusal test goes through a file in the user data folder,
 * so its steps build on one another.
 */
import type { ErrorEvent } from '@sentry/electron/main';
import { expect, test, vi } from 'vitest';
import { areUnwanted, reportAddress, scrub } from './crash-reports';

const address = 'https://key@reports.example/42';

// Only the boolean false switches reports off; a text such as 'off' does not. The address is
// trimmed first, then needs https, something before the @ and a path of digits alone.
test.each([
  [{ crashReportAddress: ` ${address} ` }, address],
  [{ telemetry: 'off', crashReportAddress: address }, address],
  [{ telemetry: false, crashReportAddress: address }, null],
  [{ telemetry: true, crashReportAddress: '' }, null],
  [{ crashReportAddress: 'http://key@reports.example/42' }, null],
  [{ crashReportAddress: 'https://reports.example/42' }, null],
  [{ crashReportAddress: 'https://key@reports.example/project' }, null],
  [null, null],
])('with the configuration %j reports go to %s', (config, expected) => {
  expect(reportAddress(config)).toBe(expected);
});

test('an update, which replaces the configuration, does not switch reports on again; its user can', async () => {
  const [on, off] = [{ telemetry: true }, { telemetry: false }];
  // The second start stores since '1'. Version 2 finds another version there, so it stays off and
  // leaves the file alone, however often it starts. Off under '2' moves since to '2'; on under the
  // same '2' then deletes the file, and version 3 finds nothing.
  const starts: Array<[config: object, version: string, unwanted: boolean]> = [
    [on, '1', false],
    [off, '1', true],
    [on, '2', true],
    [on, '2', true],
    [off, '2', true],
    [on, '2', false],
    [on, '3', false],
  ];
  for (const [config, version, unwanted] of starts) expect(await areUnwanted(config, version)).toBe(unwanted);
});

test('a report leaves without keys and without the name of the user', () => {
  // An object that contains itself cannot become JSON. scrub sets this field aside before
  // redacting and puts the same object back, hence toBe below.
  const cyclic: Record<string, unknown> = {};
  cyclic.itself = cyclic;
  const report: ErrorEvent = {
    type: undefined,
    message: 'Authorization: Bearer plain-value',
    exception: { values: [{ type: 'Error', value: 'sk-plain-value-1 in "/home/plain-value/studio"' }] },
    breadcrumbs: [{ message: 'GET https://a.example/?token=plain-value', data: { apiKey: 'plain-value' } }],
    request: { url: 'app://C:\\Users\\plain-value\\studio\\index.html' },
    sdkProcessingMetadata: cyclic,
  };
  const safe = scrub(report);
  expect(safe?.sdkProcessingMetadata).toBe(cyclic);
  expect(safe?.request?.url).toBe('app://<user>\\studio\\index.html');
  expect(JSON.stringify({ ...safe, sdkProcessingMetadata: null })).not.toContain('plain-value');
});

test('a report that cannot be scrubbed is dropped', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // In any field but sdkProcessingMetadata the cycle reaches the redaction, whose failure scrub
  // turns into null.
  const extra: Record<string, unknown> = {};
  extra.itself = extra;
  expect(scrub({ type: undefined, extra })).toBeNull();
});
