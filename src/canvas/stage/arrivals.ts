import { lasting } from '../../shell/lasting-work';
import type { ProjectScope } from './project-scope';
import { say } from './say';

/** Pictures that the user has brought and that are not stored yet count as unsaved, and a save waits for them. */
export function arriving<Result>(scope: ProjectScope, coming: Promise<Result>): Promise<Result> {
  return lasting(
    {
      scope,
      // What comes for a project that has been left is dropped, and nobody waits for it.
      get unsaved() {
        return scope.isOpen();
      },
      async save() {
        say('图片还在导入，完成后继续');
        await Promise.allSettled([coming]);
        return true;
      },
    },
    coming,
  );
}
