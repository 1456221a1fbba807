import { workOn } from '../../stage/node-work/node-work';
import { nodesInHand } from '../../stage/scene/hand';
import { selection } from '../../stage/selection';
import { markedEdges } from './edge-marks';
import type { LineOnCanvas } from './edges-on-canvas';
import type { LineLook } from './line-drawing';

export const PLAIN: LineLook = { opacity: 0.66, width: 2.1, blur: 0 };
const CUT: LineLook = { opacity: 1, width: 4, blur: 15 };
const RUNNING: LineLook = { opacity: 0.95, width: 2.6, blur: 12 };
const SELECTED: LineLook = { opacity: 1, width: 4.2, blur: 14 };
const HOVERED: LineLook = { opacity: 0.92, width: 3.2, blur: 9 };

/** While a single node is selected, little is left of the lines that do not touch it. */
const UNRELATED: LineLook = { ...PLAIN, opacity: 0.12 };
const UNRELATED_HOVERED: LineLook = { ...HOVERED, opacity: 0.12 };

let areAlike = false;

/** Runs one drawing of the lines that shows nothing of what is selected, or under the pointer. */
export function drawLinesAlike(draw: () => void): void {
  areAlike = true;
  try {
    draw();
  } finally {
    areAlike = false;
  }
}

/** How each line is drawn now. */
export function edgeLooks(): (edge: LineOnCanvas) => LineLook {
  if (areAlike) return () => PLAIN;
  const [cut, selected, hovered] = [markedEdges('cut'), markedEdges('selected'), markedEdges('hovered')];
  const focus = focusedNode();
  return (line) => {
    const id = line.edge?.id ?? '';
    if (cut.has(id)) return CUT;
    if (isEdgeRunning(line)) return RUNNING;
    if (selected.has(id)) return SELECTED;
    const isRelated = !focus || focus === line.from || focus === line.to;
    if (hovered.has(id)) return isRelated ? HOVERED : UNRELATED_HOVERED;
    return isRelated ? PLAIN : UNRELATED;
  };
}

/** The node whose edges are picked out from all others: the selected one, when it is the only one. */
export function focusedNode() {
  const [first, ...others] = selection();
  return others.length ? undefined : first;
}

/** Whether something works at an end of the edge. One to a finished result has nothing more to carry. */
export function isEdgeRunning({ edge, from, to }: LineOnCanvas): boolean {
  return !!edge && !!(workOn(from) || workOn(to)) && edge.role !== 'result' && edge.port !== 'source';
}

/** Whether the user drags a node at its end. */
export function isInHand({ from, to }: LineOnCanvas): boolean {
  return nodesInHand().has(from) || nodesInHand().has(to);
}
