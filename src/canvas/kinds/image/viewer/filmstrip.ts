import { html, nothing, type TemplateResult } from 'lit-html';
import { holdsCtrl } from '../../../../shell/keys/pressed';
import { turnedSize } from '../../../stage/media/decoding/baking';
import { type LightboxItem, thumbAddress, turnedStyle } from './gallery';

/** The place of a small picture in the strip. */
const THUMB = { width: 92, height: 54 };

interface StripHead {
  /** Of all pictures, and of the chosen ones. */
  count: number;
  chosen: number;
  isComparing: boolean;
  compare(): unknown;
  leave(): void;
}

/** What the strip is for, and the way to a comparison and back. */
export function stripHead({ count, chosen, isComparing, compare, leave }: StripHead): TemplateResult {
  const two = '已选两张，可在当前画面直接对比或 Ctrl+点击重新选择';
  const few = chosen === 2 ? two : `共 ${count} 张 / 点击切换查看 / Ctrl+点击选择两张进行对比`;
  return html`<div id="lightbox-strip-head">
    <span id="lightbox-strip-hint">${isComparing ? '对比中 / 拖动图中滑轴查看细节 / Ctrl+点击替换选中图片' : few}</span>
    <button id="lightbox-exit-compare" class="button quiet ${isComparing ? '' : 'hidden'}" type="button" @click=${leave}>退出对比</button>
    <button id="lightbox-compare" class="button" type="button" ?disabled=${chosen !== 2} @click=${compare}>
      ${isComparing ? '更新对比' : '在画面中对比'}
    </button>
  </div>`;
}

interface Filmstrip {
  gallery: readonly LightboxItem[];
  current: string;
  /** At most two, in the order in which they were chosen. */
  chosen: readonly string[];
  select(item: LightboxItem, additive: boolean): void;
}

/** All pictures of the canvas in a row. */
export function filmstrip({ gallery, current, chosen, select }: Filmstrip): TemplateResult {
  const thumb = (item: LightboxItem) => {
    const { key, label, room } = item;
    const address = thumbAddress(item, 256);
    const place = chosen.indexOf(key) + 1;
    return html`<button
      class="lightbox-thumb ${key === current ? 'current' : ''} ${place > 0 ? 'selected' : ''}"
      type="button"
      data-key=${key}
      title=${[label, room].filter(Boolean).join(' / ')}
      aria-current=${key === current}
      @click=${({ ctrlKey, metaKey }: MouseEvent) => select(item, ctrlKey || metaKey)}
      @keydown=${(event: KeyboardEvent) => event.key === 'Enter' && holdsCtrl(event) && select(item, true)}
    >
      ${address ? html`<span class="frame"><img src=${address} alt="" loading="lazy" decoding="async" .style=${cover(item)} /></span>` : nothing}
      ${place > 0 ? html`<i class="num">${place}</i>` : nothing}
      <span class="name"><bdi>${label}</bdi></span>
    </button>`;
  };
  return html`<div id="lightbox-filmstrip" @wheel=${scrollSideways}>${gallery.map(thumb)}</div>`;
}

/** Brings the picture on view to the middle of the strip. */
export function scrollToCurrent(viewer: HTMLElement, behavior: ScrollBehavior): void {
  requestAnimationFrame(() =>
    viewer.querySelector('.lightbox-thumb.current')?.scrollIntoView({ behavior, inline: 'center', block: 'nearest' }),
  );
}

/** Turned and mirrored as on the canvas, the picture still covers all of its place. */
function cover({ turned }: LightboxItem): string {
  const { width, height } = turnedSize(THUMB, turned.rotation);
  return `width: ${width}px; height: ${height}px; transform: ${turnedStyle(turned)}`;
}

function scrollSideways(event: WheelEvent): void {
  const { currentTarget: strip, deltaX, deltaY } = event;
  if (!(strip instanceof HTMLElement) || strip.scrollWidth <= strip.clientWidth) return;
  event.preventDefault();
  // Two fingers on a touchpad never go exactly sideways.
  strip.scrollLeft += Math.abs(deltaY) > Math.abs(deltaX) ? deltaY : deltaX;
}
