import type { ThumbIndex } from '../../contract/canvas-state';
import type { ProjectRecord } from '../../contract/projects';

/** The stored thumbnails of the projects that have been open, by project folder. */
export const thumbIndexes = new Map<string, ThumbIndex>();

/**
 * Asks for the thumbnails that are stored of a project. They come as a file of their own: the answer to a request would
 * hold up both processes with thousands of small objects while the project opens.
 */
export async function loadThumbIndex({ path }: Pick<ProjectRecord, 'path'>): Promise<void> {
  try {
    const response = await fetch(`thumbnails/${encodeURIComponent(path)}/index.json`);
    if (!response.headers.get('content-type')?.includes('json')) return;
    const index: ThumbIndex = { 32: {}, 256: {}, 1024: {}, ...(await response.json()) };
    // Where there is nothing of their own, the largest serves them.
    for (const tier of [512, 768] as const) index[tier] = { ...index[1024], ...index[tier] };
    thumbIndexes.set(path, index);
  } catch (failure) {
    console.warn('[thumbnails] the project opens without a list of them', failure);
  }
}
