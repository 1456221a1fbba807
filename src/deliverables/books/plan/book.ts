import { graphInputNodesForPort } from '../../../canvas/graph/connected';
import { isOnCanvas } from '../../../canvas/kinds/groups/group-node';
import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import { takeOriginal } from '../../../canvas/stage/media/outputs';
import { presentNode } from '../../../canvas/stage/merged-nodes';
import { picturesOf } from '../../../canvas/stage/node-kinds';
import { projectScope } from '../../../canvas/stage/project-scope';
import { copyStored } from '../../../contract/plain';
import type { SoftConfig, SoftItem } from '../../furnishing/items';
import { placesOn } from '../../furnishing/seen-places';
import { captionOf, withCurrentItems } from '../config/items';
import type { LayoutConfig, LayoutItem } from '../config/layout-config';
import type { BookPicture } from './book-picture';
import { type FurnishingPictures, furnishingPictures } from './furnishing-pictures';
import { seenWith } from './page-copy';
import { softConfigsForLayout } from './page-plan';

type BookNode = CanvasNode & { vdLayout: LayoutConfig };

/** A book as it is at one moment. It can still be drawn when its project has left the canvas, or has changed. */
export interface Book {
  projectPath: string;
  layout: LayoutConfig;
  softs: readonly SoftConfig[];
  /** What each of the book's pictures shows. */
  pictures: ReadonlyMap<LayoutItem, BookPicture>;
  furnishing: ReadonlyMap<SoftItem, FurnishingPictures>;
}

/**
 * What a node's book holds now: not what connected generators have made and is gone. An undo can bring that back, with the
 * words that were written for it.
 */
export function presentLayout(node: BookNode): LayoutConfig {
  const { vdLayout: layout } = node;
  const fedBy = new Set(graphInputNodesForPort(node, 'media').map(({ vdId }) => vdId));
  const isThere = ({ fedBy: generator = '', sourceNodeId = '' }: LayoutItem) =>
    // In another project, a copy of the book has its pictures without what has made them.
    !fedBy.has(generator) || isOnCanvas(sourceNodeId);
  return layout.items.every(isThere) ? layout : seenWith(layout, layout.items.filter(isThere));
}

/** Takes the book of a node as it is now; `layout` is what an editor has made of it. */
export function takeBook(node: BookNode, layout = presentLayout(node)): Book {
  const current = copyStored(withCurrentItems(layout));
  const softs = copyStored(softConfigsForLayout(node));
  return {
    projectPath: projectScope()?.project.path ?? '',
    layout: current,
    softs,
    pictures: new Map(current.items.map((item, place) => [item, pictureOf(item, place, softs)])),
    furnishing: new Map(softs.flatMap(({ items }) => items.map((item) => [item, furnishingPictures(item)]))),
  };
}

function pictureOf(item: LayoutItem, place: number, softs: readonly SoftConfig[]): BookPicture {
  const { src, turned, sourceNodeId } = item;
  const name = captionOf(item) || `第 ${place + 1} 张图片`;
  const node = presentNode(sourceNodeId);
  if (!node) return { src, turned, name };
  const marks = softs
    .flatMap(({ items }) => items.flatMap((piece) => placesOn(node, piece)))
    .map(([x1, y1, x2, y2]) => ({ x: (x1 + x2) / 2, y: (y1 + y2) / 2 }));
  // What is drawn on a photograph belongs to its picture.
  const made = picturesOf(node)?.handedOn?.(node);
  return made
    ? { src: '', name, marks, make: takeOriginal(node), version: made.version }
    : { src, turned, name, marks };
}
