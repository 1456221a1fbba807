import './lightbox.css';
import { html, render } from 'lit-html';
import type { Command } from '../../../../shell/keys/commands';
import { openLayer } from '../../../../shell/keys/layers';
import { part } from '../../../../shell/page-elements';
import { createPopupMenu } from '../../../stage/menu/popup-menu';
import { wheelNotches } from '../../../stage/view/wheel';
import { type ComparedPair, comparisonParts, createComparison } from './comparison';
import { filmstrip, scrollToPlace, stripHead } from './filmstrip';
import type { LightboxItem } from './gallery';
import { createPictureFrame } from './picture-frame';
import { topBar } from './top-bar';
import { downloadPicture, menuFor } from './viewer-acts';
import { createZooming, whileDragged } from './zooming';

const LEAST_ZOOM = 0.1;

export interface Viewer {
  /** Draws the strip anew, when more small pictures are there. */
  draw(): void;
  close(): void;
}

/** Fills the window with one picture of a gallery, and the row of all others. `closed` is called when the user leaves. */
export function openViewer(gallery: readonly LightboxItem[], first: LightboxItem, closed: () => void): Viewer {
  let current = first;
  /** The keys of at most two pictures. The first is the left one when they are compared. */
  let chosen: readonly string[] = [first.key];
  let pair: ComparedPair | null = null;
  // One picture from elsewhere needs no row.
  let hasStrip = gallery.length > 1 || first.nodeId !== '';
  let percent = 100;
  /** The place in the middle of the row. */
  let middle = placeOfCurrent();

  const viewer = document.createElement('div');
  Object.assign(viewer, { id: 'lightbox', role: 'dialog', ariaModal: 'true', ariaLabel: '图片查看', tabIndex: -1 });
  // Pictures are looked at in the dark, and the window's bar is their upper edge.
  const dark = [viewer, ...document.querySelectorAll<HTMLElement>('#topbar')];
  for (const each of dark) each.dataset.theme = 'dark';
  document.body.append(viewer);
  draw();

  const picture = createPictureFrame(part('lightbox-img', HTMLElement));
  const zoomed = (now: number) => {
    if (now === percent) return;
    percent = now;
    draw();
  };
  const zooming = createZooming(part('lightbox-img', HTMLElement), LEAST_ZOOM, zoomed);
  const comparison = createComparison(zoomed);
  const menu = createPopupMenu(viewer, 'lightbox-ctx', '图片');
  const inUse = () => (pair ? comparison : zooming);

  function draw(): void {
    viewer.classList.toggle('compare', pair !== null);
    viewer.classList.toggle('strip-hidden', !hasStrip);
    render(
      html`
        ${topBar({ current, pair, percent, hasStrip, move, fit, download, toggleStrip, close })}
        <div id="lightbox-stage" @wheel=${zoom}>
          <div id="lightbox-img" class="lightbox-frame" @pointerdown=${pan} @dblclick=${fit}></div>
          ${comparisonParts(pair, percent)}
        </div>
        <div id="lightbox-bottom">
          ${stripHead({ count: gallery.length, chosen: chosen.length, isComparing: !!pair, compare, leave: stopComparing })}
          ${filmstrip({ gallery, current: current.key, chosen, middle, select, scrolled })}
        </div>
      `,
      viewer,
    );
  }

  function showCurrent(): void {
    // By then it is known how large the picture is.
    void picture.show(current).then(draw);
    zooming.reset();
    draw();
  }

  /** Puts a picture on view. With `additive`, it is chosen beside the other one, or no longer. */
  function select(item: LightboxItem, additive = false): void {
    const others = chosen.filter((key) => key !== item.key);
    if (!additive) chosen = [item.key];
    else chosen = others.length < chosen.length ? others : [...others.slice(-1), item.key];
    current = item;
    if (pair && additive && chosen.length === 2) void compare();
    else stopComparing();
    scrollToPlace(viewer, placeOfCurrent(), 'smooth');
  }

  function scrolled(to: number): void {
    middle = to;
    draw();
  }

  function placeOfCurrent(): number {
    return Math.max(
      0,
      gallery.findIndex(({ key }) => key === current.key),
    );
  }

  function move(step: number): void {
    const next = gallery.at((placeOfCurrent() + step) % gallery.length);
    if (next) select(next);
  }

  async function compare(): Promise<void> {
    const [left, right] = chosen.map((wanted) => gallery.find(({ key }) => key === wanted));
    draw();
    if (!left || !right || !(await comparison.show([left, right]))) return;
    pair = [left, right];
    current = left;
    picture.clear();
    draw();
  }

  function stopComparing(): void {
    comparison.clear();
    pair = null;
    showCurrent();
  }

  function fit(): void {
    inUse().reset();
  }

  function zoom(event: WheelEvent): void {
    event.preventDefault();
    if (!pair) zooming.step(wheelNotches(event));
  }

  function pan(event: PointerEvent): void {
    if (event.button === 0) whileDragged(event, (_at, by) => zooming.move(by));
  }

  function toggleStrip(): void {
    hasStrip = !hasStrip;
    draw();
  }

  function download(): Promise<void> {
    return downloadPicture(current);
  }

  function close(): void {
    picture.clear();
    comparison.clear();
    menu.close();
    viewer.remove();
    for (const each of dark) delete each.dataset.theme;
    letGo();
    closed();
  }

  viewer.addEventListener('contextmenu', (event) => {
    event.preventDefault();
    if (!pair) menu.open(event.clientX, event.clientY, menuFor(current));
  });
  const commands: Command[] = [
    { id: 'previous', label: '上一张', keys: ['ArrowLeft'], run: () => move(-1) },
    { id: 'next', label: '下一张', keys: ['ArrowRight'], run: () => move(1) },
    { id: 'closer', label: '放大', keys: ['+', '='], run: () => inUse().step(1) },
    { id: 'farther', label: '缩小', keys: ['-'], run: () => inUse().step(-1) },
    { id: 'fit', label: '适应画面', keys: ['0'], run: fit },
  ];
  const letGo = openLayer({
    element: viewer,
    kind: 'screen',
    close: () => (pair ? stopComparing() : close()),
    commands,
  });
  // In the frame that lays it out: the page would be laid out once more for the focus.
  requestAnimationFrame(() => viewer.focus());
  showCurrent();
  scrollToPlace(viewer, placeOfCurrent(), 'instant');
  return { draw, close };
}
