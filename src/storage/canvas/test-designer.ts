import fc from 'fast-check';
import Konva from 'konva';
import { KIND_TRAITS } from '../../canvas/cards/kind-traits';
import { number } from '../../canvas/cards/record-fields';
import { arrangeCanvas } from '../../canvas/editing/arranging/arrange';
import { connectAll } from '../../canvas/editing/connecting/pairs';
import { beginCreationCapture, commitCreationCapture } from '../../canvas/editing/history/creation';
import { captureNodeGeometry, pushGeometryCommand } from '../../canvas/editing/history/geometry';
import { setSelection } from '../../canvas/editing/selection/selection';
import { connectCanvasImages, removeEdges } from '../../canvas/graph/edge-changes';
import { edgesOnCanvas } from '../../canvas/graph/edges/edges-on-canvas';
import { pointAlong } from '../../canvas/graph/edges/routes';
import { connect } from '../../canvas/graph/open-graph';
import { graphPortPoint } from '../../canvas/graph/ports/ports';
import { renameNode } from '../../canvas/kinds/image/rename';
import { addNote } from '../../canvas/kinds/note/add-note';
import { tickTask } from '../../canvas/kinds/note/note-changes';
import { editNote } from '../../canvas/kinds/note/note-editor';
import { isNote, NOTE_KIND_NAMES } from '../../canvas/kinds/note/note-node';
import { afterMutation } from '../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { hideCtx } from '../../canvas/stage/menu/menu';
import { type NodeKind, registerNodeKind } from '../../canvas/stage/node-kinds';
import { canvasNodes, nodes } from '../../canvas/stage/node-list';
import { projectScope } from '../../canvas/stage/project-scope';
import { selection } from '../../canvas/stage/selection';
import { layers, transformer } from '../../canvas/stage/stage';
import { visualNodeRect } from '../../canvas/stage/view/boxes';
import { fitView } from '../../canvas/stage/view/fitting';
import { clientToWorld, type Point, shownView } from '../../canvas/stage/view/view';
import { startNodes } from '../../canvas/start-nodes';
import { hands } from '../../canvas/test-hands';
import { pictureURL } from '../../canvas/test-nodes';
import type { ProjectRecord } from '../../contract/projects';
import { isWorkedOn } from '../../shell/lasting-work';
import { whole } from './test-content';
import { openRealDisk, type RealDisk } from './test-real-disk';
import { openTestStorage } from './test-storage';
import { isBusy } from './turns';

const WAITS = ['to the end', 'a little', 'not'] as const;

/** For tests: one thing that a designer does. */
interface Deed {
  do: string;
  /** Both choose among the nodes and places that there are. */
  at: number;
  by: number;
  /** Whether the designer sees what comes of it before the next one, or only some of it. */
  waits: (typeof WAITS)[number];
}

/** What a designer has to choose from. */
interface Choice {
  node: CanvasNode | undefined;
  other: CanvasNode | undefined;
  /** On the page, over the canvas. */
  place: Point;
  /** From 0 to 9. */
  by: number;
}

/** How long a test tries sequences, and how long altogether when one has failed, to find the shortest that does. */
const TIME = 10_000;
const TIME_TO_SHRINK = 60_000;

/** Files of the designer's own, outside of the application. */
let pictures: readonly File[] = [];

const PORTS = ['structure', 'style', 'source', 'params', undefined];

/** Each is done with the keys and the pointer, where there is a way for them yet. */
const DEEDS: Record<string, (choice: Choice) => unknown> = {
  drop: ({ place, by }) => hands.drop(pictures.slice(by % 3), place),
  'paste pictures': ({ by }) => hands.pasteFiles(pictures.slice(by % 3)),
  click: ({ node }) => node && hands.click(middle(node)),
  'click with Ctrl': ({ node }) => node && hands.click(middle(node), { ctrlKey: true }),
  'select all': () => hands.press('Ctrl+a'),
  'select some'({ node, by }) {
    const first = nodes.findIndex(({ sceneNode }) => sceneNode === node);
    setSelection(nodes.slice(first, first + by + 2).map(({ sceneNode }) => sceneNode));
  },
  frame: ({ place }) => hands.drag({ x: 790, y: 590 }, place),
  drag: ({ node, place }) => node && hands.drag(middle(node), place),
  'drag with Alt': ({ node, place }) => node && hands.drag(middle(node), place, { altKey: true }),
  resize({ by }) {
    const corner = transformer().findOne('.bottom-right')?.getAbsolutePosition();
    if (corner && selection().length) hands.drag(corner, { x: corner.x + 10 * by - 30, y: corner.y + 10 * by - 30 });
  },
  turn({ node, by }) {
    if (!node) return;
    const before = captureNodeGeometry(node);
    node.rotation(by * 10);
    if (pushGeometryCommand([before], [captureNodeGeometry(node)])) afterMutation();
  },
  connect({ node, other, by }) {
    const capture = beginCreationCapture();
    try {
      connect({ from: node?.vdId, to: other?.vdId, port: PORTS[by % PORTS.length] });
    } catch {
      // The graph refuses what does not fit.
    }
    commitCreationCapture(capture);
    afterMutation();
  },
  'connect the selection': ({ node, by }) =>
    node && connectAll({ nodes: selection(), side: by % 2 ? 'in' : 'out' }, node),
  /** As a panel's inputs are filled: a new picture can take the place of another. */
  feed({ node, other, by }) {
    try {
      if (node && other) connectCanvasImages([node, ...selection()], other, by % 2 ? 'style' : 'structure');
    } catch {
      // Nothing of it fits.
    }
    afterMutation();
  },
  disconnect({ node }) {
    removeEdges(({ from, to }) => [from, to].includes(node?.vdId ?? ''));
    afterMutation();
  },
  'draw an edge'({ node, other }) {
    if (node && other) hands.drag(onPage(graphPortPoint(node, 'out')), onPage(graphPortPoint(other, 'in')));
    // One that leads to nowhere may offer nodes; these come by other ways here.
    hideCtx();
  },
  'click an edge'({ by }) {
    const edges = edgesOnCanvas();
    const edge = edges[by % edges.length];
    if (edge) hands.click(onPage(pointAlong(edge.route, 0.5)));
  },
  merge: () => hands.press('q'),
  arrange: ({ by }) => hands.press(['f', 'ArrowUp', 'ArrowLeft'][by % 3] ?? ''),
  'arrange all': arrangeCanvas,
  cut: ({ place }) => hands.cut({ x: place.x, y: 5 }, { x: place.x, y: 590 }),
  note: ({ place }) => void addNote(clientToWorld(place.x, place.y)),
  write({ node, by }) {
    const note = isNote(node) ? node : canvasNodes().findLast(isNote);
    if (!note) return;
    editNote(note);
    fillIn({ text: '量窗洞\n选窗帘\n'.repeat(by % 4), kind: NOTE_KIND_NAMES[by % 3] ?? '', title: `第 ${by} 次` });
  },
  tick: ({ node, by }) => isNote(node) && node.vdNoteKind === 'todo' && node.vdText && tickTask(node, by % 2),
  rename({ node, by }) {
    if (!node || isNote(node)) return;
    renameNode(node);
    fillIn({ label: `图 ${by}` });
  },
  delete: () => hands.press('Delete'),
  duplicate: () => hands.press('Ctrl+d'),
  copy: () => hands.press('Ctrl+c'),
  paste: () => hands.press('Ctrl+v'),
  undo: () => hands.press('Ctrl+z'),
  redo: () => hands.press('Ctrl+y'),
  save: () => hands.press('Ctrl+s'),
  'see all': fitView,
};

/** A node with inputs of several types, as later kinds have them. */
const generatorKind: NodeKind = {
  ...KIND_TRAITS.generator,
  type: 'generator',
  build({ id, type, x, y, rotation = 0, sx = 1, sy = 1, stack }) {
    if (typeof x !== 'number') throw new Error('a card without a place');
    const card = new Konva.Rect({ x, y, rotation, scaleX: sx, scaleY: sy, width: 400, height: 400 });
    const node = Object.assign(card, { vdId: id, vdType: type, vdStack: number(stack) });
    layers().main.add(node);
    nodes.push({ id, type, sceneNode: node });
    return node;
  },
  write(node) {
    const { id, x, y, scaleX: sx, scaleY: sy, rotation } = captureNodeGeometry(node);
    return { id, type: 'generator', x: whole(x), y: whole(y), rotation: whole(rotation), sx, sy, stack: node.vdStack };
  },
};

/** For tests: the canvas with everything that a designer uses there, and a real disk behind it. */
export async function openDesigner(): Promise<RealDisk> {
  openTestStorage();
  startNodes();
  registerNodeKind(generatorKind);
  // Nobody looks, and drawing takes most of the time.
  document.body.style.opacity = '0';
  pictures = await Promise.all(
    [30, 20, 10].map(async (width) => {
      const picture = await fetch(pictureURL(width, 20));
      return new File([await picture.blob()], `${width}.png`, { type: 'image/png' });
    }),
  );
  return openRealDisk();
}

/** For tests: things that a designer does, one after the other, and more that the test does itself. */
export function deeds(...more: string[]): fc.Arbitrary<Deed[]> {
  return deedsAmong([...Object.keys(DEEDS), 'undo', 'undo', 'redo', 'connect', ...more], 30);
}

/** For tests: nothing but these things, one after the other. */
export function deedsAmong(names: readonly string[], maxLength: number): fc.Arbitrary<Deed[]> {
  const deed = { do: fc.constantFrom(...names), at: fc.nat(9), by: fc.nat(9), waits: fc.constantFrom(...WAITS) };
  return fc.array(fc.record(deed, { noNullPrototype: true }), { maxLength, size: 'max' });
}

/**
 * For tests: tries as many cases as there is time for. Each comes to its end: cut off, it would go on during the next test.
 */
export async function tryMany<Case>(cases: fc.Arbitrary<Case>, run: (each: Case) => Promise<void>): Promise<void> {
  const start = performance.now();
  let time = TIME;
  const property = fc.asyncProperty(cases, async (each) => {
    if (performance.now() - start > time) return;
    try {
      await run(each);
    } catch (failure) {
      time = TIME_TO_SHRINK;
      throw failure;
    }
  });
  await fc.assert(property, { numRuns: 100, interruptAfterTimeLimit: undefined });
}

/** For tests: does one of them. The next one can come while pictures are still on their way. */
export async function act({ do: name, at, by, waits }: Deed, project: ProjectRecord): Promise<void> {
  const [node, other] = [at, by].map((place) => nodes[place % nodes.length]?.sceneNode);
  DEEDS[name]?.({ node, other, place: { x: 50 + at * 70, y: 50 + by * 50 }, by });
  await nextTask();
  if (waits === 'a little') await new Promise((resolve) => setTimeout(resolve, 10 + 5 * by));
  if (waits === 'to the end') await rest(project);
}

/** For tests: waits until nothing is under way any more. */
export async function rest({ path }: ProjectRecord): Promise<void> {
  for (let quiet = 0; quiet < 2; quiet += 1) {
    await nextTask();
    if (!isWorkedOn(projectScope()) && !isBusy(path)) continue;
    quiet = -1;
    await new Promise((resolve) => setTimeout(resolve));
  }
}

/** Writes into the fields of the open panel, and saves them. */
function fillIn(values: Record<string, string>): void {
  const form = document.querySelector<HTMLFormElement>('.note-edit');
  for (const [name, value] of Object.entries(values)) {
    const field = form?.elements.namedItem(name);
    if (field && 'value' in field) field.value = value;
  }
  form?.requestSubmit();
}

function middle(node: CanvasNode): Point {
  const { x, y, width, height } = visualNodeRect(node);
  return onPage({ x: x + width / 2, y: y + height / 2 });
}

function onPage(world: Point): Point {
  const { x, y, scale } = shownView();
  return { x: x + world.x * scale, y: y + world.y * scale };
}

/** The keys, the pointer and whatever else waits have their turn. */
function nextTask(): Promise<unknown> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = resolve;
    port2.postMessage(null);
  });
}
