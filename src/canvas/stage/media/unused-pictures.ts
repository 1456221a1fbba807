import Konva from 'konva';
import { layers } from '../stage';
import { viewportGestureActive } from '../view/activity';
import type { Picture } from './pictures';

/*
 * The browser frees the memory of a picture only when it next looks for garbage, and hundreds of megabytes pile up by
 * then. So one that a node shows no more is closed, once no other shows it and nobody holds it. What is never let go of
 * is left to the browser.
 */

/** Pictures are swapped in great numbers, and one look at all that is shown serves for all of them. */
const SWEEP_DELAY = 2000;

const letGo = new Set<Picture>();

/** How many hold each picture. */
const holders = new WeakMap<Picture, number>();

/** All nodes that have ever stood on the canvas and are not forgotten: an undo step can bring back what has left it. */
const everShown = new Set<WeakRef<Konva.Node>>();
const known = new WeakSet<Konva.Node>();

let isSweepDue = false;

/** Learns of every node that can show pictures. */
export function startClosingPictures(): void {
  layers().main.on('add', (event) => {
    const node: unknown = 'child' in event ? event.child : null;
    if (!(node instanceof Konva.Node) || known.has(node)) return;
    known.add(node);
    everShown.add(new WeakRef(node));
  });
}

/** A node shows the picture no more. */
export function letGoOfPicture(picture: Picture | undefined): void {
  if (!(picture instanceof ImageBitmap)) return;
  letGo.add(picture);
  sweepSoon();
}

/** The picture is needed without being shown: in a cache, or by whoever has something else to wait for first. */
export function holdPicture(picture: Picture): void {
  holders.set(picture, (holders.get(picture) ?? 0) + 1);
}

export function releasePicture(picture: Picture): void {
  holders.set(picture, (holders.get(picture) ?? 1) - 1);
  if (letGo.has(picture)) sweepSoon();
}

function sweepSoon(): void {
  if (isSweepDue) return;
  isSweepDue = true;
  setTimeout(() => {
    isSweepDue = false;
    // Until a gesture ends, many have a picture in their hands that they are about to show.
    if (viewportGestureActive()) sweepSoon();
    else closeUnused();
  }, SWEEP_DELAY);
}

function closeUnused(): void {
  const unheld = [...letGo].filter((picture) => !holders.get(picture));
  if (unheld.length === 0) return;
  const shown = shownPictures();
  for (const picture of unheld) {
    letGo.delete(picture);
    if (picture instanceof ImageBitmap && !shown.has(picture)) picture.close();
  }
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
