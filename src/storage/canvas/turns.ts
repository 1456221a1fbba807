/** The end of what each project's canvas still has to do, by the project's folder. */
const lines = new Map<string, Promise<unknown>>();

/**
 * Loads, restores and saves of one project run one after another, in the order asked for. So a save
 * never sees a half-built canvas. A task that fails holds up none after it, and no other project.
 */
export function inTurn<Result>(projectPath: string, task: () => Promise<Result>): Promise<Result> {
  const turn = (lines.get(projectPath) ?? Promise.resolve()).then(task);
  const end = turn.then(
    () => {},
    () => {},
  );
  lines.set(projectPath, end);
  void end.then(() => {
    if (lines.get(projectPath) === end) lines.delete(projectPath);
  });
  return turn;
}

/** Whether something runs or waits for this project. */
export function isBusy(projectPath: string): boolean {
  return lines.has(projectPath);
}
