import './diagnostics.css';
import { html, render } from 'lit-html';
import { request } from '../../desktop/seam';
import { runtimeStats } from '../runtime-stats';
import { openSettings } from '../settings/pages';
import { performanceCards, WAITING_CARDS } from './performance-cards';
import { runtimeHud } from './runtime-hud';

/** Fills the settings page with the canvas's size, how it is drawn and what it keeps in memory. */
export function renderPerformancePage(body: HTMLElement): void {
  // An answer that comes after the user has moved on is drawn here too, where nobody sees it any more.
  const page = body.appendChild(document.createElement('div'));
  page.className = 'performance-page';
  let view = { cards: WAITING_CARDS, optimising: '已启用', state: '' };

  const draw = () => render(template(view, refresh, showHud), page);
  const refresh = async () => {
    view = { ...view, state: '正在刷新…' };
    draw();
    const report = await request('diagnostics:read').catch(() => null);
    const stats = runtimeStats();
    const optimising = stats?.culling?.enabled ? '视口裁剪运行中' : '自动优化已启用';
    view = {
      cards: performanceCards(stats, report),
      optimising: stats ? optimising : view.optimising,
      state: '状态已更新',
    };
    draw();
  };
  const showHud = (shown: boolean) => {
    if (shown) runtimeHud.show();
    else runtimeHud.hide();
    draw();
  };
  void refresh();
}

interface View {
  cards: typeof WAITING_CARDS;
  optimising: string;
  state: string;
}

function template({ cards, optimising, state }: View, refresh: () => void, showHud: (shown: boolean) => void) {
  const isShown = runtimeHud.isVisible();
  return html`
    <div class="figures">
      ${cards.map(
        ({ label, value, note }) =>
          html`<div><span>${label}</span><strong>${value}</strong><small>${note}</small></div>`,
      )}
    </div>
    <div class="setting-row">
      <div>
        <h3>实时性能面板</h3>
        <p>显示帧率、节点、缓存和视口裁剪状态；快捷键 Ctrl+Alt+Shift+D</p>
      </div>
      <div class="segments" role="group" aria-label="实时性能面板">
        <button type="button" class=${isShown ? 'on' : ''} aria-pressed=${isShown} @click=${() => showHud(true)}>开启</button>
        <button type="button" class=${isShown ? '' : 'on'} aria-pressed=${!isShown} @click=${() => showHud(false)}>关闭</button>
      </div>
    </div>
    <div class="setting-row">
      <div>
        <h3>自动性能优化</h3>
        <p>按项目和缩放自动启用视口裁剪、缩略图分级与阴影降级</p>
      </div>
      <span class="pill">${optimising}</span>
    </div>
    <footer>
      <span role="status">${state}</span>
      <button class="button" type="button" @click=${() => openSettings('log')}>查看日志</button>
      <button class="button primary" type="button" @click=${refresh}>刷新状态</button>
    </footer>
    <p class="note">
      岚筑会优先保证画布交互流畅。大项目中暂时隐藏的画布内容和普通阴影不会影响导出，导出时会自动恢复完整质量。
    </p>
  `;
}
