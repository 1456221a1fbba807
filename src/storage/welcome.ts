/*
 * Shows the dialog from which a recent project is opened, a new one begun, a local file opened or
 * the account switched. openWelcome asks for the account's projects, closes a dialog that is still
 * open and draws a new one; the module keeps that one dialog in `dialog`. It closes by its button,
 * by Escape or whenever a project-opened event arrives, wherever the project was opened from.
 */
import './welcome.css';
import { html, type TemplateResult } from 'lit-html';
import { failureText } from '../contract/plain';
import type { ProjectRecord } from '../contract/projects';
import { request } from '../desktop/seam';
import { type Dialog, openDialog } from '../shell/dialogs';
import { icon } from '../shell/icons';
import { $, fmtDate } from '../shell/page-elements';
import { account } from '../shell/session';
import { switchAccount } from '../shell/sign-in';
import { toast } from '../shell/toast';
import { newProjectForm } from './new-project-form';
import { openProject, openProjectFile } from './projects';
import { userAction } from './user-action';

/** So many of the account's newest projects have a card. */
const SHOWN_PROJECTS = 5;

let dialog: Dialog | null = null;

/** Makes the top bar's project buttons open the dialog. */
export function startWelcome(): void {
  // A page without one of these buttons is passed over.
  for (const id of ['btn-welcome', 'btn-project-add']) $(id)?.addEventListener('click', openWelcome);
  addEventListener('project-opened', closeWelcome);
}

/** Shows the dialog with the account's newest projects, or says why it cannot. */
export async function openWelcome(): Promise<void> {
  try {
    // Asked before the old dialog is closed, so a failed request leaves that one standing.
    const projects = await request('project:list', account()?.id ?? '');
    closeWelcome();
    dialog = openDialog({ width: 600, onEscape: closeWelcome, content: welcome(projects.slice(0, SHOWN_PROJECTS)) });
    dialog.element.id = 'welcome-mask';
  } catch (failure) {
    toast(`项目列表加载失败：${failureText(failure)}`, true);
  }
}

function closeWelcome(): void {
  // Does nothing without a dialog, so a card's press and the project-opened event may both close
  // it.
  dialog?.close();
  dialog = null;
}

function welcome(projects: ProjectRecord[]): TemplateResult {
  return html`
    <button class="icon-button welcome-close" type="button" title="关闭" aria-label="关闭" @click=${closeWelcome}>
      ${icon('close', 16)}
    </button>
    <h2>今天要做点什么？</h2>
    <p>继续最近的项目，或开始一份新的设计。切换项目时会自动保存当前进度。</p>
    <div id="recent-grid">
      ${
        projects.length > 0
          ? projects.map(card)
          : html`<p>还没有项目。在下方输入客户项目名（如：样板间-三居室140㎡），开始第一单。</p>`
      }
    </div>
    ${newProjectForm('新建项目，如：样板间-三居室140㎡')}
    <footer>
      <button id="btn-open-proj" class="button quiet" type="button" title="打开本地工程文件" @click=${openFile}>
        打开本地工程
      </button>
      <button id="btn-logout" class="button quiet" type="button" @click=${leave}>切换账号</button>
    </footer>
  `;
}

/** The newest project comes first and takes the whole row. */
function card(project: ProjectRecord, place: number): TemplateResult {
  const date = fmtDate(project.lastOpened);
  // Each card has its own lock, so a second press on it is ignored while its project is still
  // opening.
  const open = userAction(async () => {
    // The dialog stays when the project was not opened, and another one can be chosen.
    if (await openProject(project)) closeWelcome();
  });
  return html`
    <button class="recent-card" type="button" title=${project.path} @click=${open}>
      ${
        place === 0
          ? html`<small>继续最近项目</small><b>${project.name}</b><small>${date}</small>${icon('refresh', 20)}`
          : html`<b>${project.name}</b><small>最近打开：${date}</small>`
      }
    </button>
  `;
}

const openFile = userAction(openProjectFile);

/**
 * The dialog goes before the account does, as its cards belong to the account that is being left.
 */
const leave = userAction(async () => {
  closeWelcome();
  await switchAccount();
});
