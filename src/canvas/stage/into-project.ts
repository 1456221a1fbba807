import type { NewRecords } from '../../contract/canvas-state';
import { followersOf } from '../../contract/followers';
import type { ProjectScope } from './project-scope';

/** Answers false when the project has come onto the canvas meanwhile. */
type WriteRecords = (scope: ProjectScope, records: () => NewRecords) => Promise<boolean>;

let writeRecords: WriteRecords = () => Promise.reject(new Error('项目不在画布上'));

const saves = followersOf<[scope: ProjectScope]>('the saves');

/** `run` is told whenever all that is on the open canvas is on the disk, too. */
export const followSaves = saves.follow;
export const tellOfSave = saves.tell;

/** Whoever knows the files of projects registers how new nodes and edges get into them. */
export function registerRecordWriter(write: WriteRecords): void {
  writeRecords = write;
}

/**
 * Brings something new into the project that it was made for, wherever that is now: on the canvas `place` puts it there,
 * in another tab or closed its files take the `records`. Answers what `place` has made; null when it is in the files.
 */
export async function deliver<Made>(
  scope: ProjectScope,
  place: () => Made,
  records: () => NewRecords,
): Promise<Made | null> {
  for (;;) {
    if (scope.isOpen()) await scope.loaded;
    if (scope.isOpen()) return place();
    if (await writeRecords(scope, records)) return null;
  }
}
