import { failureText } from '../../../../contract/plain';
import { request } from '../../../../desktop/seam';
import {
  addToCapture,
  beginCreationCapture,
  type CreationCapture,
  commitCreationCapture,
} from '../../../editing/history/creation';
import { afterMutation } from '../../../stage/after-mutation';
import { arriving } from '../../../stage/arrivals';
import type { Incoming } from '../../../stage/media/new-pictures';
import type { Size } from '../../../stage/media/pictures';
import { canvasNodes } from '../../../stage/node-list';
import { type ProjectScope, requireProject } from '../../../stage/project-scope';
import { say } from '../../../stage/say';
import { redrawNodes } from '../../../stage/scene/redrawing-nodes';
import { isCulled } from '../../../stage/scene/scene-runtime';
import { withoutDrawing } from '../../../stage/scene/without-drawing';
import { freeFrame } from '../../../stage/textures/quiet';
import type { Box } from '../../../stage/view/boxes';
import { bringIntoView, bringPlaceIntoView, fitTo } from '../../../stage/view/fitting';
import { freeArea } from '../../../stage/view/free-area';
import { groupPlace, ownMiddle } from '../../../stage/view/free-place';
import { centerWorld, isSameView, type Point, setView, shownView } from '../../../stage/view/view';
import { prepareImage } from '../add-image';
import { fullSizesOf } from '../full-size';
import type { ImageNode } from '../image-node';
import { storeImage } from '../store-image';
import { arrangeRow, type Expected, extentOf } from './arrange-row';
import { endProgress, sayProgress } from './import-progress';

interface Batch {
  /** The world point that the first picture is centred on, asked for when it begins to come; else the middle of the view. */
  at?(): Point | undefined;
  /** Where nobody has named a point, they come beside what is there, and cover nothing. */
  isApart?: boolean;
  /** What the undo step is called in the log. */
  step: string;
  /** What several pictures are announced with, and a single one. */
  done?(count: number): string;
  doneOne?: string;
  /** The user looks at what the pictures are for, and not at them. */
  keepView?: boolean;
  /** Before the reason why one picture has not come. */
  failed?: string;
  /**
   * Told of each new node. What is done with it belongs to the same undo step; edges that give way to it are told to the
   * capture.
   */
  made?(node: ImageNode, capture: CreationCapture): void;
}

/** Where the pictures will be that are still to come. */
const places = new Map<Batch, Box>();

export function comingPictures(): readonly Box[] {
  return [...places.values()];
}

/** Below this zoom, a photograph on the canvas can hardly be recognised. */
const STAMPS = 0.2;

/** While one picture is decoded, so many after it are stored. */
const AHEAD = 8;

/** Pictures that are ready together come onto the canvas for so many milliseconds at a time; a frame comes in between. */
const SLICE = 6;

/** How many pictures settle how wide a column is: of thousands, the first would be long in coming. */
const MEASURED = 60;

/** How many files that fail for the same reason are named one by one. */
const NAMED = 3;

/**
 * Brings pictures onto the canvas of the open project, in their order and side by side, as one undo step. Each is
 * seen as soon as it is stored, in its place for good. One that fails keeps no other from coming, and is named in the
 * end. Answers how many have come.
 */
export async function bringPictures(pictures: readonly Incoming[], batch: Batch): Promise<number> {
  const scope = requireProject();
  if (!scope) return 0;
  return arriving(scope, bringIn(scope, pictures, batch)).finally(() => {
    places.delete(batch);
    endProgress();
  });
}

async function bringIn(scope: ProjectScope, pictures: readonly Incoming[], batch: Batch): Promise<number> {
  // After this canvas has gone, the pictures come onto no other one, that of the same project included.
  const { showing } = scope;
  await scope.loaded;
  if (showing.aborted) return 0;
  const capture = beginCreationCapture();
  const [x, y] = centerWorld();
  const askedIn = shownView();
  const wished = batch.at?.();
  // They come from the top to the bottom: after one that lies below the view, none is seen.
  let last: ImageNode | undefined;
  const isSeen = () => !last || !isCulled(last);
  const coming = pictures.slice(0, AHEAD).map((picture) => begin(scope, picture, isSeen));
  // Many take seconds before the first one is there.
  sayProgress(1, pictures.length);
  const sizes = await sizesOf(pictures.slice(0, MEASURED));
  if (showing.aborted) return 0;
  const { width, height } = freeArea();
  const expected = { count: pictures.length, sizes, viewShape: width / height };
  const at = wished ?? { x, y };
  // Dropped where a whole board has been, they would be stamps.
  const isApart = wished ? !canvasNodes().length && shownView().scale < STAMPS : batch.isApart;
  // Whoever looks elsewhere meanwhile stays there.
  const mayMove = pictures.length > 1 && !batch.keepView && isSameView(askedIn, shownView());
  const middle = isApart ? ownPlace(batch, expected, at) : ownMiddle(at);
  // Each is seen as it comes, and the view need not move in the end.
  if (mayMove) bringPlaceIntoView(placeAround(middle, expected));
  const place = arrangeRow(expected, middle);
  const failures = new Map<string, string[]>();
  const made: ImageNode[] = [];
  const fresh: ImageNode[] = [];
  let pauseAt = performance.now() + SLICE;
  const lookedAt = shownView();
  for (const [index, picture] of pictures.entries()) {
    if (fresh.length > 0 && (!coming[0]?.isReady || performance.now() > pauseAt)) {
      await showTogether(fresh);
      pauseAt = performance.now() + SLICE;
    }
    sayProgress(index + 1, pictures.length);
    const further = pictures[index + AHEAD];
    if (further) coming.push(begin(scope, further, isSeen));
    try {
      const build = await coming.shift()?.build;
      if (showing.aborted) return made.length;
      const what = { label: picture.label?.(), fileName: picture.fileName };
      const node = withoutDrawing(() => build?.(what, picture.record));
      if (!node) continue;
      made.push(node);
      fresh.push(node);
      addToCapture(capture, node);
      withoutDrawing(() => place(node));
      last = node;
      batch.made?.(node, capture);
    } catch (failure) {
      if (showing.aborted) return made.length;
      const reason = failureText(failure, '图片无法导入');
      failures.set(reason, [...(failures.get(reason) ?? []), picture.fileName ?? '']);
    }
  }
  tellFailures(failures, batch.failed);
  const count = made.length;
  // Nothing has come where the view has gone.
  if (!count && isSameView(lookedAt, shownView())) setView(askedIn, 0);
  if (!count) return 0;
  if (count > 1) {
    await showTogether(fresh);
    if (mayMove && !showing.aborted && isSameView(lookedAt, shownView())) {
      bringIntoView(made);
      // Another view fills a frame by itself.
      await freeFrame();
    }
  }
  if (showing.aborted) return count;
  commitCreationCapture(capture, batch.step);
  redrawNodes(fresh);
  afterMutation((count > 1 && batch.done?.(count)) || batch.doneOne || '图片已导入', made);
  return count;
}

/** Where all of them will be, the first one around this point. */
function placeAround(middle: Point, expected: Expected): Box {
  const { width, height, first } = extentOf(expected);
  return { x: middle.x - first.width / 2, y: middle.y - first.height / 2, width, height };
}

/**
 * Takes a free place for all of them together, which is seen from then on. Answers where in it the middle of the first one
 * is.
 */
function ownPlace(batch: Batch, expected: Expected, middle: Point): Point {
  const wished = placeAround(middle, expected);
  const place = { ...wished, ...groupPlace(wished) };
  places.set(batch, place);
  // After everything has been deleted, the view can still be that of a whole board.
  if (!canvasNodes().length && shownView().scale < 1) fitTo(place);
  else if (place.x !== wished.x || place.y !== wished.y) bringPlaceIntoView(place);
  return { x: middle.x + place.x - wished.x, y: middle.y + place.y - wished.y };
}

/** Each picture is seen, and saved, as soon as it is there. A frame comes before the next ones. */
async function showTogether(fresh: ImageNode[]): Promise<void> {
  const nodes = fresh.splice(0);
  redrawNodes(nodes);
  afterMutation(undefined, nodes);
  await freeFrame();
}

async function sizesOf(pictures: readonly Incoming[]): Promise<Size[]> {
  const unknown = pictures.filter(({ size }) => !size).map(({ picture }) => picture);
  return [...pictures.flatMap(({ size }) => size ?? []), ...(await fullSizesOf(unknown))];
}

/** Names each file; of many that fail alike, the first: a telephone can bring forty that nobody here can read. */
function tellFailures(failures: ReadonlyMap<string, string[]>, before = ''): void {
  for (const [reason, names] of failures) {
    const told = names.length > NAMED ? [`${names[0] || '图片'} 等 ${names.length} 个文件`] : names;
    for (const name of told) say(`${before}${name && `${name}：`}${reason}`, true);
  }
}

type Build = Awaited<ReturnType<typeof prepareImage>>;

interface Coming {
  build: Promise<Build | null>;
  isReady: boolean;
}

function begin(scope: ProjectScope, picture: Incoming, isSeen: () => boolean): Coming {
  const coming: Coming = { build: prepare(scope, picture, isSeen), isReady: false };
  const end = () => {
    coming.isReady = true;
  };
  // Its failure is told when its turn comes.
  coming.build.then(end, end);
  return coming;
}

/** Stores and decodes a picture. Null when the canvas has gone meanwhile. */
async function prepare(scope: ProjectScope, { picture }: Incoming, isSeen: () => boolean): Promise<Build | null> {
  const { project, showing } = scope;
  if (showing.aborted) return null;
  const stored = await storeImage(project, picture);
  if (showing.aborted) return null;
  if (!stored.ok) throw new Error(stored.msg);
  try {
    return await prepareImage(scope, stored.name, isSeen());
  } catch (failure) {
    // Some broken pictures are found out only now.
    void request('img:delete', { projectPath: project.path, name: stored.name });
    throw failure;
  }
}
