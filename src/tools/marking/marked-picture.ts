import type Konva from 'konva';
import { mergedPicture } from '../../canvas/kinds/groups/group-node';
import { turnedSize } from '../../canvas/stage/media/decoding/baking';
import { mediaOutputCacheKey, readShownPicture, takeOriginal } from '../../canvas/stage/media/outputs';
import { canvasOf, loadDataURLImage, type Size } from '../../canvas/stage/media/pictures';
import type { MadePicture } from '../../canvas/stage/node-kinds';
import { nodeById } from '../../canvas/stage/node-list';
import { projectScope } from '../../canvas/stage/project-scope';
import { asDataURL } from '../../shell/workers/off-screen';
import { unitOn } from '../card/measures';
import { paintOps } from '../drawing/painting';
import { isOnPicture, ontoCopies, ontoTurned } from '../drawing/shapes';
import type { ToolFields } from '../tool-node';
import { type MarkedCamera, type Marks, shownCamera } from './cameras';

/** The most pixels on the longer side. */
const EDGE = 2048;

/** In pixels of the marked picture: marks are to be seen also where it is small. */
const THINNEST = 1;

interface Source {
  read(): Promise<string>;
  /** Leads from the parts of the stored picture to a copy that was read. */
  onto(copy: Size): Konva.Transform;
}

/** Each list of marks is made once and never changed. */
const versions = new WeakMap<object, number>();
let newest = 0;

/**
 * A picture as the user sees it, with all that is marked on it, as a PNG. It is taken as it is now, wherever it is made.
 * Fails with the reason.
 */
export async function markedImageDataURL(
  { sourceId, ops }: MarkedCamera,
  { vdPreviewHeight }: Pick<ToolFields, 'vdPreviewHeight'>,
): Promise<string> {
  const source = takeSource(sourceId);
  if (!source) throw new Error('机位来源图片已不存在');
  const { read, onto } = source;
  const picture = await read();
  if (!picture) throw new Error('机位来源图片读取失败');
  const canvas = canvasOf(await loadDataURLImage(picture));
  const pen = canvas.getContext('2d');
  if (!pen) throw new Error('图片解码失败');
  const unit = Math.max(THINNEST, unitOn(canvas, vdPreviewHeight));
  paintOps(pen, ops.filter(isOnPicture), { onto: onto(canvas), unit, isAllRed: true });
  const file = await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/png'));
  if (!file) throw new Error('标记图生成失败');
  return asDataURL(file);
}

/** What others get of a mark tool: the picture on its card, with its marks. */
export function handedOnPicture(mark: ToolFields & Marks): MadePicture | undefined {
  const [look, camera] = [lookOf(mark.vdSourceId), shownCamera(mark)];
  if (!look || !camera) return undefined;
  return { version: `${look} ${versionOf(camera.ops)}`, make: () => markedImageDataURL(camera, mark) };
}

/** Another one for every other look of a picture; empty where there is none. */
function lookOf(id: string): string {
  const node = nodeById(id);
  if (node) return mediaOutputCacheKey(node, EDGE);
  const { source = '', turned } = mergedPicture(id) ?? {};
  return source && JSON.stringify([source, turned]);
}

/** A picture as it is seen now, on the canvas or merged into a card. */
function takeSource(id: string): Source | undefined {
  const node = nodeById(id);
  if (node) return { read: takeOriginal(node, EDGE), onto: ontoCopies(node) };
  const [merged, scope] = [mergedPicture(id), projectScope()];
  if (!merged?.source || !scope) return undefined;
  const { source, turned, size } = merged;
  return {
    read: () => readShownPicture(scope, { source, ...turned }, EDGE),
    // Where nobody has noted its shape, the copy has it: such pictures are turned by right angles.
    onto: (copy) => ontoTurned(size ?? turnedSize(copy, turned.rotation), turned)(copy),
  };
}

function versionOf(ops: MarkedCamera['ops']): number {
  if (ops.length === 0) return 0;
  const version = versions.get(ops) ?? ++newest;
  versions.set(ops, version);
  return version;
}
