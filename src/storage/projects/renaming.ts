/*
 * Shows a dialog with a project's name and sends a changed one to the main process. `content`
 * draws the dialog anew for each state: idle, busy or with an error. `rename` turns every outcome
 * into a text, and only an empty one closes the dialog.
 */
import './renaming.css';
import { html, type TemplateResult } from 'lit-html';
import { failureText } from '../../contract/plain';
import { request } from '../../desktop/seam';
import { openDialog } from '../../shell/dialogs';
import { account } from '../../shell/session';
import { toast } from '../../shell/toast';
import { announce } from '../canvas/project-events';
import { persistProjectTabs } from './stored-tabs';
import { changeTab, type ProjectTab, projectTab, tabList } from './tab-list';

const MAX_LENGTH = 80;

/** Asks for another name of a project, the open one unless told otherwise. */
export function openRenameProject(projectId = tabList().currentProject?.id): void {
  const tab = projectTab(projectId);
  if (!tab) {
    toast('请先新建或打开项目', true);
    return;
  }
  const oldName = tab.name;

  const content = (error = '', isBusy = false): TemplateResult => html`
    <h2>重命名项目</h2>
    <p>只修改项目显示名称，不移动项目文件夹和已有资产。</p>
    <form id="rename-project" class="form-row" @submit=${saveProjectRename}>
      <label for="rename-name">项目名称</label>
      <input id="rename-name" class="field" value=${oldName} maxlength=${MAX_LENGTH} autocomplete="off" aria-describedby="rename-error" />
      <p id="rename-error" class="error-line" role="alert">${error}</p>
    </form>
    <footer>
      <button class="button" type="button" @click=${close}>取消</button>
      <button class="button primary" form="rename-project" ?disabled=${isBusy}>${isBusy ? '保存中…' : '保存'}</button>
    </footer>
  `;
  // `dialog` and `field` are assigned further down; these handlers run only after that.
  const close = () => dialog.close();
  const saveProjectRename = async (event: SubmitEvent) => {
    event.preventDefault();
    const name = field?.value.trim() ?? '';
    // An unchanged name closes the dialog without a request.
    if (name !== oldName) {
      // The disabled button keeps a second submit from starting meanwhile. `oldName` stays the
      // same, so lit-html leaves the field and what is typed in it alone.
      dialog.update(content('', true));
      const error = name ? await rename(tab, name) : '项目名称不能为空';
      dialog.update(content(error));
      if (error) {
        field?.focus();
        return;
      }
    }
    close();
  };

  const dialog = openDialog({ width: 420, onBackdrop: close, onEscape: close, content: content() });
  const field = dialog.element.querySelector('input');
  field?.select();
}

/** Answers why it did not work; empty when it did. */
async function rename({ id: projectId, path: projectPath }: ProjectTab, wanted: string): Promise<string> {
  try {
    const accountId = account()?.id ?? '';
    const answer = await request('project:rename', { accountId, projectId, projectPath, name: wanted });
    if (!answer.ok) return answer.msg || '重命名失败';
    // The name in the answer counts, which may differ from the wanted one.
    const { name } = answer.project;
    // The tab changes first, because storing the tabs and announcing the name both read it from
    // the list.
    changeTab(projectId, { name });
    persistProjectTabs();
    const { currentProject } = tabList();
    if (currentProject?.id === projectId) announce('project-renamed', currentProject);
    toast(`项目已重命名为“${name}”`);
    return '';
  } catch (failure) {
    return `重命名失败：${failureText(failure)}`;
  }
}
