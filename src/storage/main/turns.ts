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

/**
 * Answers a function that runs tasks at the same time while they weigh no more than `most` together. The others wait in
 * their order; one that is too heavy by itself runs alone.
 */
export function turnsByWeight(most: number): <Result>(weight: number, task: () => Promise<Result>) => Promise<Result> {
  let taken = 0;
  let last = Promise.resolve();
  let leave = () => {};
  return async (weight, task) => {
    const share = Math.min(weight, most);
    const turn = last.then(async () => {
      while (taken + share > most) {
        await new Promise<void>((resolve) => {
          leave = resolve;
        });
      }
      taken += share;
    });
    last = turn;
    await turn;
    try {
      return await task();
    } finally {
      taken -= share;
      leave();
    }
  };
}
