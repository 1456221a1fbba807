import type { PictureThumbs, StoredThumb, ThumbIndex, ThumbTier } from '../../../contract/canvas-state';
import { request } from '../../../desktop/seam';
import { projectScope } from '../project-scope';
import { loadReduced } from './decoding/decode-aside';
import { createImageRuntime, type ImageRuntime } from './image-runtime';
import { isStoredPicture, type Picture, pictureAddress } from './pictures';
import type { ThumbAnswer } from './runtime-options';

/** Going back to one of the latest projects shows its pictures without reading them again. */
const IMAGE_RUNTIME_LIMIT = 3;

/**
 * Smaller than a runtime would take of itself: thumbnails come back from the disk in no time, and the page's memory
 * should not double while a user looks through a large project.
 */
const THUMB_BUDGET = 64 * 2 ** 20;

/** By project folder, the one that was used longest ago first. */
const imageRuntimes = new Map<string, ImageRuntime>();

/** The project folder that was used last. */
let latest = '';

let readThumbIndex: (projectPath: string) => ThumbIndex | undefined = () => undefined;

/** Whoever loads projects tells here which thumbnails a project was loaded with. */
export function registerThumbIndex(read: (projectPath: string) => ThumbIndex | undefined): void {
  readThumbIndex = read;
}

/** The decoded pictures of the open project; null without one. */
export function getImageRuntime(): ImageRuntime | null {
  return imageRuntimeForProject(projectScope()?.project.path ?? '');
}

export function imageRuntimeForProject(projectPath: string): ImageRuntime | null {
  if (!projectPath) return null;
  const known = imageRuntimes.get(projectPath);
  // Asked for each picture of a canvas: putting it last once more would take longer than all else that is asked.
  if (known && projectPath === latest) return known;
  latest = projectPath;
  const runtime = known ?? createProjectRuntime(projectPath);
  imageRuntimes.delete(projectPath);
  imageRuntimes.set(projectPath, runtime);
  for (const path of imageRuntimes.keys()) {
    if (imageRuntimes.size <= IMAGE_RUNTIME_LIMIT) break;
    forgetImageRuntime(path);
  }
  return runtime;
}

/** Lets go of a project's decoded pictures. */
export function forgetImageRuntime(projectPath: string): void {
  imageRuntimes.get(projectPath)?.dispose();
  imageRuntimes.delete(projectPath);
}

/** The full original of a stored picture. */
export async function getImageEl(src: string): Promise<Picture> {
  return openRuntime().getFull(src);
}

/** A stored picture with about `edge` pixels on its longer side. */
export async function getDisplayImage(src: string, edge?: number): Promise<Picture> {
  return openRuntime().getThumb(src, edge);
}

/**
 * A stored picture with about `edge` pixels if it is in memory now; nothing is read. The texture planner shows it without a
 * wait.
 */
export function heldDisplayImage(src: string, edge?: number): Picture | undefined {
  return getImageRuntime()?.heldThumb(src, edge);
}

/** A thumbnail of the open project that was stored when the project was loaded. */
export function indexedThumb(src: string, tier: ThumbTier): StoredThumb | undefined {
  const project = projectScope()?.project;
  return project && storedThumb(project.path, src, tier);
}

/** Thumbnails that have been stored since the project was loaded are found as quickly as the rest. */
export function rememberThumbs(projectPath: string, src: string, stored: PictureThumbs = {}): void {
  const index = readThumbIndex(projectPath);
  const large = stored[1024];
  // The largest serves those for which nothing is stored.
  for (const [tier, thumb] of Object.entries({ 512: large, 768: large, ...stored })) {
    const thumbs = index?.[Number(tier) as ThumbTier];
    if (!thumbs || !thumb) continue;
    const { dataURL, ...rest } = thumb;
    thumbs[src] = tier === '32' ? thumb : rest;
  }
}

/** Any picture with about `edge` pixels on its longer side, stored or at an address. Null for an empty source. */
export async function getSourcePreviewImage(src: string, edge = 1024): Promise<Picture | null> {
  if (!src) return null;
  return isStoredPicture(src) ? getDisplayImage(src, edge) : (await loadReduced(src, edge)).picture;
}

function openRuntime(): ImageRuntime {
  const runtime = getImageRuntime();
  if (!runtime) throw new Error('还没有打开项目');
  return runtime;
}

function createProjectRuntime(projectPath: string): ImageRuntime {
  /** The pictures whose thumbnails are being made in the main process. */
  const making = new Map<string, Promise<PictureThumbs | undefined>>();
  const makeThumb = async (name: string, edge: ThumbTier): Promise<ThumbAnswer> => {
    const made = making.get(name) ?? request('thumb:make', { projectPath, name });
    making.set(name, made);
    const thumbs = await made.finally(() => making.delete(name));
    rememberThumbs(projectPath, name, thumbs);
    return thumbs?.[edge === 512 || edge === 768 ? 1024 : edge] ?? { ok: false };
  };
  return createImageRuntime({
    thumbBudgetBytes: THUMB_BUDGET,
    read: async (src) => ({ ok: true, url: pictureAddress(projectPath, src) }),
    readThumb: async (name, edge) => {
      if (!isStoredPicture(name)) return { ok: false };
      const stored = storedThumb(projectPath, name, edge) ?? (await request('thumb:read', { projectPath, name, edge }));
      return stored.ok ? stored : makeThumb(name, edge);
    },
    writeThumb: async (name, edge, payload) => {
      if (!isStoredPicture(name)) return { ok: false };
      const answer = await request('thumb:write', { projectPath, name, edge, payload });
      if (answer.ok) rememberThumbs(projectPath, name, { [edge]: { ok: true, url: answer.url, ...payload } });
      return answer;
    },
  });
}

function storedThumb(projectPath: string, src: string, tier: ThumbTier): StoredThumb | undefined {
  const thumbs = readThumbIndex(projectPath)?.[tier];
  return thumbs && Object.hasOwn(thumbs, src) ? thumbs[src] : undefined;
}
