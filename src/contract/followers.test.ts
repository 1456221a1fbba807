/*
 * Checks the three ways in which followers are told: all at once, each after the one before, and
 * by steps. A silent spy on the console's errors stands in for the report of a failure. All tests
 * share it, so its count is set back before each.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { followersInSteps, followersOf } from './followers';

const failures = vi.spyOn(console, 'error').mockImplementation(() => {});

beforeEach(() => void failures.mockClear());

test('everybody is told in the order of following, also after one who fails, until he has ended it', async () => {
  const { follow, tell } = followersOf<[number]>('a count');
  const heard: string[] = [];
  follow(() => {
    throw new Error('stuck');
  });
  follow(() => Promise.reject(new Error('late')));
  const leave = follow((count) => {
    heard.push(`first ${count}`);
    leave();
  });
  follow((count) => heard.push(`second ${count}`));
  tell(1);
  tell(2);
  expect(heard).toEqual(['first 1', 'second 1', 'second 2']);
  // Two failing followers in two rounds make 4 reports. Those of the rejected promise come only
  // after `tell` has returned, hence the wait.
  await vi.waitFor(() => expect(failures).toHaveBeenCalledTimes(4));
});

test('told in turn, each waits for those before him', async () => {
  const { follow, tellInTurn } = followersOf('a save');
  const done: string[] = [];
  follow(async () => {
    // Without waiting for this pause, `tellInTurn` would let "quick" come first.
    await Promise.resolve();
    done.push('slow');
    throw new Error('full');
  });
  follow(() => void done.push('quick'));
  await tellInTurn();
  expect(done).toEqual(['slow', 'quick']);
  expect(failures).toHaveBeenCalledOnce();
});

test('steps go in the order asked for, whoever has followed first', () => {
  const { follow, tell } = followersInSteps<'index' | 'draw' | 'save', [string]>('a change');
  const heard: string[] = [];
  follow('draw', (what) => heard.push(`draw ${what}`));
  const leave = follow('index', (what) => heard.push(`index ${what}`));
  // Nobody follows at "save", so that step is passed over.
  tell(['index', 'draw', 'save'], 'all');
  leave();
  tell(['index', 'draw'], 'rest');
  expect(heard).toEqual(['index all', 'draw all', 'draw rest']);
});
