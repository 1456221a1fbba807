/** The id of the built-in guide, on every computer. */
export const GUIDE_PROJECT = 'guide-project-0000-0000';

/** The descriptor of one project. `path` is its folder. */
export interface ProjectRecord {
  id: string;
  name: string;
  path: string;
  createdAt: number;
  lastOpened: number;
}
