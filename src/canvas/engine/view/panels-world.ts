import { part } from '../../../shell/page-elements';
import { followView, shownView } from './view';

/** The page layer over the stage whose elements lie at world coordinates: they move and grow with the view. */
export function panelsWorld(): HTMLElement {
  return part('vd-panels-world', HTMLElement);
}

/** Keeps the layer in step with what the user sees. */
export function startPanelsWorld(): void {
  followView('preview', syncPanelsWorldTransform);
  syncPanelsWorldTransform();
}

function syncPanelsWorldTransform(): void {
  const { x, y, scale } = shownView();
  panelsWorld().style.transform = `translate(${x}px, ${y}px) scale(${scale})`;
}
