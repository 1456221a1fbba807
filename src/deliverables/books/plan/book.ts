import { takeOriginal } from '../../../canvas/stage/media/outputs';
import { type CanvasNode, picturesOf } from '../../../canvas/stage/node-kinds';
import { nodeById } from '../../../canvas/stage/node-list';
import { projectScope } from '../../../canvas/stage/project-scope';
import type { SeenPicture } from '../../../canvas/stage/textures/card-pictures';
import type { Box } from '../../../canvas/stage/view/box';
import { copyStored } from '../../../contract/plain';
import type { SoftConfig, SoftItem } from '../../furnishing/items';
import { captionOf, withCurrentItems } from '../config/items';
import type { LayoutConfig, LayoutItem } from '../config/layout-config';
import { type FurnishingPictures, furnishingPictures } from './furnishing-pictures';
import { softConfigsForLayout } from './page-plan';

/** A picture that a book shows: a file of its project, or any address. */
export interface BookPicture extends SeenPicture {
  /** What to call it when it cannot be read. */
  name: string;
  /** The part of it that is shown, in shares of the whole as it is seen; all of it without. */
  part?: Box;
  /** For one that is no file: makes it, as an address. */
  make?(): Promise<string>;
}

/** A book as it is at one moment. It can still be drawn when its project has left the canvas, or has changed. */
export interface Book {
  projectPath: string;
  layout: LayoutConfig;
  softs: readonly SoftConfig[];
  /** What each of the book's pictures shows. */
  pictures: ReadonlyMap<LayoutItem, BookPicture>;
  furnishing: ReadonlyMap<SoftItem, FurnishingPictures>;
}

/** Takes the book of a node as it is now; `layout` is what an editor has made of it. */
export function takeBook(node: CanvasNode & { vdLayout: LayoutConfig }, layout = node.vdLayout): Book {
  const current = copyStored(withCurrentItems(layout));
  const softs = copyStored(softConfigsForLayout(node));
  return {
    projectPath: projectScope()?.project.path ?? '',
    layout: current,
    softs,
    pictures: new Map(current.items.map((item, place) => [item, pictureOf(item, place)])),
    furnishing: new Map(softs.flatMap(({ items }) => items.map((item) => [item, furnishingPictures(item)]))),
  };
}

function pictureOf(item: LayoutItem, place: number): BookPicture {
  const { src, turned, sourceNodeId } = item;
  const name = captionOf(item) || `第 ${place + 1} 张图片`;
  const node = nodeById(sourceNodeId);
  // What is drawn on a photograph belongs to its picture.
  return node && picturesOf(node)?.handedOn?.(node)
    ? { src: '', name, make: takeOriginal(node) }
    : { src, turned, name };
}
