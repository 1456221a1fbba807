import { mediaOutputCacheKey, takeOriginal } from '../../canvas/stage/media/outputs';
import { canvasOf, loadDataURLImage } from '../../canvas/stage/media/pictures';
import { presentNode } from '../../canvas/stage/merged-nodes';
import type { MadePicture } from '../../canvas/stage/node-pictures';
import { asDataURL } from '../../shell/workers/off-screen';
import { unitOn } from '../card/measures';
import { paintOps } from '../drawing/paint-ops';
import { isOnPicture, ontoCopies } from '../drawing/shapes';
import type { ToolFields } from '../tool-node';
import { type MarkedCamera, type Marks, shownCamera } from './cameras';

/** The most pixels on the longer side. */
const EDGE = 2048;

/** In pixels of the marked picture: marks are to be seen also where it is small. */
const THINNEST = 1;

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
  const source = presentNode(sourceId);
  if (!source) throw new Error('机位来源图片已不存在');
  const onto = ontoCopies(source);
  const read = takeOriginal(source, EDGE);
  const picture = (await read()) || (await read());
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
  const [source, camera] = [presentNode(mark.vdSourceId), shownCamera(mark)];
  if (!source || !camera) return undefined;
  return {
    version: `${mediaOutputCacheKey(source, EDGE)} ${versionOf(camera.ops)}`,
    make: () => markedImageDataURL(camera, mark),
  };
}

function versionOf(ops: MarkedCamera['ops']): number {
  if (ops.length === 0) return 0;
  const version = versions.get(ops) ?? ++newest;
  versions.set(ops, version);
  return version;
}
