import { expect, test, vi } from 'vitest';

const started: string[] = [];
const part = (name: string) => ({
  [name]() {
    started.push(name);
    if (name === 'startGraph') throw new Error('断了');
  },
});
vi.mock('../shell/start', () => part('startShell'));
vi.mock('../providers/start', () => part('startProviders'));
vi.mock('../canvas/engine/start', () => part('startEngine'));
vi.mock('../canvas/graph/start', () => part('startGraph'));
vi.mock('../canvas/nodes/start', () => part('startNodes'));
vi.mock('../generation/start', () => part('startGeneration'));
vi.mock('../storage/start', () => part('startStorage'));

test('a part that fails stops no other, but no project is opened without it', async () => {
  const told = vi.fn((event: ErrorEvent) => event.preventDefault());
  addEventListener('error', told);
  await import('./start');
  removeEventListener('error', told);
  expect(told.mock.calls.map(([{ message }]) => message)).toEqual(['Uncaught Error: 断了']);
  expect(started).toEqual([
    'startShell',
    'startProviders',
    'startEngine',
    'startGraph',
    'startNodes',
    'startGeneration',
  ]);
});
