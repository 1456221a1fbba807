import { projectScope } from '../../canvas/stage/project-scope';
import { askAppConfirm, askWhich } from '../../shell/dialogs';
import { DISK_PATIENCE, refusalFor, runningJobs, unsavedProjects } from '../../shell/lasting-work';
import { toast } from '../../shell/toast';
import { canvasPhase } from '../canvas/canvas-phase';
import { closeCanvas } from '../canvas/loading';
import { isCanvasDirty } from '../canvas/save-status';
import { saveEverything, saveOpenProject } from '../canvas/saving';

/**
 * Saves the open project for good. What cannot be saved goes only when the user says so. False when the project
 * has to stay, which the user is told: `refusal` after a failed save.
 */
export async function letGoOfProject(refusal: string): Promise<boolean> {
  if (!isWorkRunning()) {
    const outcome = await waitOrGiveUp(saveOpenProject());
    if (outcome === 'stay') return false;
    if (outcome === false && !(await mayLoseChanges())) {
      toast(refusal, true);
      return false;
    }
  }
  // A generation may also have begun meanwhile.
  if (!isWorkRunning()) return true;
  toast(refusalFor(projectScope(), '切换') ?? refusal, true);
  return false;
}

/** Saves the canvas until nothing on it is unsaved; false when that fails and the project must stay. */
export async function flushProjectStateForSwitch(): Promise<boolean> {
  const { is } = canvasPhase();
  // A project that did not load has nothing to lose, and one that loads for ever must let the user go.
  if (is === 'failed') return true;
  if (is === 'loading') return !isCanvasDirty();
  return saveEverything();
}

/** Takes a project off the canvas that is still being read: what is to follow need not wait for a slow disk. */
export function stopLoading(): void {
  if (canvasPhase().is === 'loading' && !isCanvasDirty() && !isWorkRunning()) closeCanvas();
}

/** Takes a project off the canvas that is still being read once it has had its time. The answer is for `clearTimeout`. */
export function stopSlowLoading(): ReturnType<typeof setTimeout> {
  const phase = canvasPhase();
  const since = phase.is === 'loading' ? phase.since : performance.now();
  return setTimeout(stopLoading, since + DISK_PATIENCE - performance.now());
}

function isWorkRunning(): boolean {
  return runningJobs(projectScope()) > 0;
}

/**
 * Waits for a save. When it takes long, as on a drive that does not answer, the user can leave without it or stay.
 */
async function waitOrGiveUp(saving: Promise<boolean>): Promise<boolean | 'leave' | 'stay'> {
  const late = new Promise<'late'>((answer) => setTimeout(answer, DISK_PATIENCE, 'late'));
  const outcome = await Promise.race([saving, late]);
  if (outcome !== 'late') return outcome;
  const [name] = unsavedProjects();
  // Nobody waits long for the view.
  if (!name) return 'leave';
  const ending = new AbortController();
  const end = () => ending.abort();
  saving.then(end, end);
  const answer = await askWhich({
    title: `「${name}」还在保存`,
    message: '保存完成后会自动继续。如果磁盘一直没有回应，也可以放弃最近的更改，放弃后无法找回。',
    answers: [
      { answer: 'stay', label: '留在当前项目' },
      { answer: 'leave', label: '放弃更改', isDanger: true },
    ],
    otherwise: 'stay',
    gone: ending.signal,
  });
  return answer ?? saving;
}

/** Without this question, a project whose folder has gone for good could never be left. */
async function mayLoseChanges(): Promise<boolean> {
  const [name] = unsavedProjects();
  // Only the view has changed; a project on a read-only disk can be looked at and left.
  if (!name) return true;
  return askAppConfirm({
    title: `「${name}」无法保存`,
    message:
      '最近的更改还没有写入磁盘，放弃后无法找回。如果项目文件夹只是移动了位置，请先取消，再用“打开本地工程”打开它，更改会保存到那里。',
    confirmLabel: '放弃更改',
  });
}
