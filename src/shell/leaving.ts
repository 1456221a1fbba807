/**
 * What closing the window would lose. Whoever holds unsaved or running work registers here; the exit
 * question reads it.
 */
const unsaved: Array<() => string[]> = [];
const busy: Array<() => number> = [];
const savers: Array<() => Promise<boolean>> = [];

/** `names` answers the names of the projects with unsaved changes. */
export function registerUnsaved(names: () => string[]): void {
  unsaved.push(names);
}

/** `count` answers how many jobs are running that an exit would cut off. */
export function registerBusyJobs(count: () => number): void {
  busy.push(count);
}

/** `save` saves the open project; it answers false, or fails, when that did not work. */
export function registerSaveBeforeExit(save: () => Promise<boolean>): void {
  savers.push(save);
}

/** Every unsaved project once, in the order of the registrations. */
export function unsavedProjects(): string[] {
  return [...new Set(unsaved.flatMap((names) => names()))].filter((name) => name !== '');
}

export function busyJobs(): number {
  return busy.reduce((sum, count) => sum + count(), 0);
}

/** Saves everything that can be saved; false as soon as one save did not work, and when nothing can save. */
export async function saveBeforeExit(): Promise<boolean> {
  for (const save of savers) if (!(await save())) return false;
  return savers.length > 0;
}
