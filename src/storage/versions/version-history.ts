/*
 * Shows the version history of a project in a dialog, from which a version can be saved or
 * restored. Opening makes one History object, draws the dialog from it and then fills its list;
 * later changes are made on that same object and drawn again as a whole. Both actions run inside
 * whileHistoryBusy, which locks their buttons and turns a thrown failure into a toast. A project
 * that is loaded is saved before either request goes out, and `current` tells a restore whether
 * its dialog is still the open one.
 */
import './version-history.css';
import { html, type TemplateResult } from 'lit-html';
import { projectScope } from '../../canvas/stage/project-scope';
import { failureText } from '../../contract/plain';
import type { ProjectRecord } from '../../contract/projects';
import type { CanvasVersionMeta } from '../../contract/versions';
import { request } from '../../desktop/seam';
import { askAppConfirm, askAppText, closeButton, type Dialog, openDialog } from '../../shell/dialogs';
import { toast } from '../../shell/toast';
import { canvasPhase } from '../canvas/canvas-phase';
import { openOnCanvas } from '../canvas/loading';
import { saveOpenProject } from '../canvas/saving';
import { formatVersionBytes, formatVersionTime } from './format';
import { restoreRefusal, restoreVersion } from './restore-version';

/** The dialog as it is open now. */
interface History {
  project: ProjectRecord;
  dialog?: Dialog;
  versions: CanvasVersionMeta[];
  /** What stands in the place of an empty list. */
  hint: string;
  /** A version is being saved or restored. */
  isBusy: boolean;
}

const KINDS = { manual: '手动', restore: '恢复前备份', auto: '自动备份', replaced: '多处更改' };

let current: History | null = null;

/** Lists the versions of the open project, to save another one and to restore one. */
export async function openVersionHistory(): Promise<void> {
  // The open project comes first; only without one does a failed load supply the project.
  const project = projectScope()?.project ?? unloadedProject();
  if (!project) {
    toast('请先打开项目', true);
    return;
  }
  // A second opening replaces the dialog instead of stacking another on it. A restore that is
  // still saving for the old one then finds `current` changed and stops.
  close();
  const opened: History = { project, versions: [], hint: '读取中…', isBusy: false };
  opened.dialog = openDialog({ width: 560, onBackdrop: close, onEscape: close, content: content(opened) });
  current = opened;
  try {
    await refresh(opened);
  } catch (failure) {
    // A failed request leaves the list empty, so this hint is what the dialog shows in its place.
    opened.hint = `读取版本失败：${failureText(failure)}`;
    showHistory(opened);
    toast(opened.hint, true);
  }
}

/** The project whose canvas could not be loaded: a version may be all that is left of it. */
function unloadedProject(): ProjectRecord | null {
  const phase = canvasPhase();
  return phase.is === 'failed' ? phase.project : null;
}

function close(): void {
  current?.dialog?.close();
  current = null;
}

async function refresh(history: History): Promise<void> {
  history.versions = await request('version:list', history.project.path);
  history.hint = '还没有历史版本。点上方按钮保存当前版本。';
  showHistory(history);
}

function showHistory(history: History): void {
  history.dialog?.update(content(history));
}

function content(history: History): TemplateResult {
  const { versions, hint, isBusy } = history;
  return html`
    ${closeButton(close)}
    <h2>版本历史</h2>
    <p>自动安全备份最近 30 个，手动命名版本最近 100 个；恢复前会先备份当前画布</p>
    <div class="version-actions">
      <button
        class="button primary"
        type="button"
        ?disabled=${isBusy || unloadedProject() !== null}
        @click=${() => saveVersion(history)}
      >
        保存当前版本
      </button>
      <small>${usage(versions)}</small>
    </div>
    <div id="version-list">
      ${versions.length > 0 ? versions.map((version) => row(history, version)) : html`<p>${hint}</p>`}
    </div>
  `;
}

function usage(versions: CanvasVersionMeta[]): string {
  if (versions.length === 0) return '';
  const manual = versions.filter(({ kind }) => kind === 'manual').length;
  // Versions of the kind `replaced` are in neither count, but their bytes are in the sum. A manual
  // version of 1536 bytes and an automatic one of 512 give 1/30, 1/100 and 2.0 KB.
  const automatic = versions.filter(({ kind }) => kind === 'auto' || kind === 'restore').length;
  const bytes = versions.reduce((sum, version) => sum + version.bytes, 0);
  return `自动 ${automatic}/30 · 手动 ${manual}/100 · 占用 ${formatVersionBytes(bytes)}`;
}

function row(history: History, version: CanvasVersionMeta): TemplateResult {
  const { label, kind, createdAt, stats, bytes } = version;
  const size = `${stats.nodes} 节点 · ${stats.edges} 连线 · ${formatVersionBytes(bytes)}`;
  // lit-html binds the label as text, so tags in a name are shown and not rendered.
  return html`
    <div class="version">
      <b title=${label}>${label}</b>
      <small>${KINDS[kind]} · ${formatVersionTime(createdAt)} · ${size}</small>
      <button class="button" type="button" ?disabled=${history.isBusy} @click=${() => restore(history, version)}>恢复</button>
    </div>
  `;
}

async function saveVersion(history: History): Promise<void> {
  const name = await askAppText({
    title: '保存历史版本',
    help: '输入版本名称，可留空使用“手动版本”。',
    defaultValue: '手动版本',
    placeholder: '例如：客厅方案第二版',
  });
  // Null ends the action without a request, while an empty name goes on and gets the default label
  // below.
  if (name === null) return;
  await whileHistoryBusy(history, '保存版本失败', async () => {
    // Why that has failed is told by itself.
    if (!(await saveOpenProject())) return;
    const { id: projectId, path: projectPath } = history.project;
    const answer = await request('version:create', { projectPath, projectId, label: name || '手动版本' });
    if (!answer.ok) toast(answer.msg || '保存版本失败', true);
    else toast(answer.meta.unchanged ? '内容未变化，已沿用现有版本' : '已保存版本');
    await refresh(history);
  });
}

async function restore(history: History, { id }: CanvasVersionMeta): Promise<void> {
  // Asked before the question, so that nobody confirms in vain. restoreVersion asks again in the
  // project's turn, because work may begin while the question is open.
  const refusal = restoreRefusal();
  if (refusal) {
    toast(refusal, true);
    return;
  }
  const question = { title: '恢复历史版本', message: '恢复这个版本？当前画布会先自动备份。', confirmLabel: '恢复' };
  if (!(await askAppConfirm(question))) return;
  await whileHistoryBusy(history, '恢复失败', async () => {
    // Read before the restore because it decides two things: a project that did not load has no
    // canvas to save first, and it has to be opened afterwards, since only its files were
    // replaced.
    const unloaded = unloadedProject();
    if (!unloaded && !(await saveOpenProject())) return;
    // Whoever has closed the dialog meanwhile, before a disk that did not answer, goes on with the canvas as it is.
    if (current !== history) return;
    const answer = await restoreVersion(history.project, id);
    if (!answer.ok) {
      toast(answer.msg || '恢复失败', true);
      return;
    }
    history.dialog?.close();
    if (unloaded) void openOnCanvas(unloaded);
    toast(`已恢复版本：${answer.meta.label || '历史版本'}`);
  });
}

/**
 * Runs one action at a time with the buttons locked. They are unlocked however it ends, also after
 * an early return, so the dialog can be used again after a failed save.
 */
async function whileHistoryBusy(history: History, failed: string, run: () => Promise<void>): Promise<void> {
  history.isBusy = true;
  showHistory(history);
  try {
    await run();
  } catch (failure) {
    toast(`${failed}：${failureText(failure)}`, true);
  } finally {
    history.isBusy = false;
    showHistory(history);
  }
}
