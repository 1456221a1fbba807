import { $ } from '../page-elements';
import type { Command } from './commands';
import { isTypingField } from './focus';

/** Something that has opened over the canvas. The front-most layer has the keys. */
export interface Layer {
  element: HTMLElement;
  /**
   * - `screen`: nothing else can be used, by keys or by pointer: dialogs, viewers, full-screen tools. It stands outside of
   *   the app frame's own parts;
   * - `menu`: it has all keys, and goes with the first press beside it;
   * - `panel`: it takes its own keys only, and leaves the others to what lies below: drawers, lists that stay open.
   */
  kind: 'screen' | 'menu' | 'panel';
  /** What Escape does, wherever the focus is. A screen without it stays, and so does all below. */
  close?(): unknown;
  /** What else can be done by key while it is open. */
  commands?: readonly Command[];
  /** The button that has opened it, and may close it again: to press that one is no press beside. */
  opener?: HTMLElement | null;
  /** A screen before all others, also before those that open later. */
  isTop?: boolean;
}

interface OpenLayer extends Layer {
  /** All that can be done in it by key. */
  commands: readonly Command[];
  /** What had the focus before, and gets it back. */
  cameFrom: HTMLElement | null;
}

/** The front-most last. */
let open: readonly OpenLayer[] = [];

/**
 * Puts a layer before all that is open; answers the function that takes it away. Who works with the keyboard gets the
 * focus back then. After a click, the next Space would press the button unseen.
 */
export function openLayer(layer: Layer): () => void {
  const { element, kind, isTop, opener, close, commands = [] } = layer;
  const closing: Command[] = close
    ? [{ id: 'close', label: '关闭', keys: ['Escape'], once: true, reach: 'fields', run: close }]
    : [];
  const opened: OpenLayer = {
    ...layer,
    // Its own commands come later, so what they do with Escape goes before closing.
    commands: [...closing, ...commands],
    cameFrom: seenFocus(),
  };
  const firstTop = open.findIndex((other) => other.isTop);
  const place = kind === 'screen' && !isTop && firstTop >= 0 ? firstTop : open.length;
  open = open.toSpliced(place, 0, opened);
  holdBackTheRest();
  return () => {
    if (!open.includes(opened)) return;
    open = open.filter((other) => other !== opened);
    const byKey = element.querySelector(':focus-visible') && opener;
    element.inert = false;
    holdBackTheRest();
    const focused = document.activeElement;
    if (focused !== document.body && !element.contains(focused)) return;
    if (focused instanceof HTMLElement) focused.blur();
    (opened.cameFrom ?? byKey)?.focus();
  };
}

/** What is open, the front-most first. What cannot be seen has no keys. */
export function openLayers(): OpenLayer[] {
  return open.filter(({ element }) => element.getClientRects().length > 0).toReversed();
}

/** A press of the pointer closes the menus that it misses. */
export function takePress({ target }: Event): void {
  // Whoever takes to the mouse goes on with it; only a field that was typed into is gone back to.
  for (const layer of open) if (!isTypingField(layer.cameFrom)) layer.cameFrom = null;
  for (const { kind, element, opener, close } of openLayers()) {
    const isHit = target instanceof Node && [element, opener].some((part) => part?.contains(target));
    if (kind !== 'menu' || isHit) return;
    close?.();
  }
}

/**
 * Focus and pointer stay in the front-most screen and what lies before it; Enter would otherwise press the button that
 * opened it once more. The window's own buttons work on, so that it can be closed and put away whatever is open.
 */
function holdBackTheRest(): void {
  const front = open.findLastIndex(({ kind, element }) => kind === 'screen' && element.isConnected);
  for (const part of document.querySelectorAll<HTMLElement>('.project-area')) part.inert = front >= 0;
  coverCanvas(front >= 0);
  document.documentElement.classList.toggle('covered', front >= 0);
  for (const [place, { element }] of open.entries()) element.inert = place < front;
}

/**
 * Takes the canvas from keys and screen readers, as `inert` would. With that, the browser styles and paints all panels anew,
 * both when a screen opens and when it closes. Tab passes over the canvas as a whole, since that is a shadow host.
 */
function coverCanvas(isCovered: boolean): void {
  const canvas = $('main');
  if (!canvas || isCovered === isCanvasCovered()) return;
  canvas.ariaHidden = isCovered ? 'true' : null;
  if (isCovered) canvas.tabIndex = -1;
  else canvas.removeAttribute('tabindex');
  const focused = document.activeElement;
  if (isCovered && focused instanceof HTMLElement && canvas.contains(focused)) focused.blur();
}

/** Whether a screen lies before the canvas. */
export function isCanvasCovered(): boolean {
  return $('main')?.ariaHidden === 'true';
}

/** Whatever gives the focus to something on a covered canvas, it goes back to where it was. */
export function returnFocus(event: FocusEvent): void {
  const { target, relatedTarget } = event;
  if (!(target instanceof HTMLElement) || !isCanvasCovered() || !$('main')?.contains(target)) return;
  event.stopImmediatePropagation();
  target.blur();
  if (relatedTarget instanceof HTMLElement) relatedTarget.focus();
}

/** What has the focus, where the user is shown that it does. */
function seenFocus(): HTMLElement | null {
  const focused = document.activeElement;
  return focused instanceof HTMLElement && focused.matches(':focus-visible') ? focused : null;
}
