/** Runs tasks one after another for each key, whether the earlier ones ended well or not. Those of different keys do not wait. */
export function turnsByKey() {
  /** For each key the last task that waits or runs. */
  const last = new Map<string, Promise<void>>();
  return {
    inTurn<Result>(key: string, task: () => Promise<Result>): Promise<Result> {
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
    },
    /** Whether something runs or waits for this key. */
    isBusy: (key: string) => last.has(key),
  };
}

/**
 * Answers a function that waits until there is room for so much: no more than `most` is taken together, and whoever waits
 * gets it in the order of asking. What is too much by itself waits for all of it. The answer gives the room back.
 */
export function roomFor(most: number): (weight: number) => Promise<() => void> {
  let taken = 0;
  let last: Promise<unknown> = Promise.resolve();
  let leave = () => {};
  return (weight) => {
    const share = Math.min(weight, most);
    const turn = last.then(async () => {
      while (taken + share > most) {
        await new Promise<void>((resolve) => {
          leave = resolve;
        });
      }
      taken += share;
      return () => {
        taken -= share;
        leave();
      };
    });
    last = turn;
    return turn;
  };
}

/** Answers a function that runs tasks at the same time while they weigh no more than `most` together. */
export function turnsByWeight(most: number) {
  const room = roomFor(most);
  return async <Result>(weight: number, task: () => Promise<Result>): Promise<Result> => {
    const end = await room(weight);
    try {
      return await task();
    } finally {
      end();
    }
  };
}
