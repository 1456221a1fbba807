import { part } from '../../../shell/page-elements';
import { followView, isMoving, shownView, zoom } from './view';

/** The zoom changes in the movement that is in progress. */
let isScaled = false;

/** The page layer over the stage whose elements lie at world coordinates: they move and grow with the view. */
export function panelsWorld(): HTMLElement {
  return part('vd-panels-world', HTMLElement);
}

/** Keeps the layer in step with what the user sees. */
export function startPanelsWorld(): void {
  followView('preview', syncPanelsWorldTransform);
  syncPanelsWorldTransform();
}

/**
 * As a layer of its own, which a transform in space makes of it, it is moved without being painted. While a zoom lasts it is
 * only stretched, too, and painted sharp at its end.
 */
function syncPanelsWorldTransform(): void {
  const { x, y, scale } = shownView();
  isScaled = isMoving() && (isScaled || scale !== zoom());
  const transform = `translate3d(${x}px, ${y}px, 0) scale(${scale})`;
  Object.assign(panelsWorld().style, { transform, willChange: isScaled ? 'transform' : '' });
}
