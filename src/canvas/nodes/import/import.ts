import { html } from 'lit-html';
import { failureText } from '../../../contract/plain';
import { request } from '../../../desktop/seam';
import { logBoot } from '../../../shell/boot-log';
import { registerRailButton } from '../../../shell/chrome/rail';
import { registerSaveBeforeExit, registerUnsaved } from '../../../shell/leaving';
import { registerShortcut } from '../../../shell/settings/shortcuts';
import { afterMutation } from '../../engine/after-mutation';
import { registerCommand } from '../../engine/input/commands';
import { canvasHasKeys } from '../../engine/input/input';
import { nodes } from '../../engine/node-list';
import { type ProjectScope, projectScope } from '../../engine/project-scope';
import { say } from '../../engine/say';
import { mount, stage, wrap } from '../../engine/stage';
import { centerWorld, clientToWorld, placeNode } from '../../engine/view/view';
import { prepareNewImage } from '../image/add-image';
import type { ImageNode } from '../image/image-node';
import { recordCreation } from '../removal';
import { arrangeRow } from './arrange-row';

/** A picture on its way to the canvas. */
interface Incoming {
  /** What the user knows the file by. */
  name: string;
  /** Its label on the canvas, where it has one of its own. */
  label?: string;
  read(): string | Promise<string>;
}

interface Point {
  x: number;
  y: number;
}

/** The imports that are under way, with the names of their projects. */
const underWay = new Map<Promise<void>, string>();

/** Pictures come onto the canvas from dropped files, from the clipboard and through the import dialog. */
export function startImport(): void {
  document.addEventListener('dragover', acceptDrag);
  document.addEventListener('drop', importDropped);
  document.addEventListener('paste', importPasted);
  registerCommand({ id: 'import', label: '导入图片…', keys: ['Ctrl+O'], run: importFromDialog });
  registerShortcut({ place: 8, action: '导入图片', keys: html`<kbd>Ctrl</kbd>+<kbd>O</kbd>` });
  registerRailButton({
    id: 'import',
    place: 20,
    tip: '导入图片 · Ctrl+O',
    icon: 'import',
    keys: 'Control+O',
    run: importFromDialog,
  });
  // What has been dropped and not yet stored is unsaved, too: a save before the exit waits for it.
  registerUnsaved(() => [...underWay.values()]);
  registerSaveBeforeExit(() => Promise.all(underWay.keys()).then(() => true));
}

/** Lets the user choose picture files and puts them in the middle of the view. */
export async function importFromDialog(): Promise<void> {
  const scope = projectScope();
  if (!scope) {
    say('请先打开项目', true);
    return;
  }
  const chosen = await request('dialog:importImages');
  if (!scope.isOpen() || !chosen.length) return;
  const first = nodes.filter(({ type }) => type === 'image').length + 1;
  await importPictures(
    chosen.map(({ name, dataURL }, index) => ({ name, label: `参考图 ${first + index}`, read: () => dataURL })),
  );
}

async function importPictures(pictures: readonly Incoming[], at?: Point): Promise<void> {
  const scope = projectScope();
  if (!scope) {
    say('请先打开项目', true);
    return;
  }
  const coming = bringIn(scope, pictures, at);
  underWay.set(coming, scope.project.name);
  await coming.finally(() => underWay.delete(coming));
}

/**
 * Puts the pictures on the canvas in their order and lays them side by side. One that fails is reported by its
 * name and keeps no other from coming. All of them are one undo step.
 */
async function bringIn(scope: ProjectScope, pictures: readonly Incoming[], at?: Point): Promise<void> {
  /** Each picture with the place where it was put. */
  const made = new Map<ImageNode, Point>();
  const begin = (picture?: Incoming) => {
    const coming = picture && prepare(scope, picture);
    // Its failure is told when its turn comes.
    coming?.catch(() => {});
    return coming;
  };
  let next = begin(pictures[0]);
  for (const [place, { name }] of pictures.entries()) {
    const coming = next;
    // While one picture is decoded, the one after it is stored.
    next = begin(pictures[place + 1]);
    try {
      const build = await coming;
      const node = build?.();
      if (!scope.isOpen()) return;
      if (!node) continue;
      const [start] = made.values();
      if (start) node.position(start);
      else putFirst(node, at);
      made.set(node, node.position());
      arrangeUntouched(made, pictures.length > 3);
      // Each picture is seen, and saved, as soon as it is there.
      afterMutation();
    } catch (failure) {
      say(`${name}：${failureText(failure, '图片无法导入')}`, true);
    }
  }
  if (!made.size) return;
  arrangeUntouched(made, made.size > 3);
  recordCreation(Array.from(made.keys(), (node) => node.vdId));
  afterMutation(made.size > 1 ? `已导入 ${made.size} 张并排开展开` : '图片已导入');
}

/** Stores and decodes a picture; the answer makes its node. Null when it is refused or has come too late. */
async function prepare(scope: ProjectScope, { name, label, read }: Incoming): Promise<(() => ImageNode | null) | null> {
  const dataURL = await read();
  return scope.isOpen() ? prepareNewImage(dataURL, label, (reason) => say(`${name}：${reason}`, true)) : null;
}

function putFirst(node: ImageNode, at: Point | undefined): void {
  const [x, y] = at ? [at.x, at.y] : centerWorld();
  placeNode(node, x, y);
}

/** Lays side by side what the user has not taken elsewhere, or away, while other pictures were still coming. */
function arrangeUntouched(made: Map<ImageNode, Point>, inColumns: boolean): void {
  const untouched = [...made.keys()].filter((node) => {
    const place = made.get(node);
    return node.getStage() && node.x() === place?.x && node.y() === place.y;
  });
  arrangeRow(untouched, inColumns);
  for (const node of untouched) made.set(node, node.position());
}

function acceptDrag(event: DragEvent): void {
  if (!isOverCanvas(event) || !event.dataTransfer) return;
  event.preventDefault();
  event.dataTransfer.dropEffect = 'copy';
}

function importDropped(event: DragEvent): void {
  if (!isOverCanvas(event)) return;
  event.preventDefault();
  const files = [...(event.dataTransfer?.files ?? [])];
  const count = files.filter(isPicture).length;
  logBoot(`drop 事件：${count} 个文件`);
  if (projectScope() && !count) {
    say('未识别到图片文件');
    return;
  }
  void importPictures(
    files.map((file) => ({ name: file.name, read: () => readPicture(file) })),
    clientToWorld(event.clientX, event.clientY),
  );
}

function importPasted(event: ClipboardEvent): void {
  // The clipboard can be read only now; its files stay readable.
  const pictures = [...(event.clipboardData?.files ?? [])].filter(isPicture);
  if (!pictures.length || !canvasHasKeys()) return;
  event.preventDefault();
  void importPictures(
    pictures.map((file) => {
      const label = file.name.replace(/\.[^.]*$/, '') || '粘贴图片';
      return { name: file.name || label, label, read: () => readPicture(file) };
    }),
    pointerOnCanvas(),
  );
}

/** The world point under the pointer; none while the pointer is elsewhere. */
function pointerOnCanvas(): Point | undefined {
  return mount().matches(':hover') ? (stage().getRelativePointerPosition() ?? undefined) : undefined;
}

function isOverCanvas(event: DragEvent): boolean {
  return event.target instanceof Node && wrap().contains(event.target);
}

function isPicture(file: File): boolean {
  return file.type.startsWith('image/');
}

async function readPicture(file: File): Promise<string> {
  if (!isPicture(file)) throw new Error('不是图片文件');
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(new Error('文件无法读取', { cause: reader.error }));
    reader.readAsDataURL(file);
  });
}
