import { isImageNode } from '../../canvas/kinds/image/image-node';
import { followSaves } from '../../canvas/stage/into-project';
import { presentNode } from '../../canvas/stage/merged-nodes';
import { type ProjectScope, projectScope } from '../../canvas/stage/project-scope';
import type { NodeRecord } from '../../contract/canvas-state';
import { followersOf } from '../../contract/followers';
import { failureText, isRecord, parseJSON } from '../../contract/plain';
import type { ProjectRecord } from '../../contract/projects';
import { request } from '../../desktop/seam';
import { afterMove } from '../ordered-for';
import { replacedBy, setReplaced } from '../retrying/asked-again';

/** How many of a project are kept. */
const MOST = 300;

/** Where earlier versions have kept those of all projects. */
const EARLIER = 'vd_undone_results';

/** How many milliseconds after a list could not be read or written this is tried again. */
const BETWEEN_TRIES = 10_000;

/** A picture that was paid for and that an undo has taken off its canvas. Its file is still in the project. */
interface Undone {
  /** A copy of the project has the same id. */
  projectPath: string;
  /** Another project can have come into that folder. Earlier versions have not noted it. */
  projectId?: string;
  record: NodeRecord;
  /** The failure cards in whose place it had come, by their ids. Earlier versions have not noted them. */
  replaced?: string[];
}

type Change = (results: readonly Undone[]) => readonly Undone[];

/** Those of one project and its copies, as the main process has them in a file. */
interface List {
  results: readonly Undone[];
  /** What has changed before the file was read; null from then on. */
  early: Change[] | null;
  /** Ends when the file has been read. */
  loaded: Promise<void>;
  /** Writes it once more, after that has failed. */
  again?: ReturnType<typeof setTimeout>;
}

/** By the ids of their projects. */
const lists = new Map<string, List>();

/** Those that an undo or 放回 has brought back, by their ids, with the canvas that is not saved since. */
const back = new Map<string, AbortSignal>();

const followers = followersOf('the undone results');

/** `run` is called whenever there are others. */
export const followUndoneResults = followers.follow;

/** Those of the open project that are not on the canvas again, the newest first. */
export function undoneResults(): NodeRecord[] {
  const scope = projectScope();
  if (!scope) return [];
  const { project, showing } = scope;
  const isAway = (record: NodeRecord) => !isShown(record) && back.get(record.id) !== showing;
  const isOwn = ({ projectPath, record }: Undone) => projectPath === project.path && isAway(record);
  return listOf(project)
    .results.flatMap((each) => (isOwn(each) ? each.record : []))
    .reverse();
}

/** They come along with a project that lies in another folder now. */
export async function bringUndoneAlong(scope: ProjectScope): Promise<void> {
  const { project } = scope;
  await listOf(project).loaded;
  const results = await afterMove(() => listOf(project).results, scope);
  if (results) change(project.id, () => results);
}

/** An undo takes the pictures of these records off the canvas now. */
export function keepUndone({ project }: ProjectScope, records: readonly NodeRecord[]): void {
  const ids = new Set(records.map(({ id }) => id));
  for (const id of ids) back.delete(id);
  listOf(project);
  change(project.id, (results) => [
    ...results.filter(({ record }) => !ids.has(record.id)),
    ...records.map((record) => {
      const replaced = replacedBy(record.id);
      return { projectPath: project.path, projectId: project.id, record, ...(replaced.length && { replaced }) };
    }),
  ]);
}

/** They are on the canvas again, and leave the list's file once that is saved: a crash until then takes them off once more. */
export function forgetUndone({ showing }: ProjectScope, ids: Iterable<string>): void {
  for (const id of ids) back.set(id, showing);
}

followSaves(({ project, showing }) => {
  const saved = new Set([...back].flatMap(([id, canvas]) => (canvas === showing ? id : [])));
  for (const id of saved) back.delete(id);
  change(project.id, (results) =>
    results.filter(({ projectPath, record }) => projectPath !== project.path || !saved.has(record.id)),
  );
});

/** Whether it is on the canvas, also merged. A redrawn picture is no node of its own: its card shows it. */
function isShown({ id, src }: NodeRecord): boolean {
  if (presentNode(id)) return true;
  const card = presentNode(id.replace(`-${src}`, ''));
  return !!card && isImageNode(card) && card.vdSrc === src;
}

function listOf(project: ProjectRecord): List {
  const known = lists.get(project.id);
  if (known) return known;
  const list: List = { results: [], early: [], loaded: Promise.resolve() };
  lists.set(project.id, list);
  list.loaded = read(project, list);
  return list;
}

async function read(project: ProjectRecord, list: List): Promise<void> {
  try {
    const stored = resultsIn(await request('undone:kept', project.id));
    for (const { record, replaced = [] } of stored) for (const card of replaced) setReplaced(card, record.id);
    const ids = new Set(stored.map(({ record }) => record.id));
    const earlier = keptEarlier(project).own.filter(({ record }) => !ids.has(record.id));
    const early = list.early ?? [];
    list.early = null;
    list.results = early.reduce<readonly Undone[]>((results, each) => each(results), [...earlier, ...stored]);
    followers.tell();
    if (earlier.length + early.length === 0 || !(await keep(project.id)) || earlier.length === 0) return;
    localStorage.setItem(EARLIER, JSON.stringify(keptEarlier(project).others));
  } catch (failure) {
    console.warn('[generation] the undone results cannot be read now', failureText(failure));
    await new Promise((resolve) => setTimeout(resolve, BETWEEN_TRIES));
    await read(project, list);
  }
}

/** What earlier versions have kept of a project, and of all others. */
function keptEarlier({ id, path }: ProjectRecord): { own: Undone[]; others: Undone[] } {
  const all = resultsIn(localStorage.getItem(EARLIER));
  const isOwn = ({ projectId, projectPath }: Undone) => (projectId ? projectId === id : projectPath === path);
  return {
    own: all.filter(isOwn).map((each) => ({ ...each, projectId: id })),
    others: all.filter((each) => !isOwn(each)),
  };
}

function change(projectId: string, how: Change): void {
  const list = lists.get(projectId);
  if (!list) return;
  list.early?.push(how);
  const results = how(list.results).slice(-MOST);
  if (results.length === list.results.length && results.every((each, place) => each === list.results[place])) return;
  list.results = results;
  if (!list.early) void keep(projectId);
  followers.tell();
}

async function keep(projectId: string): Promise<boolean> {
  try {
    await request('undone:keep', { projectId, text: JSON.stringify(lists.get(projectId)?.results) });
    return true;
  } catch (failure) {
    console.warn('[generation] an undone result is not in the list', failureText(failure));
    const list = lists.get(projectId);
    clearTimeout(list?.again);
    if (list) list.again = setTimeout(keep, BETWEEN_TRIES, projectId);
    return false;
  }
}

function resultsIn(text: string | null): Undone[] {
  const found = parseJSON(text);
  return Array.isArray(found) ? found.filter((each): each is Undone => isRecord(each) && isRecord(each.record)) : [];
}
