import './welcome.css';
import { html } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { failureText } from '../../../contract/plain';
import { request } from '../../../desktop/seam';
import { closeButton } from '../../../shell/dialogs';
import { $ } from '../../../shell/page-elements';
import { account } from '../../../shell/session';
import { switchAccount } from '../../../shell/start-screens/sign-in';
import { toast } from '../../../shell/toast';
import { userAction } from '../../../shell/user-action';
import { newProjectForm } from '../new-project-form';
import { openProjectFiles } from '../project-actions';
import { backupButtons } from './backups';
import { ensureWelcomeQuote, welcomeQuote } from './daily-quote';
import { followGuide, guideButton } from './guide';
import { recentProjects, showCovers } from './recent-projects';
import { closeWelcome, showWelcome, updateWelcome } from './welcome-dialog';

/** Makes the top bar's project buttons open the dialog, and keeps the guide whole. */
export function startWelcome(): void {
  for (const id of ['btn-welcome', 'btn-project-add']) $(id)?.addEventListener('click', openWelcome);
  followGuide();
}

/** Shows the home screen with every way into a project, or says why it cannot. */
export async function openWelcome(): Promise<void> {
  try {
    const projects = await request('project:list', account()?.id ?? '');
    const firstQuote = welcomeQuote();
    const mask = showWelcome(() => {
      const quote = welcomeQuote();
      return html`
        ${closeButton(closeWelcome)}
        <h2>今天要做点什么？</h2>
        ${keyed(quote, html`<p id="welcome-quote" class=${quote === firstQuote ? '' : 'new'}>${quote}</p>`)}
        <p class="note">继续最近的项目，或开始一份新的设计。切换项目时会自动保存当前进度。</p>
        ${recentProjects(projects)}
        ${newProjectForm('新建项目，如：样板间-三居室140㎡', { field: 'new-proj-name', button: 'btn-new-proj' })}
        <footer>
          <button id="btn-open-proj" class="button quiet" type="button" title="打开本地工程文件" @click=${openFiles}>
            打开本地工程
          </button>
          ${backupButtons()}
          ${guideButton()}
          <button id="btn-logout" class="button quiet" type="button" @click=${leave}>切换账号</button>
        </footer>
      `;
    });
    showCovers(mask, projects);
    // A name can be typed at once. On a card, its letters would be lost, and Enter would open another client's project.
    mask.querySelector('input')?.focus();
    void ensureWelcomeQuote().then(updateWelcome);
  } catch (failure) {
    toast(`项目列表加载失败：${failureText(failure)}`, true);
  }
}

const openFiles = userAction(openProjectFiles);
const leave = userAction(switchAccount);
