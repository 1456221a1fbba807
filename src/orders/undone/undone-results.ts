import { nodeIndex } from '../../canvas/stage/node-list';
import { type ProjectScope, projectScope } from '../../canvas/stage/project-scope';
import type { NodeRecord } from '../../contract/canvas-state';
import { followersOf } from '../../contract/followers';
import { isRecord, parseJSON } from '../../contract/plain';
import { afterMove } from '../ordered-for';

const KEY = 'vd_undone_results';
const MOST = 100;

/** A picture that was paid for and that an undo has taken off its canvas. Its file is still in the project. */
interface Undone {
  projectPath: string;
  /** Another project can have come into that folder. Earlier versions have not noted it. */
  projectId?: string;
  record: NodeRecord;
}

const followers = followersOf('the undone results');

/** `run` is called whenever there are others. */
export const followUndoneResults = followers.follow;

/** Those of the open project that are not on the canvas again, the newest first. */
export function undoneResults(): NodeRecord[] {
  const project = projectScope()?.project;
  const isOwn = ({ projectPath, projectId = project?.id }: Undone) =>
    projectPath === project?.path && projectId === project.id;
  return stored()
    .flatMap((each) => (isOwn(each) && !nodeIndex.has(each.record.id) ? each.record : []))
    .reverse();
}

/** They come along with a project that lies in another folder now. */
export async function bringUndoneAlong(scope: ProjectScope): Promise<void> {
  const results = await afterMove(stored, scope);
  if (results) write(results);
}

/** An undo takes the pictures of these records off the canvas now. */
export function keepUndone({ project }: ProjectScope, records: readonly NodeRecord[]): void {
  const ids = new Set(records.map(({ id }) => id));
  write([
    ...stored().filter(({ record }) => !ids.has(record.id)),
    ...records.map((record) => ({ projectPath: project.path, projectId: project.id, record })),
  ]);
}

/** They are on the canvas again. */
export function forgetUndone(ids: ReadonlySet<string>): void {
  write(stored().filter(({ record }) => !ids.has(record.id)));
}

/** Read once: the list is drawn at every change of the canvas. */
let known: readonly Undone[] | null = null;

function stored(): readonly Undone[] {
  const found = known ?? parseJSON(localStorage.getItem(KEY));
  known = Array.isArray(found) ? found.filter((each): each is Undone => isRecord(each) && isRecord(each.record)) : [];
  return known;
}

function write(results: readonly Undone[]): void {
  known = results.slice(-MOST);
  try {
    localStorage.setItem(KEY, JSON.stringify(known));
  } catch (failure) {
    console.warn('[generation] an undone result is not in the list', failure);
  }
  followers.tell();
}
