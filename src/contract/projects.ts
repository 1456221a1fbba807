/** The id of the built-in guide, on every computer. */
export const GUIDE_PROJECT = 'guide-project-0000-0000';

/**
 * A project's folder, where a request sends nothing else; beside other data, it is called `projectPath`. Of either, the main
 * process takes only those that the user has chosen: `handle` asks for a schema that sees to it.
 */
export type ProjectFolder = string & { readonly folderOf?: 'a project' };

/** The descriptor of one project. `path` is its folder. */
export interface ProjectRecord {
  id: string;
  name: string;
  path: string;
  createdAt: number;
  lastOpened: number;
}
