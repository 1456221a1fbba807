import type { WebContents } from 'electron';
import type { TaskProgressEvent } from '../../../contract/image-services';
import type { Work } from '../../../desktop/main/seam';

/** For tests: a window that asks for a job, and what it hears of it. */
export function openWindow() {
  const heard: Array<TaskProgressEvent & { channel: string }> = [];
  const cancel = new AbortController();
  const page = {
    isDestroyed: () => false,
    send: (channel: string, event: TaskProgressEvent) => heard.push({ channel, ...event }),
  };
  const work: Work<never> = { signal: cancel.signal, report: () => {}, page: page as unknown as WebContents };
  return { work, heard, page, cancel };
}
