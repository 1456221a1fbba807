import './panel.css';
import { html, render, type TemplateResult } from 'lit-html';
import { followMutations } from '../../canvas/stage/after-mutation';
import { projectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { followSelection, selection } from '../../canvas/stage/selection';
import { wrap } from '../../canvas/stage/stage';
import { bringBesidePanel } from '../../canvas/stage/view/fitting';
import { scheduleViewportSettle } from '../../canvas/stage/view/view';
import { clamp } from '../../contract/numbers';
import { graphParamsDefaults } from '../../generation/recipes/defaults';
import { followNewKeys } from '../../providers/engine-configs';
import { scheduleCanvasAvatarPosition } from '../../shell/chrome/canvas-avatar';
import { closeCanvasDrawers } from '../../shell/chrome/drawers';
import { icon } from '../../shell/icons';
import { letGoAfterMouse } from '../../shell/keys/after-mouse';
import { registerCommand } from '../../shell/keys/commands';
import { openLayer } from '../../shell/keys/layers';
import { remember } from '../../shell/remember';
import { registerShortcut } from '../../shell/settings/shortcuts';
import { contextPictures, followContext, followSelected, isContextLocked, lockContext } from '../context/image-context';
import { currentSession, followSessions } from '../conversation/sessions';
import { bringConversationsAlong } from '../conversation/stored-conversations';
import type { Launcher } from '../launcher/launcher';
import { composer, input, suggestRequest } from './composer';
import { beginAnew, toggleHistory } from './history';
import { closePopup, openByArrow } from './popup';
import { plansOf } from './set-off';
import { thread } from './thread';

const WIDTH = 'vd_copilot_panel_width';
const [NARROWEST, WIDEST] = [340, 520];
/** How long the panel takes to come or go, in milliseconds. */
const SLIDE = 260;

let launcher: Launcher | undefined;
let panel: HTMLElement;
/** Takes the keys from the open panel again; null while it is closed. */
let letGo: (() => void) | null = null;

/** Puts the panel beside the canvas, closed, with a button that opens it. */
export function startPanel(putLauncher: (toggle: () => void) => Launcher): void {
  panel = document.createElement('aside');
  panel.id = 'copilot-panel';
  panel.ariaLabel = 'vizu';
  panel.inert = true;
  wrap().append(panel);
  launcher = putLauncher(togglePanel);
  letGoAfterMouse(panel);
  panel.addEventListener('keydown', openByArrow);
  restoreWidth();
  registerCommand({
    id: 'copilot',
    label: 'vizu 助手',
    icon: 'chat',
    keys: ['Ctrl+J'],
    once: true,
    reach: 'fields',
    run: togglePanel,
  });
  registerShortcut({ command: 'copilot', section: 'drawers', after: 'drawer-left', action: 'vizu' });
  // While the computer is busy, it begins to slide late.
  panel.addEventListener('transitionend', ({ target }) => {
    if (target === panel) scheduleViewportSettle(0);
  });
  followSessions(draw);
  followContext(draw);
  followNewKeys(draw);
  followSelection(follow);
  // Pictures can have been deleted, and the settings of a generator changed, by which a button counts what it buys.
  followMutations('overlays', follow);
  addEventListener('project-opened', () => {
    const scope = projectScope();
    if (scope) void bringConversationsAlong(scope);
    // The recipe begins anew with each project: nobody has changed it.
    const session = currentSession();
    for (const { plan } of session ? plansOf(session) : []) plan.drawer = graphParamsDefaults();
    closePopup();
    draw();
  });
  addEventListener('project-ready', draw);
  addEventListener('project-closed', closePanel);
  addEventListener('project-renamed', draw);
  draw();
}

/** While pictures are made, they are selected by themselves. */
function follow(): void {
  if (letGo && !currentSession()?.isBusy) followSelected();
}

function togglePanel(): void {
  if (letGo) closePanel();
  else openPanel();
}

function openPanel(): void {
  if (letGo) return;
  if (!projectScope()) {
    say('请先新建或打开项目', true);
    return;
  }
  // With both beside it, there would be next to nothing of the canvas.
  closeCanvasDrawers();
  const isWithin = () => panel.contains(document.activeElement);
  letGo = openLayer({
    element: panel,
    kind: 'panel',
    commands: [
      {
        id: 'close-copilot',
        label: '关闭',
        keys: ['Escape'],
        once: true,
        reach: 'fields',
        when: isWithin,
        run: closePanel,
      },
    ],
  });
  panel.inert = false;
  panel.classList.add('open');
  takeRoom();
  bringBesidePanel(selection());
  launcher?.setOpen(true);
  follow();
  draw();
  input()?.focus({ preventScroll: true });
}

/** What is said and under way goes on. */
function closePanel(): void {
  closePopup();
  panel.classList.remove('open');
  letGo?.();
  letGo = null;
  panel.inert = true;
  takeRoom();
  launcher?.setOpen(false);
}

/** What stands in the middle of the canvas is in the middle of what is left of it. */
function takeRoom(): void {
  panel.toggleAttribute('data-takes-room', !!letGo);
  const width = letGo ? wrap().clientWidth - panel.offsetLeft : 0;
  document.documentElement.style.setProperty('--side-panel', `${width}px`);
  scheduleCanvasAvatarPosition();
  // What floats beside nodes keeps clear of it, once it stands still.
  scheduleViewportSettle(SLIDE);
}

function draw(): void {
  const session = currentSession();
  launcher?.setBusy(session?.isBusy ?? false);
  const place = panel.querySelector('#copilot-thread');
  const isAtEnd = !place || place.scrollHeight - place.scrollTop - place.clientHeight < 40;
  const before = place?.childElementCount;
  render(content(), panel);
  const after = panel.querySelector('#copilot-thread');
  // Who reads what was said before is not taken away from it, unless there is something new.
  if (after && (isAtEnd || after.childElementCount !== before)) after.scrollTop = after.scrollHeight;
}

function content(): TemplateResult {
  const session = currentSession();
  return html`
    <div id="copilot-resize" title="拖动调整宽度" @pointerdown=${resize}></div>
    <header>
      <h2>vizu</h2>
      <span id="copilot-project-label">${session?.scope.project.name ?? '未打开项目'}</span>
      <button id="copilot-new" class="button quiet" type="button" @click=${beginAnew}>新对话</button>
      <button class="icon-button" type="button" title="关闭" aria-label="关闭" @click=${closePanel}>${icon('close', 16)}</button>
    </header>
    <nav>
      <button id="copilot-history" class="button quiet" type="button" aria-haspopup="menu" @click=${toggleHistory}>${icon('versions', 14)}历史对话</button>
      ${contextButton()}
    </nav>
    <div id="copilot-thread" role="log" tabindex="-1">${thread(session, suggestRequest)}</div>
    <footer>${composer(session, draw)}</footer>
  `;
}

function contextButton(): TemplateResult {
  const count = contextPictures().length;
  const locked = isContextLocked();
  const words = locked ? `已锁定 ${count} 张` : count ? `跟随选择 · ${count} 张` : '上下文未锁定';
  const tip = locked ? '当前图片和顺序已锁定 · 点击解除' : '打开面板时，画布选图会自动加入上下文';
  return html`<button
    id="copilot-context-state"
    class="button quiet"
    type="button"
    title=${tip}
    aria-pressed=${locked}
    @click=${() => lockContext(!locked)}
  >${icon(locked ? 'lock' : 'unlock', 14)}${words}</button>`;
}

function restoreWidth(): void {
  const stored = Number(localStorage.getItem(WIDTH));
  if (stored >= NARROWEST && stored <= WIDEST) panel.style.setProperty('--copilot-width', `${stored}px`);
}

/** The panel's edge follows the pointer until it is let go. */
function resize(event: PointerEvent): void {
  const handle = event.currentTarget;
  if (event.button !== 0 || !(handle instanceof HTMLElement)) return;
  handle.setPointerCapture(event.pointerId);
  panel.classList.add('resizing');
  let width = panel.offsetWidth;
  const { right } = panel.getBoundingClientRect();
  const move = ({ clientX }: PointerEvent) => {
    width = Math.round(clamp(right - clientX, NARROWEST, WIDEST));
    panel.style.setProperty('--copilot-width', `${width}px`);
  };
  const end = () => {
    panel.classList.remove('resizing');
    handle.removeEventListener('pointermove', move);
    remember(WIDTH, `${width}`);
    takeRoom();
  };
  handle.addEventListener('pointermove', move);
  handle.addEventListener('lostpointercapture', end, { once: true });
}
