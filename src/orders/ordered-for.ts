import type { ProjectScope } from '../canvas/stage/project-scope';
import { request } from '../desktop/seam';

/** The project that something is paid for. It lies on the disk with the order. */
export interface OrderedFor {
  projectId: string;
  /** Where the project lay: a copy of it has the same id. Earlier versions have not noted it everywhere. */
  folder?: string;
}

export function orderedFor({ project }: ProjectScope): OrderedFor {
  return { projectId: project.id, folder: project.path };
}

/** A backup has the same id. What was ordered in its original waits for that, unless it has been moved or is gone. */
export async function isOrderedFor({ projectId, folder }: OrderedFor, { project }: ProjectScope): Promise<boolean> {
  if (projectId !== project.id) return false;
  if (!folder || folder === project.path) return true;
  return !(await request('project:isThere', { projectId, projectPath: folder }).catch(() => false));
}

/** What is kept outside of a project's folder and belongs to it. Earlier versions have not noted the id. */
interface KeptElsewhere {
  projectPath?: unknown;
  projectId?: unknown;
}

/**
 * A list of what is kept elsewhere, in which all that belongs to a project names the folder where it lies now; null when it
 * does already.
 */
export async function afterMove<Kept extends KeptElsewhere>(
  list: () => readonly Kept[],
  scope: ProjectScope,
): Promise<Kept[] | null> {
  const { id: projectId, path } = scope.project;
  const left = new Set<unknown>();
  for (const folder of new Set(list().map((kept) => kept.projectId === projectId && kept.projectPath))) {
    if (typeof folder !== 'string' || !folder || folder === path) continue;
    if (await isOrderedFor({ projectId, folder }, scope)) left.add(folder);
  }
  if (left.size === 0) return null;
  const hasMoved = (kept: Kept) => kept.projectId === projectId && left.has(kept.projectPath);
  return list().map((kept) => (hasMoved(kept) ? { ...kept, projectPath: path } : kept));
}
