/*
 * Checks the exact complaints about a small contract, of whose requests and messages only one is
 * properly handled.
 */
import { expect, test } from 'vitest';
import { unhandledRequests } from './unhandled.js';

test('a request or a message that the main process does not handle is named with its line', () => {
  const requests = `export interface Requests {
  'project:list': Call<string, string[]>;
  'project:size': Call<
    { projectPath: string },
    number
  >;
}
export interface Events {
  'window:closing': undefined;
}
export interface Messages {
  'page:ready': undefined;
}`;
  // 'project:list' is found across the line break. A call of `keeping` does not count, nor does
  // one in a .test.ts file, so 'project:size' is reported; 'window:closing' is an event and is
  // not.
  const handlers = `handle(\n  'project:list', z.string(), list);\nkeeping('project:size', measure);`;
  expect(
    unhandledRequests([
      { file: 'contract/requests.ts', text: requests },
      { file: 'storage/main/index.ts', text: handlers },
      { file: 'storage/main/index.test.ts', text: "handle('project:size', z.string(), measure)" },
    ]),
  ).toEqual([
    "src/contract/requests.ts:3 names 'project:size': nothing in a main/ folder handles it",
    "src/contract/requests.ts:12 names 'page:ready': nothing in a main/ folder handles it",
  ]);
});
