import Konva from 'konva';
import { layers } from '../stage';
import { registerShownPictures } from './closing';

/** All nodes that have ever stood on the canvas and are not forgotten: an undo step can bring back what has left it. */
const known = new WeakSet<Konva.Node>();
const everShown = new Set<WeakRef<Konva.Node>>();

/** Keeps pictures from being closed while a node shows them, on the canvas or off it. */
export function startShownPictures(): void {
  layers().main.on('add', (event) => {
    const node: unknown = 'child' in event ? event.child : null;
    if (!(node instanceof Konva.Node) || known.has(node)) return;
    known.add(node);
    everShown.add(new WeakRef(node));
  });
  registerShownPictures(shownPictures);
}

function shownPictures(): Set<unknown> {
  const shown = new Set<unknown>();
  for (const reference of everShown) {
    const node = reference.deref();
    if (!node) everShown.delete(reference);
    else if (node instanceof Konva.Image) shown.add(node.image());
    else if (node instanceof Konva.Container) {
      for (const shape of node.find<Konva.Image>('Image')) shown.add(shape.image());
    }
  }
  return shown;
}
