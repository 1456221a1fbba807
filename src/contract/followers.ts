/** Those who follow something. Each is guarded on its own: one that fails keeps the news from no other. */
interface Followers<News extends unknown[] = []> {
  /** Answers the function that ends the following. */
  follow(run: (...news: News) => unknown): () => void;
  tell(...news: News): void;
  /** Waits for each before the next one is told. */
  tellInTurn(...news: News): Promise<void>;
}

/** `what` they follow, in a few words, for the console when one of them fails. */
export function followersOf<News extends unknown[] = []>(what: string): Followers<News> {
  const followers = new Set<{ run: (...news: News) => unknown }>();
  const tellOne = async ({ run }: { run: (...news: News) => unknown }, news: News) => {
    try {
      await run(...news);
    } catch (failure) {
      console.error(`[followers] a follower of ${what} failed`, failure);
    }
  };
  return {
    follow(run) {
      const follower = { run };
      followers.add(follower);
      return () => void followers.delete(follower);
    },
    tell(...news) {
      for (const follower of [...followers]) void tellOne(follower, news);
    },
    async tellInTurn(...news) {
      for (const follower of [...followers]) await tellOne(follower, news);
    },
  };
}

/**
 * Makes a list of followers of which some need what others have done: each follows at a step. `what` is as in
 * `followersOf`.
 */
export function followersInSteps<Step extends string, News extends unknown[] = []>(what: string) {
  const atStep = new Map<Step, Followers<News>>();
  return {
    follow(step: Step, run: (...news: News) => unknown): () => void {
      const followers = atStep.get(step) ?? followersOf<News>(`${what} (${step})`);
      atStep.set(step, followers);
      return followers.follow(run);
    },
    /** Tells the followers of these steps, one step after the other. */
    tell(steps: readonly Step[], ...news: News): void {
      for (const step of steps) atStep.get(step)?.tell(...news);
    },
  };
}
