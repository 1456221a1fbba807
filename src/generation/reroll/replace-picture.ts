import { nodes } from '../../canvas/engine/node-list';
import { redrawAround } from '../../canvas/engine/scene/redrawing-nodes';
import { applyNodeQuality } from '../../canvas/engine/textures/applying';
import { cardWidth, type ImageNode } from '../../canvas/nodes/image/image-node';
import type { GenerationContext } from '../results/generation-context';

/** So many earlier pictures of a result are kept. */
const MOST_VERSIONS = 12;

/** As sharp as most cards are seen; the canvas then asks for what it needs. */
const FIRST_EDGE = 1024;

/** Another stored picture takes the place of a node's own, around the same middle. The earlier one stays in the project. */
export async function replacePicture(
  node: ImageNode,
  { name, w, h }: { name: string; w: number; h: number },
  context: GenerationContext,
): Promise<void> {
  const { vdSrc: src = '', vdLabel: label, vdOw: ow, vdOh: oh } = node;
  const earlier = { src, label, ow, oh, createdAt: new Date().toISOString() };
  const entry = nodes.find(({ sceneNode }) => sceneNode === node);
  if (entry) entry.src = name;
  node.vdSrc = name;
  node.vdGenerationContext = context;
  node.vdImageVersions = [...node.vdImageVersions, earlier].slice(-MOST_VERSIONS);
  // Where it cannot be shown now, it follows like the picture of any other card.
  await applyNodeQuality(node, FIRST_EDGE).catch(() => {});
  if (!w || !h) return;
  redrawAround([node], () => {
    const narrower = ((node.width() - cardWidth(w, h)) / 2) * node.scaleX();
    const angle = (node.rotation() * Math.PI) / 180;
    node.vdOw = w;
    node.vdOh = h;
    node.width(cardWidth(w, h));
    node.position({ x: node.x() + narrower * Math.cos(angle), y: node.y() + narrower * Math.sin(angle) });
  });
}
