import { html, nothing } from 'lit-html';
import { nodes } from '../../../canvas/stage/node-list';
import { projectScope } from '../../../canvas/stage/project-scope';
import { failureText } from '../../../contract/plain';
import { GUIDE_PROJECT } from '../../../contract/projects';
import { request } from '../../../desktop/seam';
import { logBoot } from '../../../shell/boot-log';
import { icon } from '../../../shell/icons';
import { account } from '../../../shell/session';
import { toast } from '../../../shell/toast';
import { userAction } from '../../../shell/user-action';
import { forgetProjectState } from '../../canvas/project-cache';
import { openProject } from '../open-project';
import { tabList } from '../tab-list';

let buildContent: (() => Promise<boolean>) | null = null;

/** `build` puts the guide's content on the open, empty canvas and answers whether that worked. Without it there is no guide. */
export function registerGuideBuilder(build: () => Promise<boolean>): void {
  buildContent = build;
}

/** A guide that was left before it was written, or could not be, is written when it is seen again. */
export function followGuide(): void {
  addEventListener('project-ready', ({ detail: { id } }) => {
    if (hasGuide() && id === GUIDE_PROJECT && nodes.length === 0) void openGuideProject();
  });
}

export function hasGuide(): boolean {
  return buildContent !== null;
}

export function guideButton() {
  if (!hasGuide()) return nothing;
  return html`
    <button id="btn-guide-foot" class="icon-button" type="button" title="新手使用说明书" aria-label="打开新手使用说明书" @click=${openGuideProject}>
      ${icon('book', 18)}
    </button>
  `;
}

/** Opens the built-in guide, which is written when it is opened for the first time. */
export const openGuideProject = userAction(async () => {
  const isOpen = tabList().currentProject?.id === GUIDE_PROJECT;
  const answer = await request('project:guide', { accountId: account()?.id ?? '', isOpen });
  if (!answer.ok) {
    toast(answer.msg || '说明书项目创建失败', true);
    return;
  }
  if (answer.earlier) {
    // Its tab may still be there from before.
    forgetProjectState(answer.project);
    toast(`说明书已更新，你在旧版里的内容保存在项目「${answer.earlier}」里`);
  }
  // Another project that had to stay must not get the guide's content.
  if (!(await openProject(answer.project))) return;
  // An empty one is of no use: it was left before it was written, or its user wants a new one.
  if (answer.exists && nodes.length > 0) return;
  const scope = projectScope();
  let trouble = '，请重启应用重试';
  const isBuilt = await buildContent?.().catch((failure) => {
    // On a full disk, a new start would change nothing.
    trouble = `：${failureText(failure)}`;
    logBoot(`ERROR: ${failureText(failure)}`);
  });
  // Who has gone elsewhere meanwhile finds it written when they come back.
  if (!isBuilt && scope?.isOpen()) toast(`说明书内容构建失败${trouble}`, true);
});
