import type { StageView } from '../../../contract/canvas-state';
import { ZOOM_MAX, ZOOM_MIN } from '../constants';
import type { CanvasNode } from '../node-kinds';
import { nodes } from '../node-list';
import { layers, mount, stage } from '../stage';
import { boundsOf } from './boxes';

/**
 * When a follower is called:
 * - `preview`: at each step of a pan or a zoom, with the view that the user sees now;
 * - `frame`: at most once a frame, after the view or something on the canvas has moved;
 * - `settled`: once the view has come to rest. Whatever costs more than a few transforms waits for it.
 */
export type ViewMoment = 'preview' | 'frame' | 'settled';

/** Around all nodes, in world units. */
const FIT_MARGIN = 60;
const FIT_ZOOM_MAX = 1.2;

type Follower = (view: StageView) => void;

const followers: Record<ViewMoment, Follower[]> = { preview: [], frame: [], settled: [] };

let frameQueued = false;
let settleTimer: number | undefined;

export function followView(moment: ViewMoment, run: Follower): void {
  followers[moment].push(run);
}

/** Where the world's origin lies on the stage, in pixels, and the zoom. */
export function view(): StageView {
  const shown = stage();
  return { x: shown.x(), y: shown.y(), scale: shown.scaleX() };
}

export function zoom(): number {
  return view().scale;
}

/** Shows exactly this view, as far as it is one: it can come from a damaged file. Every pan and every zoom ends here. */
export function setView(next: StageView, settleIn = 160): void {
  const [x, y] = [next.x, next.y].map((offset) => (Number.isFinite(offset) ? offset : 0));
  const scale = withinZoom(next.scale);
  stage().setAttrs({ x, y, scaleX: scale, scaleY: scale });
  tell('preview');
  rafSync();
  scheduleViewportSettle(settleIn);
}

/** Zooms; the world point under `centre` (on the stage, in pixels) stays where it is. */
export function setZoom(scale: number, centre = stageCentre()): void {
  const old = view();
  const next = withinZoom(scale);
  const grown = next / old.scale;
  setView({ x: centre.x - (centre.x - old.x) * grown, y: centre.y - (centre.y - old.y) * grown, scale: next });
}

/** Shows every node, centred; an empty canvas goes back to its origin at zoom 1. */
export function fitView(): void {
  const bounds = boundsOf(nodes.map(({ sceneNode }) => sceneNode).filter((node) => node.getStage()));
  if (!bounds) {
    setView({ x: 0, y: 0, scale: 1 }, 0);
    return;
  }
  const { width, height } = stage().size();
  const scale = withinZoom(
    Math.min(width / (bounds.width + 2 * FIT_MARGIN), height / (bounds.height + 2 * FIT_MARGIN), FIT_ZOOM_MAX),
  );
  const x = (width - bounds.width * scale) / 2 - bounds.x * scale;
  const y = (height - bounds.height * scale) / 2 - bounds.y * scale;
  setView({ x, y, scale }, 0);
}

/** The world point under a point of the page, such as a pointer event's. */
export function clientToWorld(clientX: number, clientY: number): { x: number; y: number } {
  const { left, top } = mount().getBoundingClientRect();
  const { x, y, scale } = view();
  return { x: (clientX - left - x) / scale, y: (clientY - top - y) / scale };
}

/** The world point in the middle of the visible canvas. */
export function centerWorld(): [x: number, y: number] {
  const centre = stageCentre();
  const { x, y, scale } = view();
  return [(centre.x - x) / scale, (centre.y - y) / scale];
}

/** Moves the node so that all that is seen of it is centred on a world point. */
export function placeNode(node: CanvasNode, x: number, y: number): void {
  const box = node.getClientRect({ relativeTo: layers().main });
  node.position({ x: node.x() + x - (box.x + box.width / 2), y: node.y() + y - (box.y + box.height / 2) });
}

/** Asks for one update, in the next frame, of everything that moves along with nodes and view. */
export function rafSync(): void {
  if (frameQueued) return;
  frameQueued = true;
  requestAnimationFrame(() => {
    frameQueued = false;
    tell('frame');
  });
}

/** Announces the settled view after a delay; a new call begins the wait anew. */
export function scheduleViewportSettle(delay = 160): void {
  clearTimeout(settleTimer);
  settleTimer = window.setTimeout(() => tell('settled'), delay);
}

function tell(moment: ViewMoment): void {
  const now = view();
  for (const run of followers[moment]) {
    try {
      run(now);
    } catch (failure) {
      console.error(`[canvas] a follower of the ${moment} view failed`, failure);
    }
  }
}

function stageCentre(): { x: number; y: number } {
  return { x: stage().width() / 2, y: stage().height() / 2 };
}

function withinZoom(scale: number): number {
  return Number.isFinite(scale) ? Math.min(ZOOM_MAX, Math.max(ZOOM_MIN, scale)) : 1;
}
