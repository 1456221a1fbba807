import type { NodeRecord } from '../../../contract/canvas-state';
import { asRecord, clonePlain, failureText } from '../../../contract/plain';
import type { ClipboardContent } from '../../../contract/requests';
import { request } from '../../../desktop/seam';
import { text } from '../../cards/record-fields';
import { connectWithMaker, instantiateNodeRecord } from '../../editing/copies/templates';
import { addToCapture, beginCreationCapture, commitCreationCapture } from '../../editing/history/creation';
import { setSelection } from '../../editing/selection/selection';
import { afterMutation } from '../../stage/after-mutation';
import { arriving } from '../../stage/arrivals';
import type { CanvasNode } from '../../stage/canvas-node';
import { copiedImageId } from '../../stage/image-ids';
import { originalOutputDataURL } from '../../stage/media/outputs';
import { isStoredPicture } from '../../stage/media/pictures';
import { rememberThumbs } from '../../stage/media/runtimes';
import { presentNode } from '../../stage/merged-nodes';
import { nodeKind } from '../../stage/node-kinds';
import { type ProjectScope, projectScope, requireProject } from '../../stage/project-scope';
import { say } from '../../stage/say';
import { selection } from '../../stage/selection';
import { raise } from '../../stage/stacking';
import { boundsOf, middleOf } from '../../stage/view/boxes';
import { ownMiddle } from '../../stage/view/free-place';
import { centerWorld, type Point } from '../../stage/view/view';
import { copyImageSrcToClipboard } from './file-actions';
import { isImageNode } from './image-node';
import { pasteFromClipboard } from './import/paste';

/** A copied picture, with the project that its file lies in. */
interface CopiedImage {
  record: NodeRecord;
  /** With what it was made, for other projects. */
  made: Record<string, unknown> | undefined;
  from: ProjectScope;
}

/** Right of and below the middle of the view, in world units. */
const OFFSET = 40;

/** What a picture's record says of other nodes and files of its own project; in another one it means nothing. */
const BOUND_TO_PROJECT = ['source', 'workedOn', 'imageVersions', 'room'];

/** Of how a picture was made, what another one like it can be made with anywhere. All else names nodes and files, too. */
const MADE_WITH = new Set(
  'version designMode engineId model size aspect recipe paramsSnapshot styleName composition whitespace palette'.split(
    ' ',
  ),
);

/** It outlives the project that the pictures come from, but not the account. */
let copied: readonly CopiedImage[] = [];
/** The middle of all that was seen of them there. */
let origin: Point = { x: 0, y: 0 };
/** The mark of the picture that stands for them on the system's clipboard, once it lies there; empty without one. */
let standIn = Promise.resolve('');
let isOnItsWay = false;
/** Whether something else may have been copied since, a text or in another program. */
let isOvertaken = false;

/** Selected text on the page is copied by the page. */
export function hasNodesToCopy(): boolean {
  return selection().some(isImageNode) || (selection().length > 0 && !getSelection()?.toString());
}

export function forgetCopies(): void {
  copied = [];
}

export function noteOtherCopy(): void {
  isOvertaken = true;
}

export function hasCopiedImages(): boolean {
  return copied.length > 0;
}

/** What another project can know of how a picture was made. One that was enlarged or repainted has it from its original. */
function madeWith(node: CanvasNode | undefined, passed: readonly CanvasNode[] = []): CopiedImage['made'] {
  if (!node || !isImageNode(node) || passed.includes(node)) return undefined;
  const made = Object.entries(asRecord(node.vdGenerationContext)).filter(([name]) => MADE_WITH.has(name));
  if (made.length) return Object.fromEntries(clonePlain(made));
  return madeWith(presentNode(node.vdWorkedOnId || node.vdSourceId), [...passed, node]);
}

/** Other programs get the first of them, as it is seen. */
export async function copySelectedImages(): Promise<void> {
  const from = projectScope();
  const images = selection().filter(isImageNode);
  if (!images.length) {
    say('这里只复制图片。要把其他节点带到别的项目，请用「保存为工作流」', true);
    return;
  }
  const { x = 0, y = 0, width = 0, height = 0 } = boundsOf(images) ?? {};
  origin = { x: x + width / 2, y: y + height / 2 };
  copied = images.flatMap((node) => {
    const record = nodeKind(node.vdType)?.write(node);
    return record && from ? [{ record: clonePlain(record), made: madeWith(node), from }] : [];
  });
  isOvertaken = false;
  say(`已复制 ${copied.length} 张图`);
  const mark = putOnClipboard(images[0]);
  standIn = mark;
  isOnItsWay = true;
  await mark;
  if (standIn === mark) isOnItsWay = false;
}

/** Answers its mark there. Of one that cannot be read, nothing lies there, and nothing older. */
async function putOnClipboard(node: CanvasNode | undefined): Promise<string> {
  try {
    return await copyImageSrcToClipboard(await originalOutputDataURL(node));
  } catch (failure) {
    console.warn('[clipboard] a picture cannot be copied', failure);
    await request('clipboard:clear');
    return '';
  }
}

/** Pastes what was copied last, here or in another program, at a point, under the pointer, or near the middle of the view. */
export async function pasteLastCopied(at?: Point): Promise<void> {
  const mark = async () => (copied.length > 0 && isOnItsWay && !isOvertaken ? null : standIn);
  await pasteFromClipboard(at, { mark, areMeant: areCopiesMeant, paste: pasteCopiedImages });
}

function areCopiesMeant({ mark, formats }: ClipboardContent, own: string): boolean {
  return copied.length > 0 && (own ? mark === own : formats.length === 0);
}

/** Puts the copied pictures onto the canvas, in another project with copies of their files. */
async function pasteCopiedImages(at?: Point): Promise<void> {
  const scope = requireProject();
  if (scope) await arriving(scope, pasteInto(scope, at));
}

async function pasteInto(scope: ProjectScope, at?: Point): Promise<void> {
  const { showing } = scope;
  await scope.loaded;
  if (showing.aborted) return;
  const capture = beginCreationCapture();
  const [x, y] = centerWorld();
  const middle = at ?? { x: x + OFFSET, y: y + OFFSET };
  const wished = { x: middle.x - origin.x, y: middle.y - origin.y };
  const made: CanvasNode[] = [];
  let way: Point | undefined;
  let reason = '图片无法读取';
  for (const image of copied) {
    try {
      const node = await paste(image, scope, showing);
      if (showing.aborted) return;
      // Each is in its place for good: until the last one has come, the user may have moved the first.
      way ??= wayOf(node, wished);
      node.move(way);
      addToCapture(capture, node);
      made.push(node);
    } catch (failure) {
      reason = failureText(failure, reason);
    }
  }
  if (showing.aborted) return;
  if (!made.length) {
    say(`粘贴失败：${reason}`, true);
    return;
  }
  raise(made);
  setSelection(made);
  afterMutation(`已粘贴 ${made.length} 张`);
  commitCreationCapture(capture, '粘贴图片');
}

/** How far all pictures go from where they were copied. Pasted once more, they would hide the ones before. */
function wayOf(first: CanvasNode, wished: Point): Point {
  const from = middleOf(first);
  const to = ownMiddle({ x: from.x + wished.x, y: from.y + wished.y }, [first]);
  return { x: to.x - from.x, y: to.y - from.y };
}

/** Makes a copy of one copied picture; fails with the reason why there is none. */
async function paste(
  { record: original, made, from }: CopiedImage,
  scope: ProjectScope,
  showing: AbortSignal,
): Promise<CanvasNode> {
  const record: NodeRecord = { ...clonePlain(original), id: copiedImageId(original.id) };
  // Which picture is the final one stays settled.
  delete record.star;
  const isAtHome = from === scope;
  if (!isAtHome) {
    record.src = await fileFor(text(original.src) ?? '', from, scope);
    for (const field of BOUND_TO_PROJECT) delete record[field];
    record.generationContext = clonePlain(made);
  }
  const present = isAtHome ? presentNode(original.id) : undefined;
  const node = !showing.aborted && (await instantiateNodeRecord(record, present));
  if (!node) throw new Error('图片无法读取');
  if (present) connectWithMaker(node, present);
  return node;
}

/** Where another project finds a picture: a stored file is copied there. */
async function fileFor(src: string, from: ProjectScope, { project }: ProjectScope): Promise<string> {
  if (!isStoredPicture(src)) return src;
  const copy = await request('img:copy', {
    sourceProjectPath: from.project.path,
    sourceName: src,
    targetProjectPath: project.path,
  });
  if (!copy.ok) throw new Error(copy.msg);
  rememberThumbs(project.path, copy.name, copy.thumbs);
  return copy.name;
}
