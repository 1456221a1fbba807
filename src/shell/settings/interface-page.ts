/*
 * Draws the interface settings as one row per choice, each showing the value that is in force. A
 * press hands the new value to its setter, then calls the shared `draw`, which renders all rows
 * again into the same body. The grid row is the exception: its mark is fixed.
 */
import { html, render } from 'lit-html';
import { applyRailPosition, railPosition } from '../chrome/rail-position';
import { remember, remembered } from '../remember';
import { playSplashSound } from '../start-screens/splash-sound';
import { currentTheme, setTheme } from '../theme';
import { toast, toastSoon } from '../toast';
import { lineStyle, setLineStyle } from './line-style';
import { choiceOf, settingRow } from './setting-rows';

/** Fills the settings page about how the interface looks and sounds. */
export function renderInterfacePage(body: HTMLElement): void {
  // The rows read their values while they are built, so a mark moves only when this runs again
  // after the setter.
  const draw = () => render([theme(draw), splashSound(draw), lines(draw), railSide(draw), canvasGrid()], body);
  draw();
}

function theme(draw: () => void) {
  const choice = choiceOf('主题', { dark: '深色', light: '浅色' }, currentTheme(), (value) => {
    setTheme(value);
    draw();
  });
  return settingRow('主题', '暗色适合长时间盯图；浅色适合给客户展示', choice);
}

function splashSound(draw: () => void) {
  // Anything but a stored 'off' counts as on, also when nothing has been stored yet.
  const chosen = remembered('vd_splash_sound') === 'off' ? 'off' : 'on';
  const choice = choiceOf('启动音效', { on: '开启', off: '关闭' }, chosen, (value) => {
    remember('vd_splash_sound', value);
    draw();
    // Not awaited, so the toast does not wait for the sound.
    if (value === 'on') void playSplashSound(true);
    toast(value === 'on' ? '启动音效已开启' : '启动音效已关闭');
  });
  const control = html`
    <div class="setting-controls">
      <button class="button" type="button" @click=${() => playSplashSound(true)}>试听</button>
      ${choice}
    </div>
  `;
  return settingRow('启动音效', '打开软件时播放一次轻量提示音', control);
}

function lines(draw: () => void) {
  const choice = choiceOf('血缘线样式', { bezier: '贝塞尔', straight: '直线' }, lineStyle(), (value) => {
    setLineStyle(value);
    draw();
    toast('血缘线样式已更新');
  });
  return settingRow('血缘线样式', '画布中"谁生成谁"的连线外观（M2 生成时可见）', choice);
}

function railSide(draw: () => void) {
  const sides = { left: '左', right: '右', top: '上', bottom: '下' };
  const choice = choiceOf('画布工具栏', sides, railPosition(), (value) => {
    applyRailPosition(value);
    draw();
    toast('工具栏位置已更新');
  });
  return settingRow('画布工具栏', '悬浮图标栏显示在画布哪一侧', choice);
}

/** The canvas always draws its dots; to have none is still to come. */
function canvasGrid() {
  // The chosen value is the constant 'dots' and nothing is redrawn, so pressing the other button
  // brings a toast and leaves the mark.
  const choice = choiceOf('画布网格', { dots: '点阵', none: '无网格' }, 'dots', (value) => {
    if (value === 'none') toastSoon();
  });
  return settingRow('画布网格', '点阵底纹', choice);
}
