/*
 * Imports the page's start module with twelve parts mocked, each stub noting its name in one
 * shared list, while the graph's stub also throws. The list then shows the order of the starts,
 * and the window's error event shows how the failure is reported.
 */
import { expect, test, vi } from 'vitest';

const started: string[] = [];
const part = (name: string) => ({
  // The name is noted before the throw, so startGraph stands in the expected list although it
  // fails.
  [name]() {
    started.push(name);
    if (name === 'startGraph') throw new Error('断了');
  },
});
vi.mock('../shell/start-shell', () => part('startShell'));
vi.mock('../providers/start-providers', () => part('startProviders'));
vi.mock('../canvas/stage/start-stage', () => part('startStage'));
vi.mock('../canvas/graph/start-graph', () => part('startGraph'));
vi.mock('../canvas/start-nodes', () => part('startNodes'));
vi.mock('../generation/start-generation', () => part('startGeneration'));
vi.mock('../tools/start-tools', () => part('startTools'));
vi.mock('../deliverables/start-deliverables', () => part('startDeliverables'));
vi.mock('../library/start-library', () => part('startLibrary'));
vi.mock('../copilot/start-copilot', () => part('startCopilot'));
vi.mock('../update-service/start-updates', () => part('startUpdates'));
vi.mock('../storage/start-storage', () => part('startStorage'));

test('a part that fails stops no other, but no project is opened without it', async () => {
  // Cancelling the event marks the error as handled.
  const told = vi.fn((event: ErrorEvent) => event.preventDefault());
  addEventListener('error', told);
  await import('./start');
  removeEventListener('error', told);
  expect(told.mock.calls.map(([{ message }]) => message)).toEqual(['Uncaught Error: 断了']);
  // The order counts here, and startStorage is absent because one part has failed.
  expect(started).toEqual([
    'startShell',
    'startProviders',
    'startStage',
    'startGraph',
    'startNodes',
    'startGeneration',
    'startTools',
    'startDeliverables',
    'startLibrary',
    'startCopilot',
    'startUpdates',
  ]);
});
