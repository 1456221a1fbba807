import { html, type TemplateResult } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';
import { clamp } from '../../contract/numbers';
import { toast } from '../toast';
import { avatar, storeAvatar } from './account-avatar';
import { OFFICIAL_AVATARS, type OfficialAvatar } from './official-avatars';

/** How far an arrow key goes in the two rows, which fill column by column. */
const STEPS: Partial<Record<string, number>> = { ArrowLeft: -2, ArrowRight: 2, ArrowUp: -1, ArrowDown: 1 };

/**
 * The official portraits to choose from, the account's own marked; a click on one does everything. Whoever
 * shows the strip draws it again when the picture changes (`followAvatar`).
 */
export function officialAvatarStrip(): TemplateResult {
  return html`<div class="official-avatars" @keydown=${moveFocus} ${ref(bindOfficialAvatarStrip)}>
    ${officialAvatarsHtml()}
  </div>`;
}

function officialAvatarsHtml(): TemplateResult[] {
  const own = OFFICIAL_AVATARS.find(({ dataURL }) => dataURL === avatar());
  // One stop for the Tab key, not forty; the arrow keys lead on from there.
  const first = own ?? OFFICIAL_AVATARS[0];
  return OFFICIAL_AVATARS.map(
    (each) => html`<button
      class=${each === own ? 'official-avatar-option on' : 'official-avatar-option'}
      type="button"
      data-official-avatar=${each.id}
      title=${each.label}
      aria-label=${`使用${each.label}头像`}
      aria-pressed=${each === own}
      tabindex=${each === first ? 0 : -1}
      @click=${() => choose(each)}
    ><img class="avatar" src=${each.dataURL} alt="" draggable="false" /></button>`,
  );
}

/** Lets a mouse drag the strip, and turn its wheel to scroll it sideways. */
function bindOfficialAvatarStrip(strip?: Element): void {
  if (!(strip instanceof HTMLElement)) return;
  strip.addEventListener('pointerdown', (event) => {
    if (event.button === 0 && event.pointerType !== 'touch') drag(strip, event.clientX);
  });
  // Where the wheel wants to be. The strip itself is still on its way there, or waits for a turn that
  // brings it to the next portrait.
  let aim: number | null = null;
  strip.addEventListener('wheel', (event) => {
    if (Math.abs(event.deltaY) <= Math.abs(event.deltaX)) return;
    event.preventDefault();
    const end = strip.scrollWidth - strip.clientWidth;
    aim = clamp((aim ?? strip.scrollLeft) + event.deltaY, 0, end);
    strip.scrollLeft = aim;
  });
  strip.addEventListener('scrollend', () => {
    aim = null;
  });
}

function drag(strip: HTMLElement, startX: number): void {
  const startOffset = strip.scrollLeft;
  const released = new AbortController();
  const { signal } = released;
  let moved = false;
  const release = () => {
    released.abort();
    strip.classList.remove('dragging');
    if (moved) swallowClick();
  };
  strip.classList.add('dragging');
  document.addEventListener(
    'pointermove',
    (event) => {
      const distance = event.clientX - startX;
      moved ||= Math.abs(distance) > 4;
      if (!moved) return;
      event.preventDefault();
      strip.scrollLeft = startOffset - distance;
    },
    { signal },
  );
  document.addEventListener('pointerup', release, { signal });
  document.addEventListener('pointercancel', release, { signal });
}

/** The click that ends a drag chooses no portrait. */
function swallowClick(): void {
  const over = new AbortController();
  const swallow = (event: Event) => {
    event.preventDefault();
    event.stopPropagation();
    over.abort();
  };
  document.addEventListener('click', swallow, { capture: true, signal: over.signal });
  setTimeout(() => over.abort(), 320);
}

function moveFocus(event: KeyboardEvent): void {
  const step = STEPS[event.key];
  if (!step || !(event.target instanceof HTMLElement)) return;
  const options = [...document.querySelectorAll<HTMLElement>('.official-avatar-option')];
  const next = options[options.indexOf(event.target) + step];
  if (!next) return;
  event.preventDefault();
  next.focus();
}

async function choose({ label, dataURL }: OfficialAvatar): Promise<void> {
  if (await storeAvatar(dataURL, true)) toast(`已更换为${label}头像`);
  else toast('头像保存失败', true);
}
