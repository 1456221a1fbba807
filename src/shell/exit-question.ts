import { html, nothing, type TemplateResult } from 'lit-html';
import { failureText } from '../contract/plain';
import { listen, request, tell } from '../desktop/seam';
import { type Dialog, openDialog } from './dialogs';
import { openLayer } from './keys/layers';
import { DISK_PATIENCE, jobsInWords, lossesInWords, saveAllWork, unsavedProjects } from './lasting-work';
import { toast } from './toast';

const MOST_WAITED = 1500;

/** What the user would leave behind. */
interface Leaving {
  /** The projects with something unsaved. */
  dirtyNames: string[];
  jobs: string;
  losses: string[];
}

/** What is asked now. */
let exitConfirmMask: Dialog | null = null;
let exitConfirmBusy = false;
/** Nothing is left to be asked: the application is ending in another way than by its window. */
let isLeaving = false;

/** Answers every close of the window: at once when nothing would be lost, else after asking. */
export function startExitQuestion(): void {
  listen('window:close-request', () => {
    // The main process closes a window whose page does not take the request.
    tell('window:close-taken');
    handleWindowCloseRequest().catch((failure) => toast(`检查退出状态失败：${failureText(failure)}`, true));
  });
}

async function handleWindowCloseRequest(): Promise<void> {
  if (isLeaving) await keepTheRest();
  else if (!(await mayLeave())) return;
  await request('window:force-close');
}

/**
 * Leaves the application by `then` instead of closing the window: asks and saves as a close does, and runs it when nothing
 * holds the user back. It has the main process end the application, and answers whether that will happen. Until it
 * does, the page can only be looked at, so that nothing new is lost; the window can still be closed.
 *
 * Answers false, and leaves everything as it was, when the user stays or `then` answers so. What it throws is thrown.
 */
export async function askToLeave(then: () => Promise<boolean>): Promise<boolean> {
  const letGo = holdPage();
  let leaves = false;
  try {
    if (!(await mayLeave())) return false;
    isLeaving = true;
    leaves = await then();
    return leaves;
  } finally {
    if (!leaves) {
      isLeaving = false;
      letGo();
    }
  }
}

/** Keeps keys and pointer from all but the window's own buttons, without a change to what is seen. */
function holdPage(): () => void {
  const cover = document.createElement('div');
  cover.className = 'modal-mask top';
  cover.style.background = 'none';
  document.body.append(cover);
  const letGo = openLayer({ element: cover, kind: 'screen', isTop: true });
  return () => {
    cover.remove();
    letGo();
  };
}

/** Whether nothing is lost by an exit, or the user wants it all the same. What can be saved has been saved then. */
async function mayLeave(): Promise<boolean> {
  const leaving: Leaving = { dirtyNames: unsavedProjects(), jobs: jobsInWords(), losses: lossesInWords() };
  if (leaving.dirtyNames.length > 0 || leaving.jobs || leaving.losses.length > 0) return showExitConfirm(leaving);
  await keepTheRest();
  return true;
}

/** Nobody is asked about the view, or about what lies before what: it is saved, unless a slow disk holds up the exit. */
async function keepTheRest(): Promise<void> {
  const late = new Promise((resolve) => setTimeout(resolve, MOST_WAITED));
  const saved = saveAllWork().catch((failure) => console.warn('[exit] the view was not saved', failure));
  await Promise.race([saved, late]);
}

/** Asks whether to leave all the same. Who is being asked already stays. */
async function showExitConfirm(leaving: Leaving): Promise<boolean> {
  // A window can be closed from the taskbar while it lies there.
  tell('window:show');
  if (exitConfirmMask) {
    focusCancel();
    return false;
  }
  let settle = (_leaves: boolean) => {};
  const decision = new Promise<boolean>((resolve) => {
    settle = resolve;
  });
  const answer = (leaves: boolean) => {
    exitConfirmMask?.close();
    exitConfirmMask = null;
    exitConfirmBusy = false;
    settle(leaves);
  };
  const cancel = () => {
    if (!exitConfirmBusy) answer(false);
  };
  const draw = (status = '') => question(leaving, status, cancel, leave);

  const leave = async (save: boolean) => {
    if (exitConfirmBusy) return;
    const asked = exitConfirmMask;
    const say = (status: string, isBusy: boolean) => {
      if (asked !== exitConfirmMask) return;
      exitConfirmBusy = isBusy;
      asked?.update(draw(status));
    };
    say(save ? '正在保存…' : '', true);
    // A drive that does not answer must not lock the window.
    const late = setTimeout(say, DISK_PATIENCE, '保存还没有完成，完成后会自动退出。也可以取消，或不保存退出。', false);
    try {
      if (save && !(await saveAllWork())) throw new Error('项目保存失败');
      if (asked === exitConfirmMask) answer(true);
    } catch (failure) {
      say(`${failureText(failure, '项目保存失败')}，已取消退出。`, false);
      focusCancel();
    } finally {
      clearTimeout(late);
    }
  };

  exitConfirmMask = openDialog({ level: 'top', onBackdrop: cancel, onEscape: cancel, content: draw() });
  exitConfirmMask.element.id = 'exit-confirm-mask';
  requestAnimationFrame(focusCancel);
  return decision;
}

function focusCancel(): void {
  exitConfirmMask?.element.querySelector('button')?.focus();
}

function question(
  { dirtyNames, jobs, losses }: Leaving,
  status: string,
  cancel: () => void,
  leave: (save: boolean) => void,
): TemplateResult {
  const unsaved = dirtyNames.length > 0;
  const running = jobs !== '';
  return html`
    <h2>${running ? '还有任务正在运行' : '退出岚筑 VIRDA Studio？'}</h2>
    ${running ? html`<p>还有 ${jobs}正在运行。退出会中断任务，未完成结果可能丢失。</p>` : nothing}
    ${losses.map((loss) => html`<p>${loss}</p>`)}
    ${unsaved && !running ? html`<p>以下项目还有未保存的更改。</p>` : nothing}
    ${unsaved ? html`<p>${dirtyNames.map((name, i) => html`${i > 0 ? '、' : ''}<b>${name}</b>`)}</p>` : nothing}
    <p class="status-line" role="status">${status}</p>
    <footer>
      <button class="button" type="button" ?disabled=${exitConfirmBusy} @click=${cancel}>取消</button>
      <button class="button danger" type="button" ?disabled=${exitConfirmBusy} @click=${() => leave(false)}>
        ${unsaved ? '不保存退出' : '仍然退出'}
      </button>
      ${
        unsaved
          ? html`<button class="button primary" type="button" ?disabled=${exitConfirmBusy} @click=${() => leave(true)}>
              ${running ? '保存当前进度并退出' : '保存并退出'}
            </button>`
          : nothing
      }
    </footer>
  `;
}
