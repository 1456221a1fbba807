import { graphStore } from '../../graph/open-graph';
import type { CanvasNode } from '../../stage/canvas-node';
import { nodeById, nodes } from '../../stage/node-list';
import { projectScope } from '../../stage/project-scope';
import { hasTexture, pixelsOfQuality } from '../../stage/textures/qualities';
import { enqueueLod } from '../../stage/textures/queue';
import { KEPT_ZOOM } from '../../stage/textures/texture-plan';
import { isLargeProject, warmThumbs } from '../../stage/textures/warm-up';
import { viewportGestureActive } from '../../stage/view/activity';
import { zoom } from '../../stage/view/view';

const DELAY = 90;
const PRIORITY = 8;

/** The last node that something was prepared for, and what. */
let lastKey = '';
let timer: number | undefined;

/** Prepares the pictures that a user will probably look at next, after selecting this node. */
export function scheduleRelatedMediaWarmup(node: CanvasNode | undefined): void {
  clearTimeout(timer);
  const showing = projectScope()?.showing;
  if (node && showing) timer = window.setTimeout(() => showing.aborted || warmUpAround(node), DELAY);
}

function warmUpAround(node: CanvasNode): void {
  if (viewportGestureActive()) return;
  const isLarge = isLargeProject();
  const found = new Set([...connected(node), ...nearestOfRoom(node, isLarge ? 2 : 4)]);
  const related = [...found].slice(0, isLarge ? 4 : 8);
  const key = `${node.vdId}|${related.map(({ vdId }) => vdId)}`;
  if (key === lastKey) return;
  lastKey = key;
  // From far away, none would stay sharper than it is seen.
  const isNear = zoom() >= KEPT_ZOOM;
  const quality = isLarge ? 512 : 1024;
  for (const other of related) {
    const isSharper = pixelsOfQuality(other.vdLodQuality) > quality;
    if (isNear && !isSharper && other.visible()) enqueueLod(other, quality, PRIORITY);
    void warmThumbs(other);
  }
}

/** The pictures at the other ends of the node's edges, and the one that it was made from. */
function connected({ vdId, vdSourceId = '' }: CanvasNode): CanvasNode[] {
  const { edges, incoming, outgoing } = graphStore();
  const ends = [...(incoming.get(vdId) ?? []), ...(outgoing.get(vdId) ?? [])].flatMap((id) => {
    const edge = edges.get(id);
    return edge ? [edge.from === vdId ? edge.to : edge.from] : [];
  });
  return [...ends, vdSourceId].flatMap((id) => {
    const other = nodeById(id);
    return other && hasTexture(other) ? [other] : [];
  });
}

function nearestOfRoom(node: CanvasNode, atMost: number): CanvasNode[] {
  if (!node.vdRoom) return [];
  return nodes
    .filter(({ sceneNode: other }) => other !== node && other.vdRoom === node.vdRoom && hasTexture(other))
    .map(({ sceneNode: other }) => ({ other, distance: (other.x() - node.x()) ** 2 + (other.y() - node.y()) ** 2 }))
    .sort((one, another) => one.distance - another.distance)
    .slice(0, atMost)
    .map(({ other }) => other);
}
