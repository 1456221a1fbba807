/*
 * Shows the performance cards, the switch for the live panel and the state of the automatic
 * optimisation. A refresh draws twice: at once with a progress text, then with cards made from the
 * report and the current statistics. The view object lives as long as the page, whereas the
 * panel's state is asked of runtimeHud at each drawing.
 */
import './diagnostics.css';
import { html, render } from 'lit-html';
import { request } from '../../desktop/seam';
import { runtimeStats } from '../runtime-stats';
import { openSettings } from '../settings/pages';
import { choiceOf, settingRow } from '../settings/setting-rows';
import { performanceCards, WAITING_CARDS } from './performance-cards';
import { runtimeHud } from './runtime-hud';

/** Fills the settings page with the canvas's size, how it is drawn and what it keeps in memory. */
export function renderPerformancePage(body: HTMLElement): void {
  body.classList.add('performance-page');
  let view = { cards: WAITING_CARDS, optimising: '已启用', state: '' };

  const draw = () => render(template(view, refresh, switchHud), body);
  const refresh = async () => {
    // The old cards stay visible while the request runs; only the status text changes.
    view = { ...view, state: '正在刷新…' };
    draw();
    // A failed read becomes null, so the figures of the canvas are still brought up to date.
    const report = await request('diagnostics:read').catch(() => null);
    // Read after the wait, so that the figures are those of the moment they are drawn.
    const stats = runtimeStats();
    const optimising = stats?.culling?.enabled ? '视口裁剪运行中' : '自动优化已启用';
    view = {
      cards: performanceCards(stats, report),
      optimising: stats ? optimising : view.optimising,
      state: '状态已更新',
    };
    draw();
  };
  // The drawing afterwards is what moves the marked choice, because the template reads the panel's
  // visibility anew.
  const switchHud = (to: 'on' | 'off') => {
    if (to === 'on') runtimeHud.show();
    else runtimeHud.hide();
    draw();
  };
  // No separate first drawing is needed: refresh draws before it waits for anything.
  void refresh();
}

interface View {
  cards: typeof WAITING_CARDS;
  optimising: string;
  state: string;
}

function template({ cards, optimising, state }: View, refresh: () => void, switchHud: (to: 'on' | 'off') => void) {
  return html`
    <div class="figures">
      ${cards.map(
        ({ label, value, note }) =>
          html`<div><span>${label}</span><strong>${value}</strong><small>${note}</small></div>`,
      )}
    </div>
    ${settingRow(
      '实时性能面板',
      '显示帧率、节点、缓存和视口裁剪状态；快捷键 Ctrl+Alt+Shift+D',
      choiceOf('实时性能面板', { on: '开启', off: '关闭' }, runtimeHud.isVisible() ? 'on' : 'off', switchHud),
    )}
    ${settingRow(
      '自动性能优化',
      '按项目和缩放自动启用视口裁剪、缩略图分级与阴影降级',
      html`<span class="pill">${optimising}</span>`,
    )}
    <footer>
      <span role="status">${state}</span>
      <button class="button" type="button" @click=${() => openSettings('log')}>查看日志</button>
      <button class="button primary" type="button" @click=${refresh}>刷新状态</button>
    </footer>
    <p>
      岚筑会优先保证画布交互流畅。大项目中暂时隐藏的画布内容和普通阴影不会影响导出，导出时会自动恢复完整质量。
    </p>
  `;
}
