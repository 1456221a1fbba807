/** The descriptor of one project. `path` is its folder. */
export interface ProjectRecord {
  id: string;
  name: string;
  path: string;
  createdAt: number;
  lastOpened: number;
}
