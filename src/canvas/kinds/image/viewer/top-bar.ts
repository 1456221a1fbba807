/*
 * Draws the header of the picture viewer as a lit-html template and keeps no state of its own. The
 * caller hands in the values for every drawing together with the functions that the buttons call,
 * so a click only shows here once the caller draws again. While two pictures are compared, the
 * title, the sizes and the hints speak of the pair instead of the current picture.
 */
import { html, type TemplateResult } from 'lit-html';
import { type IconName, icon } from '../../../../shell/icons';
import { whileBusy } from '../../../../shell/user-action';
import { type ComparedPair, pairSizes } from './comparison';
import { type LightboxItem, sizeText } from './gallery';

interface TopBar {
  current: LightboxItem;
  /**
   * Left picture first; null while a single picture is on view.
   */
  pair: ComparedPair | null;
  /** How large the picture is shown. */
  percent: number;
  hasStrip: boolean;
  move(step: 1 | -1): void;
  fit(): void;
  download(): Promise<void>;
  toggleStrip(): void;
  close(): void;
}

/** What is on view, in words, and what can be done with it. */
export function topBar({ current, pair, percent, hasStrip, ...acts }: TopBar): TemplateResult {
  const title = pair ? `画面对比 / ${pair[0].label} / ${pair[1].label}` : current.label;
  const size = sizeText(current);
  // Empty parts are dropped before joining, so a picture of unknown size shows its detail alone,
  // without a stray separator.
  const about = [size && `${size} px`, current.detail].filter(Boolean).join(' | ');
  // Used only without a pair. Entries that do not apply are falsy and are filtered out where the
  // caption is joined.
  const caption = [
    current.room && `空间 ${current.room}`,
    current.isFinal && '★ 定稿',
    `${percent}%`,
    '滚轮缩放 / 拖拽平移 / 双击复位',
  ];
  return html`
    <header>
      <div id="lightbox-current">
        <h2 id="lightbox-title">${title}</h2>
        <p id="lightbox-meta">${pair ? pairSizes(pair) : about}</p>
        <p id="lightbox-cap">
          ${pair ? '拖动中间轴擦看 / 滚轮缩放 / Alt 或中键拖拽平移' : caption.filter(Boolean).join(' | ')}
        </p>
      </div>
      ${act('prev', '上一张 · ←', 'chevronDown', () => acts.move(-1))}
      ${act('next', '下一张 · →', 'chevronDown', () => acts.move(1))}
      <button id="lightbox-fit" class="button quiet" type="button" title="适应画面" @click=${acts.fit}>适应</button>
      ${act('download', '下载图片', 'import', whileBusy(acts.download))}
      <button
        id="lightbox-toggle-strip"
        class="button quiet"
        type="button"
        title="显示或隐藏图片列表"
        aria-pressed=${!hasStrip}
        @click=${acts.toggleStrip}
      >图片列表</button>
      ${act('close', '关闭 · Esc', 'close', acts.close)}
    </header>
  `;
}

/**
 * The button holds nothing but an icon, so the tip is also its accessible name.
 */
function act(id: string, tip: string, glyph: IconName, run: (event: Event) => unknown): TemplateResult {
  return html`<button id="lightbox-${id}" class="icon-button" type="button" title=${tip} aria-label=${tip} @click=${run}>
    ${icon(glyph)}
  </button>`;
}
