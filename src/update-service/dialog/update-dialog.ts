import './update-dialog.css';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { failureText } from '../../contract/plain';
import {
  RELEASE_PICTURES,
  type UpdateHighlight,
  type UpdateManifest,
  type UpdateSnapshot,
} from '../../contract/updates';
import { listen, request } from '../../desktop/seam';
import { askToLeave } from '../../shell/exit-question';
import { icon } from '../../shell/icons';
import { isEditableActiveElement } from '../../shell/keys/focus';
import { openLayer, openLayers } from '../../shell/keys/layers';
import { isShown } from '../../shell/page-elements';
import { toast } from '../../shell/toast';
import { dialogWords } from './dialog-words';

/** What the dialog shows, or showed last. */
let updateDialogState: UpdateSnapshot | null = null;
/** Tells the latest news once the user is free. */
let waiting: ReturnType<typeof setTimeout> | undefined;
/** How many milliseconds lie between two looks at whether the user is free. */
const FREE_PAUSE = 1000;
/** The user has closed the dialog for this version, and sees it again when asking for it. */
let updateDismissedVersion = '';
/** It was closed over a download, whose end is told all the same. */
let isEndAwaited = false;
/** What the main button has begun, until the main process says more. */
let beginning = '';
/** Said while the user is asked and the installer starts. Nothing else can be done then. */
const INSTALLING = '正在安装…';
/** How many milliseconds a failed installation is told of, before anybody knows whether there is another way. */
const FAILURE_LIFE = 10_000;
/** Pictures that could not be had. */
const missing = new Set<string>();

let mask: HTMLElement | undefined;
/** Takes the keys from the dialog again; undefined while it is closed. */
let letGo: (() => void) | undefined;

/** Follows what the main process finds, and shows it. */
export function initUpdateUi(): void {
  listen('update:changed', followUpdate);
  // Something can have been found before the page was there.
  request('update:state').then(
    ({ state }) => offerUpdate(state),
    () => {},
  );
}

/** Tells what nobody has asked for. Of several things that wait, only the latest is told. */
function whenFree(tell: () => void): void {
  clearTimeout(waiting);
  if (isFree()) tell();
  else waiting = setTimeout(whenFree, FREE_PAUSE, tell);
}

/** Whether the user is in the application, and neither writes, nor drags, nor is busy with anything that has opened. */
function isFree(): boolean {
  if (!isShown('screen-app') || isEditableActiveElement() || document.querySelector(':active')) return false;
  // While projects are offered, no work has begun.
  return openLayers().every(({ kind, element }) => kind === 'panel' || element.id === 'welcome-mask');
}

/** Shows a version that the user has asked for, also one for which the dialog was closed before. */
export function showAskedFor(state: UpdateSnapshot): void {
  if (state.release) openUpdateDialog(state);
}

function followUpdate(state: UpdateSnapshot): void {
  beginning = '';
  if (!letGo) offerUpdate(state);
  else if (!['idle', 'checking'].includes(state.phase)) renderUpdateDialog(state);
}

function offerUpdate(state: UpdateSnapshot): void {
  const { phase, release } = state;
  const isNew = ['available', 'ready'].includes(phase) && release?.version !== updateDismissedVersion;
  const isEnd = isEndAwaited && ['ready', 'error'].includes(phase);
  if (release && (isNew || isEnd)) whenFree(() => openUpdateDialog(state));
  // The last installation has changed nothing. The dialog says so, too, once the version has been found again.
  if (phase === 'error' && !release) whenFree(() => toast(state.error, true, FAILURE_LIFE));
}

function openUpdateDialog(state: UpdateSnapshot): void {
  clearTimeout(waiting);
  isEndAwaited = false;
  mask ??= makeMask();
  renderUpdateDialog(state);
  if (letGo) return;
  // Whatever else is open stays below. Questions that come later lie above.
  document.body.append(mask);
  mask.classList.remove('hidden');
  letGo = openLayer({ element: mask, kind: 'screen', isTop: true, close });
}

/** It stays in the page, and its pictures with it. */
function makeMask(): HTMLElement {
  const made = document.createElement('div');
  made.id = 'update-mask';
  made.className = 'modal-mask top hidden';
  const card = document.createElement('div');
  card.className = 'dialog-card';
  card.role = 'dialog';
  card.ariaModal = 'true';
  made.append(card);
  return made;
}

function close(): void {
  if (updateDialogState?.phase === 'installing' || beginning === INSTALLING) return;
  updateDismissedVersion = updateDialogState?.release?.version ?? '';
  isEndAwaited = updateDialogState?.phase === 'downloading' || beginning !== '';
  mask?.classList.add('hidden');
  letGo?.();
  letGo = undefined;
}

function renderUpdateDialog(state: UpdateSnapshot): void {
  updateDialogState = state;
  const card = mask?.querySelector<HTMLElement>('.dialog-card');
  if (!card || !state.release) return;
  render(content(state, state.release), card);
  card.ariaLabel = card.querySelector('h2')?.textContent ?? null;
}

function content(state: UpdateSnapshot, release: UpdateManifest): TemplateResult {
  const { title, about, problem, hint, action, byHand } = dialogWords(state);
  const { phase, progress } = state;
  const percent = Math.round(Math.min(100, Math.max(0, progress.percent)));
  const mayClose = phase !== 'installing' && beginning !== INSTALLING;
  return html`
    ${
      mayClose
        ? html`<button class="icon-button dialog-close" type="button" title="关闭" aria-label="关闭更新提示" @click=${close}>
            ${icon('close', 16)}
          </button>`
        : nothing
    }
    <h2>${title}</h2>
    <p class="about">${about}</p>
    <div class="news">
      ${picture(release.banner, 'update-banner')}
      ${release.highlights.length > 0 ? highlightList(release.highlights) : noteList(release.notes)}
    </div>
    ${
      phase === 'downloading'
        ? html`<div id="update-progress">
            <div id="update-bar" role="progressbar" aria-label="下载进度" aria-valuenow=${percent}><div .style=${`width: ${percent}%`}></div></div>
            <span id="update-percent">${percent}%</span>
          </div>`
        : nothing
    }
    ${problem ? html`<p id="update-error" role="alert">${problem}</p>` : nothing}
    ${hint ? html`<p id="update-hint">${hint}</p>` : nothing}
    <footer>
      ${byHand ? html`<button id="update-mirror" class="button quiet" type="button" @click=${openPage}>${byHand}</button>` : nothing}
      ${mayClose ? html`<button class="button quiet" type="button" @click=${close}>稍后</button>` : nothing}
      <button
        class=${`button ${phase === 'downloading' ? '' : 'primary'}`}
        type="button"
        ?disabled=${phase === 'installing' || beginning !== ''}
        @click=${act}
      >
        ${beginning || action}
      </button>
    </footer>
  `;
}

function picture(address: string, id: string | typeof nothing = nothing): TemplateResult | typeof nothing {
  if (!address || missing.has(address)) return nothing;
  const leaveOut = () => {
    missing.add(address);
    if (updateDialogState) renderUpdateDialog(updateDialogState);
  };
  const source = `/${RELEASE_PICTURES}/${encodeURIComponent(address)}`;
  return html`<img id=${id} src=${source} alt="" @error=${leaveOut} />`;
}

function highlightList(highlights: UpdateHighlight[]): TemplateResult {
  return html`<div id="update-highlights">${highlights.map(highlightRow)}</div>`;
}

function highlightRow({ title, text, image }: UpdateHighlight): TemplateResult {
  return html`
    <div class="highlight">
      ${picture(image)}
      <div>
        <h3>${title}</h3>
        ${text ? html`<p>${text}</p>` : nothing}
      </div>
    </div>
  `;
}

function noteList(notes: string[]): TemplateResult {
  const shown = notes.length > 0 ? notes : ['细节改进与问题修复'];
  return html`<ul id="update-notes">${shown.map((note) => html`<li>${note}</li>`)}</ul>`;
}

/** Goes one step further from where the version is. */
async function act({ detail }: MouseEvent): Promise<void> {
  // The second half of a double click would cancel what the first has begun.
  if (detail > 1) return;
  const { phase } = updateDialogState ?? {};
  if (phase === 'error') return openPage();
  if (phase === 'ready') return install();
  if (phase === 'downloading') {
    await request('update:cancel');
    return;
  }
  showBeginning('准备下载…');
  await request('update:download').then((answer) => {
    if (!answer.ok) fail(answer.error);
  }, fail);
}

/** The application ends with it: the user is asked as for any other end. */
async function install(): Promise<void> {
  showBeginning(INSTALLING);
  try {
    const leaves = await askToLeave(async () => {
      const answer = await request('update:install');
      if (!answer.ok) throw new Error(answer.error);
      return answer.state.phase === 'installing';
    });
    if (!leaves) showBeginning('');
  } catch (failure) {
    fail(failure);
  }
}

/** Says on the main button what has begun; nothing for the usual words. */
function showBeginning(words: string): void {
  beginning = words;
  if (updateDialogState) renderUpdateDialog(updateDialogState);
}

function fail(failure: unknown): void {
  beginning = '';
  if (updateDialogState)
    renderUpdateDialog({ ...updateDialogState, phase: 'error', error: failureText(failure, '安装未能启动') });
}

function openPage(): void {
  request('update:openPage', { manual: true }).catch(() => {});
}
