import { html, nothing, type TemplateResult } from 'lit-html';
import { holdsCtrl } from '../../../../shell/keys/pressed';
import { repeat } from '../../../../shell/repeat';
import { turnedSize } from '../../../stage/media/decoding/baking';
import { type LightboxItem, thumbAddress, turnedStyle } from './gallery';

/** The place of a small picture in the strip. */
const THUMB = { width: 92, height: 54 };

/** Between two places, and before the first one, as the styles have it. */
const GAP = 8;
const BEFORE = 20;

/**
 * There can be thousands: on the page are those that the window shows, and so many on each side. After half as many that the
 * user has scrolled by, others are put there.
 */
const BESIDE = 12;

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
  /** The place in the gallery that is in the middle of the strip. */
  middle: number;
  select(item: LightboxItem, additive: boolean): void;
  /** Another place has come to the middle. */
  scrolled(middle: number): void;
}

/** All pictures of the canvas in a row. */
export function filmstrip({ gallery, current, chosen, middle, select, scrolled }: Filmstrip): TemplateResult {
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
  const reach = Math.ceil(innerWidth / (THUMB.width + GAP) / 2) + BESIDE;
  const [start, end] = [Math.max(0, middle - reach), Math.min(gallery.length, middle + reach)];
  const follow = ({ currentTarget: strip }: Event) => {
    if (!(strip instanceof HTMLElement)) return;
    const now = Math.floor((strip.scrollLeft + strip.clientWidth / 2 - BEFORE) / (THUMB.width + GAP));
    if (Math.abs(now - middle) >= BESIDE / 2) scrolled(now);
  };
  return html`<div id="lightbox-filmstrip" @wheel=${scrollSideways} @scroll=${follow}>
    ${room(start)}${repeat(gallery.slice(start, end), ({ key }) => key, thumb)}${room(gallery.length - end)}
  </div>`;
}

/** Stands in for so many pictures that are not on the page. */
function room(count: number) {
  return count > 0 ? html`<i .style=${`flex: none; width: ${count * (THUMB.width + GAP) - GAP}px`}></i>` : nothing;
}

/** Brings the picture at this place of the gallery to the middle of the strip. */
export function scrollToPlace(viewer: HTMLElement, place: number, behavior: ScrollBehavior): void {
  requestAnimationFrame(() => {
    const strip = viewer.querySelector('#lightbox-filmstrip');
    const middle = BEFORE + place * (THUMB.width + GAP) + THUMB.width / 2;
    strip?.scrollTo({ left: middle - strip.clientWidth / 2, behavior });
  });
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
