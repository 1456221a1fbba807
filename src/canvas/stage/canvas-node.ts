import type Konva from 'konva';
import type { ThumbTier } from '../../contract/canvas-state';
import type { NodePictures } from './node-pictures';

/** Longer sides that no thumbnail has: pictures of this size are made from their originals, for the few that fill the view. */
export type SharpEdge = 2048 | 4096 | 8192 | 16384 | 32768;

/** How sharp a picture is: its longer side at the most, or the original itself. */
export type LodQuality = ThumbTier | SharpEdge | 'full';

/** What every node's scene object carries beside the scene graph's own attributes. */
export interface NodeFields {
  vdId: string;
  vdType: string;
  vdRoom?: string;
  /** What the user calls the node. */
  vdLabel?: string;
  vdFavorite?: boolean;
  /** The node that this one was made from, or works on. */
  vdSourceId?: string;
  /** What a tool does, or has done to a picture. */
  vdToolKind?: string;
  /** The run in which it was made, where it keeps no fuller record of that. */
  vdRunId?: string;
  /** Which of the pictures that were ordered together it is, counted from 0. */
  vdBatchIndex?: number;
  /** What a node generates by; each kind knows more of it. */
  vdParams?: { readonly designMode?: unknown };
  /** The user has hidden the line from the node that this one was made from. */
  vdLineHidden?: boolean;
  /** What the node shows is final. */
  vdStar?: boolean;
  /**
   * In which quality the node shows its picture: as a thumbnail of that longer side, or whole; `placeholder` while it
   * shows none of its own. Written by the texture planner, and by whoever builds a node.
   */
  vdLodQuality?: LodQuality | 'placeholder';
  /** The higher, the further to the front; missing while the node has never been raised. In its record, `stack`. */
  vdStack?: number;
  /** Of a picture that stands on a card, and is no node by itself: what a kind tells of its nodes. */
  vdPictures?: NodePictures<CanvasNode>;
}

/** The scene object of one node on the main layer. */
export type CanvasNode = (Konva.Group | Konva.Shape) & NodeFields;
