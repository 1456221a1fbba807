import Konva from 'konva';
import { clamp } from '../../../contract/numbers';
import { logBoot } from '../../../shell/boot-log';
import { absolute } from '../../../shell/workers/job-worker';
import type { CanvasNode } from '../canvas-node';
import { picturesOf } from '../node-kinds';
import { type ProjectScope, projectScope } from '../project-scope';
import { type Baking, bake, bakedSize, staysAsItIs } from './decoding/baking';
import { isTooLarge } from './decoding/decode-aside';
import { oneOriginalAtATime } from './decoding/original-turns';
import { withSpareWorker } from './decoding/spare-worker';
import { readFullSize } from './full-size';
import { rememberedMediaOutput, rememberMediaOutput } from './output-cache';
import {
  canvasOf,
  isOnTheWeb,
  isPicture,
  isStoredPicture,
  loadImageElement,
  type MediaTransform,
  naturalSize,
  pictureSize,
  type Size,
} from './pictures';
import { getSourcePreviewImage, imageRuntimeForProject } from './runtimes';
import { mediaNodeSource, mediaNodeTransform, mediaSourceToken, mediaTransformToken } from './sources';

type Node = CanvasNode | null | undefined;

export interface MediaOutputOptions {
  /** Which of several results; the one that the node shows when it is not given. */
  resultIndex?: number;
  /** The most pixels on the longer side; 0 for no limit. */
  maxEdge?: number;
  /** Of a JPEG, from 0.8 to 1. */
  quality?: number;
}

/** In pixels. */
interface OutputSize {
  w: number;
  h: number;
}

/** Turning a large photograph and writing it anew takes seconds on a slow machine. */
const BAKING_PATIENCE = 120_000;

/**
 * The one way by which a node's picture leaves the canvas: the original, turned and mirrored as the canvas shows it, or
 * what its kind hands on instead.
 * Empty when there is none. Of a file that cannot be read now, it is what the canvas still shows, where that is as sharp.
 */
export async function mediaOutputDataURL(node: Node, options: MediaOutputOptions | number = {}): Promise<string> {
  const output = await originalOutputDataURL(node, options);
  if (output || !node) return output;
  const { resultIndex, src, maxEdge, quality } = mediaOutputCacheContext(node, options);
  return bakeOriginal(shownOriginal(node, maxEdge), src, {
    ...mediaNodeTransform(node, resultIndex),
    maxEdge,
    quality,
  });
}

/** A node's picture as it leaves the canvas, from nothing but the original: also empty when that cannot be read. */
export async function originalOutputDataURL(node: Node, options: MediaOutputOptions | number = {}): Promise<string> {
  return takeOriginal(node, options)();
}

/**
 * Takes what a node shows now, turned as it is now. Its original is read when the answer is called, also when its project
 * has left the canvas by then.
 */
export function takeOriginal(node: Node, options: MediaOutputOptions | number = {}): () => Promise<string> {
  const { resultIndex, src, made, key, maxEdge, quality } = mediaOutputCacheContext(node, options);
  if (!node || !(src || made)) return async () => '';
  const baking = { ...mediaNodeTransform(node, resultIndex), maxEdge, quality };
  const keep = (make: () => Promise<string>) => async () =>
    rememberedMediaOutput(key) ?? rememberMediaOutput(key, make());
  if (made) return keep(async () => bakeOriginal(await made.make(maxEdge || undefined), '', baking));
  const projectPath = projectScope()?.project.path;
  return keep(async () => bakeOriginal(await readOriginal(src, projectPath), src, baking));
}

/** What a node shows, and how it is turned, in plain data that can be kept. */
export interface ShownPicture extends MediaTransform {
  /** A stored file's name, or an address. */
  source: string;
}

/** Null without a picture. */
export function shownPicture(node: Node): ShownPicture | null {
  const source = mediaNodeSource(node);
  return node && source ? { source, ...mediaNodeTransform(node) } : null;
}

/**
 * Its original from the project that it was taken in, on the canvas or not; with `maxEdge`, no more pixels than that on the
 * longer side. Empty when that cannot be read.
 */
export async function readShownPicture(
  { project }: ProjectScope,
  { source, ...turned }: ShownPicture,
  maxEdge = 0,
): Promise<string> {
  return bakeOriginal(await readOriginal(source, project.path), source, { ...turned, maxEdge });
}

/** What an output is remembered by; `''` without a node. */
export function mediaOutputCacheKey(node: Node, options?: MediaOutputOptions | number): string {
  return node ? mediaOutputCacheContext(node, options).key : '';
}

function mediaOutputCacheContext(node: Node, options: MediaOutputOptions | number = {}) {
  const wanted = typeof options === 'number' ? { maxEdge: options } : options;
  const resultIndex = wanted.resultIndex === undefined ? undefined : Math.max(0, wanted.resultIndex || 0);
  const maxEdge = Math.max(0, Math.round(wanted.maxEdge || 0));
  const quality = clamp(wanted.quality || 0.95, 0.8, 1);
  const src = mediaNodeSource(node, resultIndex);
  const made = node ? picturesOf(node)?.handedOn?.(node, resultIndex) : undefined;
  const token = made ? `${node?.vdId} ${made.version}` : mediaSourceToken(src);
  const what = [resultIndex ?? '', token, mediaTransformToken(node, resultIndex)];
  return { resultIndex, maxEdge, quality, src, made, key: [...what, maxEdge, quality].join('|') };
}

/** The original of a node's picture as it is stored, as an address that can be used anywhere. Empty when there is none. */
export async function readMediaOriginal(node: Node, resultIndex?: number): Promise<string> {
  const original = await readOriginal(mediaNodeSource(node, resultIndex));
  return original || !node ? original : shownOriginal(node);
}

async function readOriginal(source: string, projectPath = projectScope()?.project.path): Promise<string> {
  if (!source || !isStoredPicture(source)) return source;
  const original = await imageRuntimeForProject(projectPath ?? '')
    ?.readDataURL(source)
    .catch(() => '');
  if (!original) logBoot(`[media] 原文件读取失败，尝试节点缓存：${source}`);
  return original ?? '';
}

/**
 * What a plain picture's node still shows of a file that is gone. A placeholder is no picture, and nobody should take a small
 * copy for the original.
 */
function shownOriginal(node: CanvasNode, maxEdge = 0): string {
  if (!mediaNodeSource(node)) return '';
  const shown = node instanceof Konva.Image ? node.image() : undefined;
  if (!isPicture(shown) || shown._vdCanvasPlaceholder || !pictureSize(shown).width) return '';
  const { width = 0, height = 0 } = picturesOf(node)?.fullSize?.(node) ?? {};
  const wanted = Math.min(maxEdge || Number.POSITIVE_INFINITY, Math.max(width, height));
  if (Math.max(...Object.values(pictureSize(shown))) < wanted) return '';
  if (shown instanceof HTMLImageElement && /^(data:image\/|blob:)/i.test(shown.src)) return shown.src;
  return canvasOf(shown).toDataURL();
}

/** An original turned and mirrored. One that needs neither, nor to be smaller, stays as it is. */
async function bakeOriginal(original: string, source: string, wanted: Omit<Baking, 'type'>): Promise<string> {
  if (!original) return '';
  const isJPEG = /^data:image\/jpe?g/i.test(original);
  const becomesJPEG = isJPEG || /\.jpe?g([?#]|$)/i.test(source);
  const baking: Baking = { ...wanted, type: becomesJPEG ? 'image/jpeg' : 'image/png' };
  return (await oneOriginalAtATime(() => bakeAside(original, baking, isJPEG || !becomesJPEG))) || original;
}

/**
 * The picture at an address, turned and mirrored, as a data URL; empty where it may stay as it is, and would only be encoded
 * anew. On the page itself, the browser would put off writing each of them for a second.
 */
export async function bakeAside(address: string, baking: Baking, mayStay: boolean): Promise<string> {
  try {
    return await withSpareWorker((worker) =>
      worker.run('bake', { address: absolute(address), baking, mayStay }, [], BAKING_PATIENCE),
    );
  } catch (failure) {
    if (isTooLarge(failure)) {
      // As a file, it can still be had.
      if (mayStay && !baking.maxEdge && staysAsItIs({ width: 1, height: 1 }, baking)) return '';
      throw failure;
    }
    const element = await loadImageElement(address);
    const full = pictureSize(element);
    if (!full.width || !full.height) throw new Error('图片尺寸不可用');
    return mayStay && staysAsItIs(full, baking) ? '' : bake(element, full, baking);
  }
}

/** The size of the node's picture as it leaves the canvas at its full size; 0 where it is not known. */
export function mediaNodeSizeForOutput(node: CanvasNode): OutputSize {
  return outputSize(picturesOf(node)?.fullSize?.(node), mediaNodeTransform(node));
}

/**
 * The size of the node's picture as it leaves the canvas at its full size; what the canvas has not had to know yet is read.
 * What the node shows is taken at once.
 */
export async function readMediaNodeSize(node: CanvasNode): Promise<OutputSize> {
  const turned = mediaNodeTransform(node);
  return outputSize(await readStoredSize(node), turned);
}

/** The size of the node's picture as it is stored; undefined where it cannot be read. */
export async function readStoredSize(node: CanvasNode): Promise<Size | undefined> {
  const [known, source] = [picturesOf(node)?.fullSize?.(node), mediaNodeSource(node)];
  if ((known?.width && known.height) || !source || isOnTheWeb(source)) return known;
  return readFullSize(source).catch(() => undefined);
}

function outputSize(full: Size | undefined, turned: MediaTransform): OutputSize {
  if (!full?.width || !full.height) return { w: 0, h: 0 };
  const { width, height } = bakedSize(full, { ...turned, maxEdge: 0 });
  return { w: width, h: height };
}

/** A small JPEG of a node's picture for a conversation. Empty when there is none. */
export async function chatPreviewDataURL(
  node: Node,
  resultIndex?: number,
  maxEdge?: number,
  quality?: number,
): Promise<string> {
  const edge = clamp(Math.round(maxEdge || 640), 256, 1024);
  const made = node && picturesOf(node)?.handedOn?.(node, resultIndex);
  const source = made
    ? await mediaOutputDataURL(node, { resultIndex, maxEdge: edge })
    : mediaNodeSource(node, resultIndex);
  const picture = await getSourcePreviewImage(source, Math.max(edge, 768));
  if (!picture || picture._vdCanvasPlaceholder) return '';
  const full = naturalSize(picture);
  if (!full.width || !full.height) return '';
  return bake(picture, full, {
    // What was made for others is turned already.
    ...mediaNodeTransform(made ? null : node, resultIndex),
    maxEdge: edge,
    type: 'image/jpeg',
    quality: clamp(quality || 0.84, 0.72, 0.9),
    background: '#ffffff',
  });
}
