import type { TaskProgressEvent } from '../../../contract/image-services';
import type { Work } from '../../../desktop/main/seam';

/** For tests: a window that asks for a job, and what it hears of it. */
export function openWindow() {
  const heard: TaskProgressEvent[] = [];
  const cancel = new AbortController();
  const work: Work<TaskProgressEvent> = { signal: cancel.signal, report: (news) => heard.push(news) };
  return { work, heard, cancel };
}
