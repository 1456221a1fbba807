import './tab-strip.css';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { guarded } from '../../shell/guarded';
import { icon } from '../../shell/icons';
import { walkWithArrows } from '../../shell/keys/walk-with-arrows';
import { part } from '../../shell/page-elements';
import { repeat } from '../../shell/repeat';
import { closeProjectTab } from './closing';
import { activateProjectTab } from './open-project';
import { openRenameProject } from './renaming';
import { persistProjectTabs } from './stored-tabs';
import { followTabs, moveTab, type ProjectTab, tabList } from './tab-list';

let projectTabDragId: string | null = null;
/** The tab whose place the dragged one would take. */
let dropId: string | null = null;
/** The tab that was last scrolled into view. */
let seenId: string | undefined;

/** Shows the open projects in the top bar. */
export function startTabStrip(): void {
  const strip = part('project-tabs', HTMLElement);
  strip.addEventListener('wheel', scrollSideways, { passive: false });
  walkWithArrows(strip, '[role=tab]');
  addEventListener('resize', showActiveTab);
  new ResizeObserver(markOverflow).observe(strip);
  followTabs(renderProjectTabs);
  renderProjectTabs();
}

function renderProjectTabs(): void {
  const strip = part('project-tabs', HTMLElement);
  const { projectTabs, currentProject } = tabList();
  const dragged = projectTabs.findIndex(({ id }) => id === projectTabDragId);
  render(
    repeat(
      projectTabs,
      ({ id }) => id,
      (tab, place) => tabElement(tab, dragged < place ? 'lands-after' : 'lands-before'),
    ),
    strip,
  );
  if (seenId === currentProject?.id) return;
  seenId = currentProject?.id;
  requestAnimationFrame(showActiveTab);
}

function showActiveTab(): void {
  document.querySelector('.project-tab.active')?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
}

/** Once everything fits again, the strip's scroll position goes on fading the first tab out unless it is taken off. */
function markOverflow(): void {
  const strip = part('project-tabs', HTMLElement);
  strip.classList.toggle('overflows', strip.scrollWidth > strip.clientWidth);
}

function tabElement({ id, name, dirty }: ProjectTab, landing: string): TemplateResult {
  const { currentProject, switchingProjectTabId } = tabList();
  const active = id === currentProject?.id;
  const loading = id === switchingProjectTabId;
  const classes = { active, loading, dirty, dragged: id === projectTabDragId, [landing]: id === dropId };
  return html`
    <div
      class="project-tab ${classMap(classes)}"
      role="tab"
      tabindex=${active ? 0 : -1}
      draggable="true"
      aria-selected=${active}
      aria-busy=${loading}
      title="${name} · 双击重命名"
      @click=${(event: MouseEvent) => click(event, id)}
      @dblclick=${() => openRenameProject(id)}
      @keydown=${(event: KeyboardEvent) => pressKey(event, id)}
      @dragstart=${(event: DragEvent) => startDrag(event, id)}
      @dragover=${(event: DragEvent) => dragOver(event, id)}
      @drop=${drop}
      @dragend=${() => showDrag(null)}
    >
      <span class="name">${name}</span>
      ${dirty ? html`<span class="dot" role="img" aria-label="有未保存更改"></span>` : nothing}
      <button type="button" tabindex="-1" title="关闭项目标签" aria-label="关闭 ${name}" @click=${(event: MouseEvent) => close(event, id)} @dblclick=${(event: MouseEvent) => event.stopPropagation()}>
        ${icon('close', 12)}
      </button>
    </div>
  `;
}

function click({ currentTarget }: MouseEvent, projectId: string): void {
  // The tab would keep the focus unseen, and Space would press it instead of panning the canvas.
  if (currentTarget instanceof HTMLElement) currentTarget.blur();
  void guarded(() => activateProjectTab(projectId));
}

function close(event: MouseEvent, projectId: string): void {
  event.stopPropagation();
  void guarded(() => closeProjectTab(projectId));
}

function pressKey(event: KeyboardEvent, projectId: string): void {
  if (event.key === 'F2') openRenameProject(projectId);
  else if (event.key === 'Enter' || event.key === ' ') void guarded(() => activateProjectTab(projectId));
  else return;
  // The same keys mean something else to the window and to the canvas.
  event.preventDefault();
  event.stopPropagation();
}

function startDrag({ dataTransfer }: DragEvent, projectId: string): void {
  if (dataTransfer) {
    dataTransfer.effectAllowed = 'move';
    dataTransfer.setData('text/plain', projectId);
  }
  // The picture that follows the pointer is taken of the tab as it is now.
  setTimeout(showDrag, 0, projectId);
}

function dragOver(event: DragEvent, projectId: string): void {
  if (!projectTabDragId) return;
  if (projectId !== projectTabDragId) event.preventDefault();
  if (dropId !== projectId) showDrag(projectTabDragId, projectId);
}

function drop(event: DragEvent): void {
  event.preventDefault();
  if (!projectTabDragId || !dropId) return;
  moveTab(projectTabDragId, dropId);
  persistProjectTabs();
}

function showDrag(dragged: string | null, over: string | null = null): void {
  projectTabDragId = dragged;
  dropId = over === dragged ? null : over;
  renderProjectTabs();
}

/** The strip has only one direction, and most wheels have only the other. */
function scrollSideways(event: WheelEvent): void {
  if (!(event.currentTarget instanceof HTMLElement) || Math.abs(event.deltaY) <= Math.abs(event.deltaX)) return;
  event.preventDefault();
  event.currentTarget.scrollLeft += event.deltaY;
}
