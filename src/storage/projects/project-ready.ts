const READY_LIMIT = 15_000;

/** Answers whether the canvas shows the project; a canvas that does not answer must not hold up the next switch. */
export function waitForProjectReady(projectId: string): Promise<boolean> {
  return new Promise((answer) => {
    const settled = new AbortController();
    const settle = (isReady: boolean) => {
      clearTimeout(timer);
      settled.abort();
      answer(isReady);
    };
    const timer = setTimeout(settle, READY_LIMIT, false);
    for (const name of ['project-ready', 'project-failed', 'project-closed'] as const) {
      addEventListener(name, ({ detail }) => detail.id === projectId && settle(name === 'project-ready'), settled);
    }
  });
}
