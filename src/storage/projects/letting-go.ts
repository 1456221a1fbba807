import { busyJobs, saveBeforeExit, unsavedProjects } from '../../shell/leaving';
import { toast } from '../../shell/toast';
import { canvasPhase } from '../canvas-phase';
import { closeCanvas } from '../loading';
import { isCanvasDirty } from '../save-status';

/** Saves the open project for good. False when it has to stay, which the user is told: `refusal` after a failed save. */
export async function letGoOfProject(refusal: string): Promise<boolean> {
  const isSaved = busyJobs() === 0 && (await saveOpenProject());
  // A generation may also have begun while the save ran.
  const isBusy = busyJobs() > 0;
  if (isBusy) toast('当前项目还有生成任务运行中，完成后再切换', true);
  else if (!isSaved) toast(refusal, true);
  return isSaved && !isBusy;
}

/** Saves until nothing is unsaved, waiting also for the pictures that are on their way onto the canvas. */
export async function saveOpenProject(): Promise<boolean> {
  if (canvasPhase().is === 'closed') return true;
  do {
    if (!(await saveBeforeExit())) return false;
  } while (unsavedProjects().length > 0);
  return true;
}

/** Takes a project off the canvas that is still being read: what is to follow need not wait for a slow disk. */
export function stopLoading(): void {
  if (canvasPhase().is === 'loading' && !isCanvasDirty() && busyJobs() === 0) closeCanvas();
}
