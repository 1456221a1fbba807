import { z } from 'zod';
import type { ProjectRecord } from '../../../contract/projects';
import { changeJSON, readJSON, userDataPath } from '../../../desktop/main/files';

const projectRecord = z.looseObject({
  id: z.string().min(1),
  name: z.string().catch(''),
  path: z.string().min(1),
  createdAt: z.number().catch(0),
  lastOpened: z.number().catch(0),
});

/** An account's projects in the order of the list: new and newly opened ones first. */
export async function listProjects(accountId: string): Promise<ProjectRecord[]> {
  return (await readEntries(accountId)).flatMap((entry) => projectRecord.safeParse(entry).data ?? []);
}

/** What tells a project from its copies, which have the same id, and from another that has come into its folder. */
type Place = Pick<ProjectRecord, 'id' | 'path'>;

/** Puts projects at the front of an account's list, in the place of their earlier entries, and of those that have `gone`. */
export function putProjectsFirst(
  accountId: string,
  projects: ProjectRecord[],
  gone: readonly Place[] = [],
): Promise<void> {
  const leaving = [...projects, ...gone];
  return changeEntries(accountId, (entries) => [
    ...projects,
    ...entries.filter((entry) => !leaving.some((place) => isAt(entry, place))),
  ]);
}

/** Changes one entry; a list without it is not written. */
export function changeProjectRecord(accountId: string, place: Place, change: Partial<ProjectRecord>): Promise<void> {
  return changeEntries(accountId, (entries) => {
    if (!entries.some((entry) => isAt(entry, place))) return undefined;
    return entries.map((entry) => (isAt(entry, place) ? Object.assign({}, entry, change) : entry));
  });
}

function projFile(accountId: string): string {
  return userDataPath('workspaces', accountId, 'projects.json');
}

// Entries that are no projects to this version stay in the file as they are.
async function readEntries(accountId: string): Promise<unknown[]> {
  const entries = await readJSON(projFile(accountId));
  return Array.isArray(entries) ? entries : [];
}

function changeEntries(accountId: string, change: (entries: unknown[]) => unknown[] | undefined): Promise<void> {
  return changeJSON(projFile(accountId), Array.isArray, (entries: unknown[] = []) => change(entries));
}

function isAt(entry: unknown, { id, path }: Place): boolean {
  const project = projectRecord.safeParse(entry).data;
  return project?.id === id && project.path === path;
}
