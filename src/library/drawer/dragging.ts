import './dragging.css';
import { markPictureTarget, type PictureTarget, pictureTargetAt } from '../../canvas/editing/taking/picture-targets';
import { wrap } from '../../canvas/stage/stage';
import { contains } from '../../canvas/stage/view/boxes';
import { clientToWorld } from '../../canvas/stage/view/view';
import type { ListedAsset } from '../../contract/library';
import { closeCanvasDrawers, drawerBody } from '../../shell/chrome/drawers';
import { dropAsset, dropImagesOn } from '../placing/use-asset';

/** A press that moves no further is a click. */
const THRESHOLD = 6;
/** From the pointer to what is seen of the entry. */
const BESIDE = 16;
/** How long after a drag the click that ends it can come, in milliseconds. */
const CLICK_AFTER = 80;

let endedAt = Number.NEGATIVE_INFINITY;

/** Whether a click is only the end of a drag. */
export function hasJustDragged(): boolean {
  return performance.now() - endedAt < CLICK_AFTER;
}

/** From this press on, the user can drag an entry to the canvas, or pictures to a part of a panel. */
export function beginAssetDrag(press: PointerEvent, asset: ListedAsset, preview: string): void {
  const { pointerId, clientX, clientY, target, currentTarget: row } = press;
  const isAct = target instanceof Element && target.closest('.asset-acts');
  if (press.button !== 0 || !press.isPrimary || isAct || !(row instanceof HTMLElement)) return;
  let ghost: HTMLElement | undefined;
  const ending = new AbortController();
  const follow = <Name extends 'pointermove' | 'pointerup' | 'pointercancel'>(
    name: Name,
    run: (event: PointerEvent) => void,
  ) => {
    const own = (event: PointerEvent) => event.pointerId === pointerId && run(event);
    addEventListener(name, own, { signal: ending.signal, passive: false });
  };
  const end = () => {
    ending.abort();
    if (!ghost) return;
    ghost.remove();
    row.classList.remove('dragging');
    document.documentElement.classList.remove('asset-dragging');
    markPictureTarget();
    endedAt = performance.now();
  };
  follow('pointermove', (event) => {
    if (!ghost && Math.hypot(event.clientX - clientX, event.clientY - clientY) < THRESHOLD) return;
    event.preventDefault();
    if (!ghost) {
      ghost = showGhost(asset.name, preview);
      row.classList.add('dragging');
      document.documentElement.classList.add('asset-dragging');
    }
    ghost.style.transform = `translate(${event.clientX + BESIDE}px, ${event.clientY + BESIDE}px)`;
    markPictureTarget(zoneFor(asset, event));
  });
  follow('pointercancel', end);
  follow('pointerup', (event) => {
    const [isDrag, zone] = [!!ghost, ghost && zoneFor(asset, event)];
    end();
    if (isDrag) drop(asset, event, zone);
  });
}

/** Over the drawer, an entry goes back to where it was. */
function drop(asset: ListedAsset, { clientX, clientY }: PointerEvent, zone: PictureTarget | undefined): void {
  const at = { x: clientX, y: clientY };
  const isOutside = !contains(wrap().getBoundingClientRect(), at);
  if (isOutside || contains(drawerBody('left').getBoundingClientRect(), at)) return;
  const place = clientToWorld(clientX, clientY);
  closeCanvasDrawers();
  void (zone ? dropImagesOn(asset, zone) : dropAsset(asset, place));
}

/** The part of a panel that would take the pictures of an entry. */
function zoneFor({ kind }: ListedAsset, { clientX, clientY }: PointerEvent): PictureTarget | undefined {
  const target = kind === 'images' ? pictureTargetAt({ x: clientX, y: clientY }) : undefined;
  return target?.zone ? target : undefined;
}

function showGhost(name: string, preview: string): HTMLElement {
  const ghost = document.createElement('div');
  ghost.className = 'asset-drag-ghost';
  ghost.append(Object.assign(new Image(), { src: preview, alt: '' }), name || '资产');
  document.body.append(ghost);
  return ghost;
}
