/*
 * Tells the user what to do next when the canvas has no project, no nodes or a failed load, and
 * writes the number of nodes into the page. `startCanvasHints` builds what stays the same once;
 * after that, phase changes and list mutations lead to `updateStatus`, which derives everything
 * afresh from `canvasPhase()` and `nodes`. Each hint belongs to a different phase, so at most one
 * is visible.
 */
import './canvas-hints.css';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { importFromDialog } from '../../canvas/kinds/image/import/import';
import { followMutations } from '../../canvas/stage/after-mutation';
import { nodes } from '../../canvas/stage/node-list';
import { wrap } from '../../canvas/stage/stage';
import { $, part } from '../../shell/page-elements';
import { type CanvasPhase, canvasPhase, followPhase } from '../canvas/canvas-phase';
import { openOnCanvas } from '../canvas/loading';
import { hasGuide, newProjectForm, openGuideProject, openProjectFiles, openWelcome } from '../projects';
import { openVersionHistory } from '../versions/version-history';

let failedHint: HTMLElement;

/** Keeps the number of objects and the hint in the middle of the canvas true. */
export function startCanvasHints(): void {
  // Has to exist before the first `updateStatus`, which fills and toggles it without a check.
  failedHint = document.createElement('div');
  failedHint.id = 'canvas-failed';
  failedHint.className = 'canvas-hint hidden';
  failedHint.role = 'alert';
  wrap().append(failedHint);
  render(noProjectActions(), part('canvas-noproject', HTMLElement));
  followPhase(updateStatus);
  followMutations('list', updateStatus);
  // Draws the present state, without waiting for a first change.
  updateStatus();
}

/** Without a project, on an empty canvas and after a failed load, the canvas says what to do next. */
function updateStatus(): void {
  const phase = canvasPhase();
  part('st-count', HTMLElement).textContent = String(nodes.length);
  // Rendered each time, because `hasGuide()` is asked while the template is built.
  render(emptyActions(), part('canvas-empty', HTMLElement));
  $('canvas-noproject')?.classList.toggle('hidden', phase.is !== 'closed');
  // An open project with nodes matches none of the conditions, so the canvas is left free.
  $('canvas-empty')?.classList.toggle('hidden', phase.is !== 'open' || nodes.length > 0);
  failedHint.classList.toggle('hidden', phase.is !== 'failed');
  // Outside the failed phase `nothing` empties the element, so no old message stays behind in the
  // hidden hint.
  render(phase.is === 'failed' ? failed(phase) : nothing, failedHint);
}

function emptyActions(): TemplateResult {
  const guide = html`
    <button id="btn-empty-template" class="button" type="button" @click=${openGuideProject}>打开新手使用说明书</button>
  `;
  return html`
    <p>右键唤快捷菜单 · 按 <kbd>?</kbd> 查看全部快捷键</p>
    <div class="hint-actions">
      <button id="btn-empty-import" class="button primary" type="button" @click=${importFromDialog}>＋ 导入图片…</button>
      ${hasGuide() ? guide : nothing}
    </div>
  `;
}

function noProjectActions(): TemplateResult {
  return html`
    <div class="hint-actions">
      ${newProjectForm('样板间-三居室140㎡')}
      <button class="button" type="button" @click=${openWelcome}>打开项目</button>
    </div>
  `;
}

/**
 * The retry button holds on to the project of this very failure and loads that one again.
 */
function failed({ project, message }: Extract<CanvasPhase, { is: 'failed' }>): TemplateResult {
  return html`
    <h2>「${project.name}」没有载入</h2>
    <p>${message}</p>
    <p class="note">载入成功之前，不会保存任何内容</p>
    <div class="hint-actions">
      <button class="button primary" type="button" @click=${() => openOnCanvas(project)}>重新载入</button>
      <button class="button" type="button" @click=${openVersionHistory}>版本历史…</button>
      <button class="button" type="button" title="项目文件夹移动过？选择它现在的工程文件" @click=${openProjectFiles}>
        打开本地工程…
      </button>
    </div>
  `;
}
