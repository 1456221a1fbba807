/**
 * Answers a function that runs tasks one after another for each key, whether the earlier ones ended well or not.
 * Tasks of different keys do not wait for each other.
 */
export function turnsByKey(): <Result>(key: string, task: () => Promise<Result>) => Promise<Result> {
  /** For each key the last task that waits or runs. */
  const last = new Map<string, Promise<void>>();
  return (key, task) => {
    const result = (last.get(key) ?? Promise.resolve()).then(task);
    const ended = result
      .then(
        () => {},
        () => {},
      )
      .then(() => {
        if (last.get(key) === ended) last.delete(key);
      });
    last.set(key, ended);
    return result;
  };
}
