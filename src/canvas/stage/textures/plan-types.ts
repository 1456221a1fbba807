import type { ThumbTier } from '../../../contract/canvas-state';
import type { CanvasNode, SharpEdge } from '../canvas-node';

/** What a node should show. */
export interface TexturePlan {
  node: CanvasNode;
  quality: ThumbTier | SharpEdge;
  /** From 0 to 10. */
  priority: number;
  /** From the middle of the view, squared. */
  distance: number;
}

/** What a node in and around the view should show. */
export interface NearPlan extends TexturePlan {
  isInView: boolean;
  /** The longer side, in pixels of the screen. */
  pixels: number;
  /** The shorter side of the node in relation to the longer one. */
  slimness: number;
}
