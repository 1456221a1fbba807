/** For each project the last task that waits or runs. */
const canvasLocks = new Map<string, Promise<void>>();

/** Runs a task after all earlier ones of the same project, whether they ended well or not. */
export function withCanvasLock<Result>(key: string, task: () => Promise<Result>): Promise<Result> {
  const result = (canvasLocks.get(key) ?? Promise.resolve()).then(task);
  const ended = result
    .then(
      () => {},
      () => {},
    )
    .then(() => {
      if (canvasLocks.get(key) === ended) canvasLocks.delete(key);
    });
  canvasLocks.set(key, ended);
  return result;
}
