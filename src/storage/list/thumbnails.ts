import { isStoredPicture, loadReduced } from '../../canvas/engine/media/pictures';
import { shownPicture } from '../../canvas/engine/node-kinds';
import type { NodeEntry } from '../../canvas/engine/node-list';
import { type ProjectScope, projectScope } from '../../canvas/engine/project-scope';
import { request } from '../../desktop/seam';

/** Making one from a large photograph keeps a processor busy for a tenth of a second, which the canvas may need, too. */
const AT_ONCE = 2;
const SIDE = 96;

/**
 * The small pictures of the list as data URLs, by the source of the picture that they show; empty for one of
 * which none can be made. A source never changes what it shows, so nothing here grows old.
 */
export const thumbCache = new Map<string, string>();

/** The sources whose small pictures are still to be made, the first ones first. */
let waiting: string[] = [];
let underWay = new Set<string>();

/** The small picture of a node; undefined until it is there, and empty when there is none. */
export function listThumbFor({ sceneNode }: NodeEntry): string | undefined {
  return thumbCache.get(shownPicture(sceneNode));
}

/** Forgets every small picture, for another project. */
export function thumbCacheReset(): void {
  thumbCache.clear();
  waiting = [];
  underWay = new Set();
}

/** Those that could not be made are tried again when they are next asked for. */
export function retryMissingThumbs(): void {
  for (const [source, thumb] of thumbCache) if (!thumb) thumbCache.delete(source);
}

/**
 * Makes the small pictures of these nodes, a few at a time, and calls `ready` after each. What was asked for
 * before and has not been begun is forgotten: those rows have been scrolled past.
 */
export function hydrateNodeListThumbs(entries: readonly NodeEntry[], ready: () => void): void {
  const sources = new Set(entries.map(({ sceneNode }) => shownPicture(sceneNode)));
  waiting = [...sources].filter((source) => !thumbCache.has(source) && !underWay.has(source));
  makeMore(ready);
}

function makeMore(ready: () => void): void {
  const scope = projectScope();
  if (!scope) return;
  for (const source of waiting.splice(0, AT_ONCE - underWay.size)) void make(scope, source, ready);
}

async function make(scope: ProjectScope, source: string, ready: () => void): Promise<void> {
  // A copy of the project has the same names: opened meanwhile, it makes its pictures itself.
  const ownUnderWay = underWay;
  ownUnderWay.add(source);
  const thumb = await smallPicture(scope.project.path, source).catch((failure) => {
    console.warn('[list] a picture cannot be shown', failure);
    return '';
  });
  ownUnderWay.delete(source);
  if (!scope.isOpen()) return;
  thumbCache.set(source, thumb);
  ready();
  makeMore(ready);
}

async function smallPicture(projectPath: string, source: string): Promise<string> {
  if (isStoredPicture(source)) {
    const answer = await request('img:thumbnail', { projectPath, name: source });
    return answer.ok ? answer.dataURL : '';
  }
  const { picture } = await loadReduced(source, SIDE);
  return picture instanceof HTMLCanvasElement ? picture.toDataURL() : source;
}
