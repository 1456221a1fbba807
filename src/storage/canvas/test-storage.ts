import Konva from 'konva';
import { startGraph } from '../../canvas/graph/start-graph';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { type NodeKind, registerNodeKind } from '../../canvas/stage/node-kinds';
import { nodes } from '../../canvas/stage/node-list';
import { layers } from '../../canvas/stage/stage';
import { openTestCanvas } from '../../canvas/stage/test-canvas';
import type { CanvasDiff, CanvasState, EdgeRecord, NodeRecord } from '../../contract/canvas-state';
import { failureText } from '../../contract/plain';
import type { ProjectRecord } from '../../contract/projects';
import { inOrder, type OrderChange } from '../../contract/record-order';
import type { Messages } from '../../contract/requests';
import { answerSync } from '../../shell/test-desktop';
import { startStorage } from '../start-storage';

/** For tests: a main process that keeps canvases in memory, and is as slow and unreliable as a test wants. */
interface FakeDesktop {
  /** What is on the disk, by project folder. */
  disk: Map<string, CanvasState>;
  /** The names of the requests that came, in order. */
  asked: string[];
  /** Runs before a request is carried out: it can wait, fail, or answer in its place. */
  before(name: string, projectPath: string): unknown;
  /** Runs once a request has been carried out, before the window hears of it. */
  after(name: string, projectPath: string): unknown;
}

/** The page and the canvas with storage at work. Nodes of the kind `image` are plain cards. */
export function openTestStorage(): FakeDesktop {
  const desktop = fakeDesktop();
  openTestCanvas();
  document.body.insertAdjacentHTML(
    'beforeend',
    `<aside id="side-left"></aside><div id="screen-app"><button id="btn-welcome"></button><div id="project-tabs"></div></div>
    <span id="st-save"></span><span id="st-count"></span><div id="canvas-empty"></div><div id="canvas-noproject"></div>`,
  );
  registerNodeKind(cardKind);
  startGraph();
  startStorage();
  return desktop;
}

export function projectOf(name: string): ProjectRecord {
  return { id: name, name, path: `/projects/${name}`, createdAt: 1, lastOpened: 1 };
}

export function canvasOf(nodes: NodeRecord[], edges: EdgeRecord[] = []): CanvasState {
  return { version: 3, rooms: {}, materials: {}, stage: { x: 0, y: 0, scale: 1 }, edges, nodes };
}

export function card(id: string, x = 0): NodeRecord {
  return { id, type: 'image', x };
}

/** Puts a new card on the canvas, as the user does. */
export function putCard(id: string): CanvasNode {
  return cardKind.build(card(id), { deferMedia: true }) as CanvasNode;
}

export function removeCard(id: string): void {
  const place = nodes.findIndex((entry) => entry.id === id);
  for (const { sceneNode } of nodes.splice(place, 1)) sceneNode.destroy();
}

/** A wait that the test ends. */
export function gate(): { wait: Promise<void>; open(): void } {
  let open = () => {};
  const wait = new Promise<void>((resolve) => {
    open = resolve;
  });
  return { wait, open };
}

const cardKind: NodeKind = {
  type: 'image',
  build({ id, type, x }) {
    if (typeof x !== 'number') throw new Error('a card without a place');
    const node = Object.assign(new Konva.Rect({ x, width: 10, height: 10 }), { vdId: id, vdType: type });
    layers().main.add(node);
    nodes.push({ id, type, sceneNode: node });
    return node;
  },
  write: (node) => card(node.vdId, node.x()),
};

function fakeDesktop(): FakeDesktop {
  const desktop: FakeDesktop = { disk: new Map(), asked: [], before: () => {}, after: () => {} };
  const keptTabs = new Map<unknown, string>();
  window.desktop = {
    async request(wanted, payload) {
      // A project that is read ahead is loaded like any other, only later.
      const name = wanted === 'canvas:readAhead' ? 'canvas:load' : wanted;
      // What is sent is copied at once, as between two processes.
      const sent = structuredClone(payload);
      const path =
        typeof sent === 'string' ? sent : ((sent as { projectPath?: string } | undefined)?.projectPath ?? '');
      desktop.asked.push(name);
      try {
        const answer =
          (await desktop.before(name, path)) ??
          (name === 'project:keptTabs'
            ? keptTabs.get(sent)
            : carryOut(desktop.disk, name, path, (sent ?? {}) as CanvasRequest));
        await desktop.after(name, path);
        return { answer: structuredClone(answer) };
      } catch (failure) {
        return { failure: failureText(failure) };
      }
    },
    requestSync: answerSync,
    tell(name, message) {
      if (name !== 'project:keepTabs') return;
      const { accountId, text } = message as Messages['project:keepTabs'];
      keptTabs.set(accountId, text);
    },
    listen: () => () => {},
  };
  return desktop;
}

interface CanvasRequest {
  diff?: CanvasDiff;
  fullState?: CanvasState;
  revision?: number;
  replaces?: boolean;
}

/** By state: another one on the disk has another number. */
const revisions = new WeakMap<CanvasState, number>();
let count = 0;

function revisionOf(state: CanvasState): number {
  const revision = revisions.get(state) ?? ++count;
  revisions.set(state, revision);
  return revision;
}

function carryOut(disk: FakeDesktop['disk'], name: string, path: string, sent: CanvasRequest): unknown {
  const { diff, fullState, revision, replaces } = sent;
  const old = disk.get(path);
  if (name === 'canvas:apiVersion') return 2;
  if (name === 'canvas:load') {
    if (!old) return { ok: false, state: null, source: 'none', projectId: '' };
    const revision = revisionOf(old);
    return { ok: true, state: old, projectId: '', source: 'cache', journalOps: 0, journalWarning: '', revision };
  }
  if (name === 'canvas:isCurrent') return !!old && revisionOf(old) === revision;
  if (name !== 'canvas:saveDiff') return undefined;
  const kept = replaces && { replaced: true };
  if (fullState) {
    disk.set(path, fullState);
    return { ok: true, mode: 'full', bytes: 1, revision: revisionOf(fullState), ...kept };
  }
  if (!old || !diff) return { ok: false, msg: '缺少可用的基础存档，请执行完整保存' };
  const changed = {
    ...old,
    ...diff.meta,
    nodes: replaced(old.nodes, diff.nodeDeletes, diff.nodeUpserts, diff.nodeOrder),
    edges: replaced(old.edges, diff.edgeDeletes, diff.edgeUpserts, diff.edgeOrder),
  };
  disk.set(path, changed);
  return {
    ok: true,
    mode: 'diff',
    bytes: 1,
    journalOps: 1,
    revision: revisionOf(changed),
    ...kept,
  };
}

function replaced<Item extends { id: string }>(
  old: Item[],
  deletes: string[],
  upserts: Item[],
  order: OrderChange = [],
): Item[] {
  const records = new Map(old.map((record) => [record.id, record]));
  for (const id of deletes) records.delete(id);
  for (const record of upserts) records.set(record.id, record);
  return [...inOrder(records, order).values()];
}
