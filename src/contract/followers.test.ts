import { expect, test, vi } from 'vitest';
import { followersOf } from './followers';

test('everybody is told in the order of following, also after one who fails, until he has ended it', () => {
  const failures = vi.spyOn(console, 'error').mockImplementation(() => {});
  const { follow, tell } = followersOf<[number]>('a count');
  const heard: string[] = [];
  follow(() => {
    throw new Error('stuck');
  });
  const leave = follow((count) => {
    heard.push(`first ${count}`);
    leave();
  });
  follow((count) => heard.push(`second ${count}`));
  tell(1);
  tell(2);
  expect(heard).toEqual(['first 1', 'second 1', 'second 2']);
  expect(failures).toHaveBeenCalledTimes(2);
});
