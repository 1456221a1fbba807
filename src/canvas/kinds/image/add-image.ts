import type { EdgeRecord, NodeRecord, ThumbTier } from '../../../contract/canvas-state';
import { answered } from '../../../contract/outcome';
import { failureText } from '../../../contract/plain';
import { RECEIVED } from '../../../contract/services';
import { withAbsentEnds } from '../../graph/absent-ends';
import { restoreGraphEdges } from '../../graph/open-graph';
import { afterMutation } from '../../stage/after-mutation';
import { NODE_CARD_H } from '../../stage/constants';
import { newImageId } from '../../stage/image-ids';
import { deliver } from '../../stage/into-project';
import { isTooLarge, loadReduced } from '../../stage/media/decoding/decode-aside';
import type { NewPicture } from '../../stage/media/new-pictures';
import { type Picture, placeholderPicture, type Size } from '../../stage/media/pictures';
import { imageRuntimeForProject, indexedThumb } from '../../stage/media/runtimes';
import { holdPicture, releasePicture } from '../../stage/media/unused-pictures';
import type { ProjectScope } from '../../stage/project-scope';
import { raise } from '../../stage/stacking';
import { LARGEST_THUMB, SMALLEST_THUMB, tierFor } from '../../stage/textures/qualities';
import { scheduleCoreThumbWarmup } from '../../stage/textures/warm-up';
import { centerWorld, zoom } from '../../stage/view/view';
import { buildImageNode, cardWidth, type ImageNode, UNNAMED_PICTURE } from './image-node';
import { storeImage } from './store-image';

/** What engines make is small beside a photograph, and several pictures of a run come together. */
const RESULT_PLACES = 0.5;

/** What a new node is told beside its picture. */
interface NewImage {
  label?: string;
  /** What the user's own file was called. */
  fileName?: string;
}

/** Fields of the new node's record; without a place it comes into the middle of the view. */
export interface ImageFields extends NewImage {
  x?: number;
  y?: number;
  room?: string;
  /** The node that the picture was made from, and the picture that was worked on, where that is another one. */
  source?: string;
  workedOn?: string;
  toolKind?: string;
  star?: true;
  /** What is known of the enlargement that it came by. */
  upscale?: unknown;
  generationContext?: unknown;
  /** The edge that leads to the picture. */
  edge?: Pick<EdgeRecord, 'from' | 'port' | 'role'>;
}

/** A picture that has its file, and its node next. */
export interface PictureToPlace {
  id: string;
  /** In pixels. */
  w: number;
  h: number;
}

export interface AddedImage {
  id: string;
  /** The file in the project. */
  name: string;
  /** In pixels. */
  w: number;
  h: number;
  /** Null while the project is not on the canvas: it finds the picture there when it comes back. */
  node: ImageNode | null;
}

/**
 * Stores a picture in the project that it was made for and puts it on the canvas there, whatever the user looks at by now.
 * `describe` is asked at the last moment, when places may have changed. Fails with the reason, and with the place of the
 * file where there is one. No undo step: the caller makes one of all that it creates. A picture that could come twice has
 * an `id` by which the caller knows its node.
 */
export async function addImage(
  scope: ProjectScope,
  picture: NewPicture,
  describe: (stored: PictureToPlace) => ImageFields = () => ({}),
  id = newImageId(),
): Promise<AddedImage> {
  const middle = centerWorld();
  const { name, w, h, shown } = await storeAndDecode(scope, picture);
  if (shown) holdPicture(shown.picture);

  const describeAll = ([x, y] = centerWorld()) => {
    const { edge, ...fields } = describe({ id, w, h });
    const place = { x: Math.round(x - cardWidth(w, h) / 2), y: Math.round(y - NODE_CARD_H / 2) };
    const record = { id, type: 'image', src: name, label: UNNAMED_PICTURE, ...place, ...fields, ow: w, oh: h };
    return { record, edges: edge ? [{ id: `edge-${id}`, to: id, ...edge }] : [] };
  };
  const place = () => {
    const { record, edges } = describeAll();
    const node = putInFront(record, shown, { width: w, height: h });
    restoreGraphEdges(withAbsentEnds(edges));
    afterMutation();
    return node;
  };
  const write = () => {
    const { record, edges } = describeAll(middle);
    return { nodes: [record], edges };
  };
  try {
    return { id, name, w, h, node: await deliver(scope, place, write) };
  } catch (failure) {
    throw new Error(
      `图片已存入项目「${scope.project.name}」的 Content 文件夹（${name}），但没有放到画布上：${failureText(failure)}`,
    );
  } finally {
    if (shown) releasePicture(shown.picture);
  }
}

/** The card comes with its picture. Where that cannot be had now, it follows like that of any other card. */
async function storeAndDecode(
  scope: ProjectScope,
  picture: NewPicture,
): Promise<{ name: string; w: number; h: number; shown: Shown | null }> {
  const isAwaited = scope.isOpen() && isReceived(picture);
  const decoding = isAwaited ? loadReduced(picture, LARGEST_THUMB, RESULT_PLACES).catch(() => null) : null;
  const stored = answered(await storeImage(scope.project, picture, !!decoding));
  const { name, w, h } = stored;
  const decoded = await decoding;
  if (decoded) {
    scheduleCoreThumbWarmup();
    const { picture, full } = decoded;
    return { name, w: full.width, h: full.height, shown: { picture, edge: LARGEST_THUMB } };
  }
  return { name, w, h, shown: scope.isOpen() ? await display(scope, name).catch(() => null) : null };
}

/** Whether a service has just sent the picture: it is at hand, and somebody waits for it. */
function isReceived(picture: NewPicture): picture is string {
  return typeof picture === 'string' && picture.startsWith(`${RECEIVED}/`);
}

/**
 * Decodes a stored picture. The answer makes its node, if the caller's canvas is still there: the caller asks, gives it
 * a place and ends the change.
 */
export async function prepareImage(
  scope: ProjectScope,
  src: string,
  isSeen = true,
): Promise<(what: NewImage, fields?: Record<string, unknown>) => ImageNode> {
  const shown = await display(scope, src, isSeen).catch((cause) => {
    if (isTooLarge(cause)) throw cause;
    throw new Error('图片解码失败（导入文件损坏）', { cause });
  });
  return ({ label, fileName }, fields = {}) => {
    const record = {
      id: newImageId(),
      type: 'image',
      src,
      label: label || UNNAMED_PICTURE,
      fileName,
      ...fields,
    };
    return putInFront(record, shown);
  };
}

interface Shown {
  picture: Picture;
  edge: ThumbTier;
}

async function display(scope: ProjectScope, src: string, isSeen = true): Promise<Shown> {
  const runtime = imageRuntimeForProject(scope.project.path);
  if (!runtime) throw new Error('还没有打开项目');
  const edge = firstEdge(src, isSeen);
  return { picture: await runtime.getThumb(src, edge), edge };
}

/** As sharp as the new card is seen. A picture without thumbnails is decoded for the largest, which makes them all. */
function firstEdge(src: string, isSeen: boolean): ThumbTier {
  const stored = indexedThumb(src, LARGEST_THUMB);
  if (stored && !isSeen) return SMALLEST_THUMB;
  return stored ? tierFor(zoom() * Math.max(NODE_CARD_H, cardWidth(stored.width, stored.height))) : LARGEST_THUMB;
}

/** Puts a picture before all other nodes; without its decoded form, that comes later. */
function putInFront(record: NodeRecord, shown: Shown | null, full?: Size): ImageNode {
  const node = buildImageNode(record, shown?.picture ?? placeholderPicture(), full);
  node.vdLodQuality = shown?.edge ?? 'placeholder';
  raise([node]);
  return node;
}
