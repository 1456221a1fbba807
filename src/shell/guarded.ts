import { failureText } from '../contract/plain';
import { logBoot } from './boot-log';
import { toast } from './toast';

/** Runs what a button or a follower stands for. A failure, thrown or awaited, is logged and told to the user. */
export async function guarded(run: () => unknown): Promise<void> {
  try {
    await run();
  } catch (failure) {
    logBoot(`ERROR: ${failureText(failure)}`);
    toast(`操作失败：${failureText(failure)}`, true);
  }
}
