import Konva from 'konva';
import type { CanvasNode } from '../node-kinds';
import { nodes } from '../node-list';
import { layers } from '../stage';

/** On a canvas with fewer nodes, a frame is cheap with all its shadows. */
const FEWEST_NODES = 60;

/** The end of a gesture can be lost. */
const LONGEST_GESTURE = 20_000;

/** The shapes whose shadows are off; null while nothing is dimmed. */
let dimmed: Konva.Shape[] | null = null;
let safety: number | undefined;

/**
 * Takes the shadows off a large canvas while something is dragged over it, so that each frame is cheap; `keep` are
 * the nodes that keep theirs. Answers how many shadows went off.
 */
export function dimSceneShadows(keep: readonly CanvasNode[]): number {
  if (dimmed || nodes.length < FEWEST_NODES) return 0;
  const kept = new Set<Konva.Node>(keep);
  // What is hidden casts no shadow.
  dimmed = layers()
    .main.children.filter((child) => child.visible() && !kept.has(child))
    .flatMap((child) => (child instanceof Konva.Shape ? [child] : child.find<Konva.Shape>('Shape')))
    .filter((shape) => shape.hasShadow());
  for (const shape of dimmed) shape.shadowEnabled(false);
  safety = window.setTimeout(restoreSceneShadows, LONGEST_GESTURE);
  return dimmed.length;
}

/** Gives all shadows back. Answers how many. */
export function restoreSceneShadows(): number {
  clearTimeout(safety);
  const shapes = dimmed ?? [];
  dimmed = null;
  for (const shape of shapes) shape.shadowEnabled(true);
  return shapes.length;
}
