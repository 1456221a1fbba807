import './connecting.css';
import Konva from 'konva';
import type { Curve } from '../../graph/edges/curves';
import { traceCurve } from '../../graph/edges/line-drawing';
import { graphPortPoint, type PortSide } from '../../graph/ports/ports';
import type { CanvasNode } from '../../stage/canvas-node';
import { NODE_SHELL_RADIUS, SELECT_BLUE } from '../../stage/constants';
import { seenRect } from '../../stage/scene/hand';
import { layers, wrap } from '../../stage/stage';
import { type Point, shownView, zoom } from '../../stage/view/view';
import { type Beginning, canEnd } from './pairs';
import type { PanelInput } from './panel-inputs';

/** What lies under the pointer while the user draws an edge. */
export interface Landing {
  node: CanvasNode | undefined;
  /** The side of the port, when it is one. */
  port?: PortSide | undefined;
  /** An input that a panel shows. */
  input?: PanelInput;
  /** Whether the edge can end there. */
  fits: boolean;
}

interface Line {
  curve: Curve;
  color: string;
  opacity: number;
  width: number;
  dash: number[];
}

const MISFIT = '#C96A5A';
const REFUSED = '#EF4444';

/** The line from the pressed port, and those from all that is selected with it; sizes in pixels. */
const FIRST = { color: SELECT_BLUE, opacity: 1, width: 2.5, dash: [7, 6] };
const OTHER = { color: SELECT_BLUE, opacity: 0.6, width: 1.45, dash: [6, 5] };
const MISFITTING = { ...OTHER, color: MISFIT, opacity: 0.2 };

/** From the end of the edge to the badge, in pixels. */
const BESIDE = 12;

let lines: Line[] = [];
let outlined: { node: CanvasNode; color: string } | undefined;
let shape: Konva.Shape | undefined;
let badge: HTMLElement | undefined;

/** Shows where the edges that the user draws would lead to if the button were let go now. */
export function showPreview(
  { nodes, side }: Beginning,
  pointer: Point,
  { node: end, port, input, fits }: Landing,
): void {
  const target = fits && !input ? end : undefined;
  const at = target && port ? graphPortPoint(target, port) : pointer;
  const beginnings = nodes.filter((node) => node !== target);
  const fitting = new Set(beginnings.filter((node) => !target || canEnd(node, target, side)));
  lines = beginnings.map((node) => {
    const look = node === nodes[0] ? FIRST : fitting.has(node) ? OTHER : MISFITTING;
    return { ...look, curve: looseCurve(graphPortPoint(node, side), at, side) };
  });
  outlined = end && end !== nodes[0] ? { node: end, color: fits ? SELECT_BLUE : REFUSED } : undefined;
  shape ??= new Konva.Shape({ listening: false, sceneFunc: ({ _context }) => draw(_context) });
  if (!shape.getLayer()) layers().marquee.add(shape);
  layers().marquee.batchDraw();
  const open = outlined && !fits ? '不可连接' : `待连接 ${nodes.length}`;
  if (nodes.length > 1) showBadge(target ? `${fitting.size} 条待连接` : open, at);
}

export function clearPreview(): void {
  shape?.remove();
  badge?.remove();
  layers().marquee.batchDraw();
}

/** It leaves its port as an edge does, and comes straight to the pointer when that is near. */
function looseCurve(from: Point, to: Point, side: PortSide): Curve {
  const reach = Math.max(0.48 * Math.abs(to.x - from.x), Math.min(48, 0.5 * Math.hypot(to.x - from.x, to.y - from.y)));
  const handle = side === 'out' ? reach : -reach;
  return {
    x1: from.x,
    y1: from.y,
    c1x: from.x + handle,
    c1y: from.y,
    c2x: to.x - handle,
    c2y: to.y,
    x2: to.x,
    y2: to.y,
  };
}

function draw(pen: CanvasRenderingContext2D): void {
  const pixel = 1 / zoom();
  pen.lineCap = 'round';
  for (const { curve, color, opacity, width, dash } of lines.toReversed()) {
    Object.assign(pen, { strokeStyle: color, globalAlpha: opacity, lineWidth: width * pixel });
    pen.setLineDash(dash.map((length) => length * pixel));
    pen.beginPath();
    traceCurve(pen, curve);
    pen.stroke();
  }
  if (!outlined) return;
  const { x, y, width, height } = seenRect(outlined.node);
  Object.assign(pen, { strokeStyle: outlined.color, globalAlpha: 0.9, lineWidth: 2 * pixel });
  Object.assign(pen, { shadowColor: outlined.color, shadowBlur: 10 });
  pen.setLineDash([]);
  pen.beginPath();
  pen.roundRect(x, y, width, height, NODE_SHELL_RADIUS);
  pen.stroke();
}

function showBadge(text: string, at: Point): void {
  if (!badge) {
    badge = document.createElement('div');
    badge.className = 'connection-badge';
  }
  if (!badge.isConnected) wrap().append(badge);
  const { x, y, scale } = shownView();
  badge.textContent = text;
  badge.style.translate = `${x + at.x * scale + BESIDE}px ${y + at.y * scale + BESIDE}px`;
}
