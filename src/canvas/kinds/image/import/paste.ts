import { fileTitle } from '../../../../contract/file-names';
import type { ClipboardContent } from '../../../../contract/requests';
import { request } from '../../../../desktop/seam';
import { canvasHasKeys } from '../../../../shell/keys/keyboard';
import { isPressed } from '../../../../shell/keys/pressed';
import { setSelection } from '../../../editing/selection/selection';
import { givePictures, type PictureTarget, pictureTargetAt } from '../../../editing/taking/picture-targets';
import { arriving } from '../../../stage/arrivals';
import type { Incoming } from '../../../stage/media/new-pictures';
import { type ProjectScope, projectScope, requireProject } from '../../../stage/project-scope';
import { say } from '../../../stage/say';
import { mount, stage } from '../../../stage/stage';
import type { Point } from '../../../stage/view/view';
import type { ImageNode } from '../image-node';
import { clipboardImageFileList, isReadable } from '../picture-files';
import { bringPictures } from './batch';

/** After the canvas has pasted its own copies, the page's paste event of the same key press means nothing more. */
const SAME_KEY_PRESS = 600;

/** How long after Ctrl+V the page's paste event has come, if it comes. */
const PASTE_EVENT_WITHIN = 320;

const FROM_CLIPBOARD = '粘贴图片';

/** What the browser calls a picture that comes from no file. */
const UNNAMED = 'image.png';

/** Forms of clipboard content that can hold a picture, or lead to one. */
const PICTURE_FORMAT = /image|uri-list|files|bitmap/i;

let internalPasteAt = Number.NEGATIVE_INFINITY;
let lastPasteEventAt = Number.NEGATIVE_INFINITY;

/** Pictures come from the system's clipboard with the page's own paste event, which alone brings copied files. */
export function startPaste(): void {
  document.addEventListener('paste', (event) => onItsWay(takePaste(event)));
  // After the canvas's commands, which may have pasted something of their own.
  addEventListener('keydown', (event) => {
    if (!isPressed('Ctrl+V', event) || event.defaultPrevented || !canvasHasKeys()) return;
    if (event.repeat) {
      // The page would paste again and again while the keys are held.
      event.preventDefault();
      return;
    }
    const pressedAt = performance.now();
    setTimeout(() => lastPasteEventAt < pressedAt && onItsWay(pasteBitmap()), PASTE_EVENT_WITHIN);
  });
}

/** Copies of the canvas's own, for which a picture on the system's clipboard can stand. */
interface OwnCopies {
  /** Whether they are what was copied last, for certain: nobody waits for the system's clipboard then. */
  areLast(): boolean;
  /** Known by it, the picture that stands for them stays where it is. */
  mark(): string;
  /** Whether they are what was copied last. */
  areMeant(content: ClipboardContent): boolean;
  paste(at?: Point): Promise<void>;
}

/**
 * Puts what was copied last at a point of the canvas, or under the pointer. Copied files come with the page's own paste event
 * only.
 */
export async function pasteFromClipboard(at: Point | undefined, own: OwnCopies): Promise<void> {
  const scope = requireProject();
  // It is on its way into the project from the first step on.
  if (scope) await arriving(scope, readAndPaste(scope, at, own));
}

async function readAndPaste(scope: ProjectScope, at: Point | undefined, own: OwnCopies): Promise<void> {
  internalPasteAt = performance.now();
  const pointer = pointerOnCanvas();
  if (own.areLast()) {
    await own.paste(at ?? pointer);
    return;
  }
  const content = await request('clipboard:read', own.mark());
  if (!scope.isOpen()) return;
  if (own.areMeant(content)) {
    await own.paste(at ?? pointer);
    return;
  }
  if (content.dataURL) {
    await pasteSystemImages([bitmap(content.dataURL)], pointer, at);
    return;
  }
  const isPicture = content.formats.some(holdsPicture);
  if (isPicture) internalPasteAt = Number.NEGATIVE_INFINITY;
  if (!isPicture || !(await request('clipboard:paste'))) say('剪贴板里没有图片');
}

/**
 * Puts pictures from the system's clipboard at a point, where the pointer was, or beside what is in view. The zone of a panel
 * that the user points at takes them instead.
 */
async function pasteSystemImages(pictures: readonly Incoming[], pointer?: Point, at?: Point): Promise<void> {
  const zone = at ? undefined : zoneInUse();
  if (zone) {
    await givePictures(zone, { nodes: [], incoming: pictures }, '粘贴失败：');
    return;
  }
  const made: ImageNode[] = [];
  await bringPictures(pictures, {
    at: () => at ?? pointer,
    isApart: true,
    step: FROM_CLIPBOARD,
    done: (made) => `已粘贴 ${made} 张`,
    failed: '粘贴失败：',
    made: (node) => made.push(node),
  });
  // What the next key does, it does to what has just come.
  const present = made.filter((node) => node.getStage());
  if (present.length > 0) setSelection(present);
}

/** What is still being read from the clipboard is on its way into the open project already. */
function onItsWay(pasting: Promise<void>): void {
  const scope = projectScope();
  if (scope) void arriving(scope, pasting);
}

async function takePaste(event: ClipboardEvent): Promise<void> {
  lastPasteEventAt = performance.now();
  if (!canvasHasKeys() || lastPasteEventAt - internalPasteAt < SAME_KEY_PRESS) return;
  const scope = projectScope();
  const pointer = pointerOnCanvas();
  // The clipboard can be read only now; its files stay readable.
  const files = pictureFiles(event.clipboardData);
  if (files.length) event.preventDefault();
  const readable = await Promise.all(files.map(isReadable));
  if (scope !== projectScope()) return;
  if (readable.includes(true)) {
    await pasteSystemImages(files.map(labelled), pointer);
    return;
  }
  const { formats, dataURL } = await request('clipboard:read', '');
  if (scope !== projectScope()) return;
  if (dataURL) await pasteSystemImages([bitmap(dataURL)], pointer);
  else if (files.length) say('剪贴板里的图片读取失败，请重试或改用「导入图片」', true);
  else if (formats.some(holdsPicture)) {
    say('剪贴板里只有文件路径，读不到图像内容。可在截图软件里改复制方式，或关闭微信输入法的剪贴板同步后重试', true);
  }
}

async function pasteBitmap(): Promise<void> {
  const scope = projectScope();
  const pointer = pointerOnCanvas();
  const { dataURL } = await request('clipboard:read', '');
  if (dataURL && scope === projectScope()) await pasteSystemImages([bitmap(dataURL)], pointer);
}

function pictureFiles(clipboard: DataTransfer | null): File[] {
  const files = clipboardImageFileList(clipboard?.files ?? []);
  if (files.length) return files;
  return [...(clipboard?.items ?? [])]
    .filter(({ kind, type }) => kind === 'file' && type.startsWith('image/'))
    .flatMap((item) => item.getAsFile() ?? []);
}

function holdsPicture(format: string): boolean {
  return PICTURE_FORMAT.test(format);
}

function bitmap(dataURL: string): Incoming {
  return { label: () => FROM_CLIPBOARD, picture: dataURL };
}

function labelled(file: File): Incoming {
  if (file.name === UNNAMED) return { label: () => FROM_CLIPBOARD, picture: file };
  return { fileName: file.name, label: () => fileTitle(file.name) || FROM_CLIPBOARD, picture: file };
}

/** The zone for pictures that has the focus or, without one, lies under the pointer. */
function zoneInUse(): PictureTarget | undefined {
  const [focused, hovered] = [':focus-within', ':hover'].map((use) =>
    document.querySelector(`[data-picture-zone]${use}`),
  );
  const zone = focused ?? hovered;
  return zone ? pictureTargetAt({ x: 0, y: 0 }, zone) : undefined;
}

/** The world point under the pointer; none while the pointer is elsewhere. */
function pointerOnCanvas(): Point | undefined {
  return mount().matches(':hover') ? (stage().getRelativePointerPosition() ?? undefined) : undefined;
}
