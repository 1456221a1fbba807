import { instantiateNodeRecord } from '../../canvas/editing/copies/templates';
import { discardNodes } from '../../canvas/editing/history/detached';
import { restoreGraphEdges } from '../../canvas/graph/open-graph';
import { saveProjectImageDataURL } from '../../canvas/kinds/image/store-image';
import { refreshCanvas } from '../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { rebuildNodeIndex } from '../../canvas/stage/node-list';
import { type ProjectScope, projectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { boundsOf, fastVisualNodeRect, unionOf } from '../../canvas/stage/view/boxes';
import { fitTo } from '../../canvas/stage/view/fitting';
import type { NodeRecord } from '../../contract/canvas-state';
import { clonePlain } from '../../contract/plain';
import { flushProjectStateForSwitch } from '../../storage/projects/letting-go';
import { coverCard, infoCard } from './cards';
import { GUIDE_CARDS, GUIDE_EDGES, GUIDE_NODES, GUIDE_NOTES, type GuideKey } from './content';
import { guideLayout } from './layout';

const FIRST_READ: readonly GuideKey[] = ['cover', 'n-how'];

/** How much nearer than usual the rows may come to the window's edges: what is read is small enough. */
const EDGE = 60;

/** Where the nodes are made, one after the other, before each has its place. */
const UNSEEN = { x: 0, y: -100_000 };

const idOf = (key: string) => `gc-${key}`;

/**
 * Puts the guide onto the open, empty canvas and saves it. Answers false without a project, and fails when a part of it
 * cannot be made: nothing of it is left then, so that it is built when the guide is opened the next time.
 */
export async function buildGuideContent(): Promise<boolean> {
  const scope = projectScope();
  if (!scope) return false;
  const made = new Map<GuideKey, CanvasNode>();
  try {
    const pictures = await storeCards(scope);
    for (const [key, record] of recordsOf(pictures)) {
      const node = await instantiateNodeRecord({ id: idOf(key), ...UNSEEN, ...record } as NodeRecord);
      if (!node) throw new Error(`说明书的一个节点无法创建：${key}`);
      made.set(key, node);
    }
  } catch (failure) {
    if (scope.isOpen()) {
      discardNodes(new Set([...made.values()].map(({ vdId }) => vdId)));
      refreshCanvas();
    }
    throw failure;
  }
  rebuildNodeIndex();
  arrange(made);
  restoreGraphEdges(
    GUIDE_EDGES.map(([from, to, port], place) => ({
      id: `gce-${place}`,
      from: idOf(from),
      to: idOf(to),
      port,
      role: 'flow',
    })),
  );
  refreshCanvas();
  // All of it at once would be too small to be read. Who goes on from here downwards finds every row as a whole.
  const boxes = [...made.values()].map(fastVisualNodeRect);
  const first = boundsOf(FIRST_READ.flatMap((key) => made.get(key) ?? []));
  const all = unionOf(boxes);
  if (first && all) fitTo({ ...first, x: all.x + EDGE, width: all.width - 2 * EDGE });
  // All of it is there: what could not be saved is saved later, and the user has heard why.
  if (await flushProjectStateForSwitch()) say('新手使用说明书已就绪，按住空格往上拖动，逐板块阅读');
  return true;
}

/** The names of the stored pictures. */
async function storeCards(scope: ProjectScope): Promise<Map<string, string>> {
  const names = new Map<string, string>();
  for (const [key, card] of Object.entries(GUIDE_CARDS)) {
    const picture = await (key === 'cover' ? coverCard : infoCard)(card);
    if (!scope.isOpen()) throw new Error('说明书已关闭');
    names.set(key, (await saveProjectImageDataURL(picture)).name);
  }
  return names;
}

function recordsOf(pictures: ReadonlyMap<string, string>): [GuideKey, Omit<NodeRecord, 'id'>][] {
  const cards = Object.entries(GUIDE_CARDS).map(([key, { title }]) => [
    key,
    { type: 'image', src: pictures.get(key), label: title },
  ]);
  const createdAt = Date.now();
  const notes = Object.entries(GUIDE_NOTES).map(([key, { title, text }]) => [
    key,
    { type: 'note', title, text: text.join('\n'), noteKind: 'record', status: 'open', createdAt },
  ]);
  const nodes = Object.entries(clonePlain(GUIDE_NODES)).map(([key, record]) => [key, record]);
  return [...cards, ...notes, ...nodes] as [GuideKey, Omit<NodeRecord, 'id'>][];
}

function arrange(made: ReadonlyMap<GuideKey, CanvasNode>): void {
  const sizeOf = (key: GuideKey) => {
    const node = made.get(key);
    return node ? fastVisualNodeRect(node) : { width: 620, height: 408 };
  };
  for (const [key, place] of guideLayout(sizeOf)) made.get(key)?.position(place);
}
