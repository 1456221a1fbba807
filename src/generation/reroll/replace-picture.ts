import { applyGeometryRecords, captureNodeGeometry } from '../../canvas/editing/history/geometry';
import { cardWidth, type ImageNode, isImageNode } from '../../canvas/kinds/image/image-node';
import { saveSoon } from '../../canvas/stage/after-mutation';
import { pushUndoCommand } from '../../canvas/stage/history/history';
import { nodeKind } from '../../canvas/stage/node-kinds';
import { nodeById, nodeIndex } from '../../canvas/stage/node-list';
import { projectScope } from '../../canvas/stage/project-scope';
import { redrawAround } from '../../canvas/stage/scene/redrawing-nodes';
import { applyNodeQuality } from '../../canvas/stage/textures/applying';
import { asRecord } from '../../contract/plain';
import { forgetUndone, keepUndone } from '../../orders/undone/undone-results';
import type { GenerationContext } from '../results/generation-context';

/** How many earlier pictures of a result are kept. */
const MOST_VERSIONS = 12;

/** As sharp as most cards are seen; the canvas then asks for what it needs. */
const FIRST_EDGE = 1024;

/** The picture of a card, and how it was made. */
interface Shown extends Pick<ImageNode, 'vdSrc' | 'vdOw' | 'vdOh' | 'vdGenerationContext' | 'vdImageVersions'> {
  width: number;
}

/**
 * Another stored picture takes the place of a node's own, around the same middle. The earlier one stays in the project, and
 * an undo shows it again. `moment` is when the new one was asked for.
 */
export async function replacePicture(
  node: ImageNode,
  { name, w, h }: { name: string; w: number; h: number },
  context: GenerationContext,
  moment: number,
): Promise<void> {
  const { vdId, vdSrc, vdLabel: label, vdOw, vdOh, vdImageVersions } = node;
  let before = shownOn(node);
  const earlier = { src: vdSrc ?? '', label, ow: vdOw, oh: vdOh, createdAt: new Date().toISOString() };
  let after: Shown = {
    ...before,
    vdSrc: name,
    vdGenerationContext: context,
    vdImageVersions: [...vdImageVersions, earlier].slice(-MOST_VERSIONS),
    ...(w && h && { vdOw: w, vdOh: h, width: cardWidth(w, h) }),
  };
  const now = () => {
    const present = nodeById(vdId);
    return present && isImageNode(present) ? shownOn(present) : null;
  };
  // Another new picture can have come meanwhile: each way leads back to what was left.
  const undo = () => {
    after = now() ?? after;
    return exchangePicture(vdId, before);
  };
  const redo = () => {
    before = now() ?? before;
    return exchangePicture(vdId, after);
  };
  pushUndoCommand({ undo, redo, undone: '已撤销重绘：新图片仍可从图片列表放回' }, moment);
  await showPicture(vdId, after);
}

function shownOn(node: ImageNode): Shown {
  const { vdSrc, vdOw, vdOh, vdGenerationContext, vdImageVersions } = node;
  // While an earlier change still reads its picture, the card has the shape of the one before.
  const width = vdOw ? cardWidth(vdOw, vdOh) : node.width();
  return { vdSrc, vdOw, vdOh, vdGenerationContext, vdImageVersions, width };
}

/**
 * What the node shows now was paid for: unless it is an earlier version of the other picture, it stays in the list, as a node
 * of its own. It can have come after the step that is undone or redone.
 */
function exchangePicture(id: string, other: Shown): Promise<void> {
  const [scope, node] = [projectScope(), nodeById(id)];
  const record = node && nodeKind(node.vdType)?.write(node);
  const known = [other.vdSrc, ...other.vdImageVersions.map((version) => asRecord(version).src)];
  if (scope && record && !known.includes(record.src)) {
    keepUndone(scope, [{ ...record, id: `${id}-${record.src}`, label: `${node.vdLabel ?? ''} · 重绘` }]);
  }
  if (scope) forgetUndone(scope, [`${id}-${other.vdSrc}`]);
  // A save that is under way has not taken it along.
  saveSoon();
  return showPicture(id, other);
}

async function showPicture(id: string, { width, ...picture }: Shown): Promise<void> {
  const entry = nodeIndex.get(id);
  const node = entry?.sceneNode;
  if (!node || !isImageNode(node)) return;
  entry.src = picture.vdSrc;
  Object.assign(node, picture);
  // Where it cannot be shown now, it follows like the picture of any other card.
  await applyNodeQuality(node, FIRST_EDGE).catch(() => {});
  // An undo can be faster than a large picture.
  if (node.vdSrc !== picture.vdSrc) return;
  redrawAround([node], () => {
    const place = captureNodeGeometry(node);
    node.width(width);
    applyGeometryRecords([place]);
  });
}
