import type { Jobs } from './job-worker';

/** In a worker: does each job that the page sends. What is transferred is the page's alone afterwards. */
export function serveJobs<Done extends Jobs<keyof Done>>(
  jobs: Done,
  transferOf: (answer: unknown) => Transferable[] = () => [],
): void {
  self.addEventListener('message', async ({ data }) => {
    const { id, name, job }: { id: number; name: keyof Done; job: never } = data;
    try {
      const answer = await jobs[name](job);
      self.postMessage({ id, answer }, { transfer: transferOf(answer) });
    } catch (failure) {
      self.postMessage({ id, failure });
    }
  });
}
