/** What the preload script puts on the window as `desktop`. The typed functions of `seam.ts` stand on it. */
export interface DesktopBridge {
  /** A request that reports on the way, or may be cancelled, has a call's id of its own. */
  request(name: string, payload?: unknown, call?: string): Promise<unknown>;
  requestSync(name: string, payload?: unknown): unknown;
  tell(name: string, payload?: unknown): void;
  /** Answers the function that ends the listening. */
  listen(name: string, listener: (payload: unknown) => void): () => void;
}

/** How the main process answers a request: the answer, or the message of the failure, with what it names `about` that. */
export type Reply = { answer: unknown } | { failure: string; about?: unknown };
