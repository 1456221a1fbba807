/*
 * Holds `refuse` to a table of importing file, imported path and expected answer, where null means
 * that the import is allowed. Paths count from `src/` on.
 */
import { expect, test } from 'vitest';
import { refuse } from './floors.js';

// Floors are compared before processes: `canvas/stage` and `providers` share floor 3, so neither
// may import the other. `main.ts` stands above all floors, yet `shell/toast` is refused to it as
// the window's.
test.each([
  ['canvas/cards/card.ts', 'canvas/stage/view', null],
  ['canvas/kinds/note/note-kind.ts', 'canvas/kinds/image/look', null],
  ['canvas/editing/copies.window.test.ts', 'canvas/kinds/image/image-node', null],
  ['storage/main/canvas/journal.ts', 'shell/main/window', null],
  ['storage/main/index.ts', 'contract/plain', null],
  ['desktop/seam.ts', 'desktop/bridge', null],
  ['main.ts', 'storage/main', null],
  ['shell/page.window.test.ts', 'page/index.html?raw', null],
  ['providers/main/relay.test.ts', '../dev/services/index.js', null],
  ['providers/main/relay.ts', '../dev/services/index.js', 'no floor is named for ../dev/services/index.js'],
  ['canvas/editing/copies.ts', 'canvas/kinds/image/image-node', 'canvas/kinds stands on a higher floor'],
  ['canvas/stage/view.ts', 'providers/registry', 'providers stands on the same floor'],
  ['storage/saving.ts', 'storage/main/canvas/journal', 'it belongs to the main process'],
  ['storage/main/canvas/journal.ts', 'storage/saving', 'it belongs to the window'],
  ['main.ts', 'shell/toast', 'it belongs to the window'],
  ['attic/new.ts', 'contract/plain', 'no floor is named for attic/new.ts'],
])('%s imports %s: %s', (from, to, refusal) => {
  expect(refuse(from, to)).toBe(refusal);
});
