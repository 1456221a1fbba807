/** Those who follow something. Each is guarded on its own: one that fails keeps the news from no other. */
export interface Followers<News extends unknown[] = []> {
  /** Answers the function that ends the following. */
  follow(run: (...news: News) => void): () => void;
  tell(...news: News): void;
}

/** `what` they follow, in a few words, for the console when one of them fails. */
export function followersOf<News extends unknown[] = []>(what: string): Followers<News> {
  const running = new Set<{ run: (...news: News) => void }>();
  return {
    follow(run) {
      const follower = { run };
      running.add(follower);
      return () => void running.delete(follower);
    },
    tell(...news) {
      for (const { run } of [...running]) {
        try {
          run(...news);
        } catch (failure) {
          console.error(`[followers] a follower of ${what} failed`, failure);
        }
      }
    },
  };
}
