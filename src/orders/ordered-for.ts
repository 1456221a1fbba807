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
