import type { NodeRecord } from '../contract/canvas-state';
import { answerSync } from '../shell/test-desktop';
import { startGraph } from './graph/start-graph';
import { refreshCanvas } from './stage/after-mutation';
import type { CanvasNode } from './stage/canvas-node';
import { clearScene } from './stage/clearing';
import { emptyHistory } from './stage/history/history';
import { dataURLOf } from './stage/media/test-photographs';
import { nodeKind } from './stage/node-kinds';
import { nodeById } from './stage/node-list';
import { changeProject } from './stage/project-scope';
import { openTestCanvas } from './stage/test-canvas';
import { setView } from './stage/view/view';
import { startNodes } from './start-nodes';

/** For tests: what the main process answers to a request, by the request's name. */
export type Answers = Record<string, (payload: never) => unknown>;

/** For tests: stores a picture under its own data URL, where the page finds it again. */
export function storePicture({ dataURL }: { dataURL: string }): unknown {
  return { ok: true, name: dataURL, w: 1, h: 1 };
}

/**
 * For tests: the canvas with its nodes, in an open project. Every picture can be stored, unless `answers` say otherwise;
 * `img:write` answers for those that come as files, too.
 */
export function openTestNodes(answers: Answers = {}): Answers {
  const all: Answers = {
    'img:write': storePicture,
    'clipboard:read': () => ({ formats: [], dataURL: '', mark: '' }),
    ...answers,
  };
  const { fetch } = window;
  window.fetch = async (address, options) => {
    if (!String(address).startsWith('uploads/') || !(options?.body instanceof Blob)) return fetch(address, options);
    const dataURL = await dataURLOf(options.body);
    return Response.json(await all['img:write']?.({ dataURL } as never));
  };
  window.desktop = {
    request: async (name, payload) => ({ answer: await all[name]?.(payload as never) }),
    requestSync: answerSync,
    tell: () => {},
    listen: () => () => {},
  };
  openTestCanvas();
  startGraph();
  startNodes();
  openProject('别墅');
  return all;
}

export function openProject(name: string): void {
  changeProject({ id: name, name, path: `/projects/${name}`, createdAt: 1, lastOpened: 1 });
}

/** For tests: an empty project seen from some way off, without messages or undo steps of the test before. */
export function openFreshProject(): void {
  clearScene();
  emptyHistory();
  openProject('别墅');
  setView({ x: 0, y: 0, scale: 0.25 });
  document.getElementById('toasts')?.replaceChildren();
}

/** For tests: a node on the canvas, as it comes there from its record. */
export async function putNode(record: NodeRecord): Promise<CanvasNode> {
  await nodeKind(record.type)?.build(record, { deferMedia: true });
  refreshCanvas();
  const node = nodeById(record.id);
  if (!node) throw new Error(`${record.id} is not on the canvas`);
  return node;
}

/** For tests: a picture of one colour as a data URL. */
export function pictureURL(width: number, height: number, color = '#7a8c99'): string {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext('2d');
  if (context) {
    context.fillStyle = color;
    context.fillRect(0, 0, width, height);
  }
  return canvas.toDataURL();
}

export { toasts } from '../shell/test-desktop';
