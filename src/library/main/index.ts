/*
 * Answers the page's requests for the library. What the page sends is checked here first; the work
 * itself is done by the modules for entries, export and import. Ids are checked because they
 * become file names.
 */
import { z } from 'zod';
import { type Asset, isAssetId } from '../../contract/library';
import { failureText } from '../../contract/plain';
import { handle, nothing } from '../../desktop/main/seam';
import { settleArrivals } from '../../storage/main';
import { dropEntry, listed, readEntries, readEntry, releaseFiles, saveEntry } from './entries';
import { writeLibrary } from './export-assets';
import { readChosenAssets } from './import-assets';
import { readContent } from './stored-entry';

export { assetPreviewRoute } from './preview-route';

const entryId = z.string().refine(isAssetId);

/**
 * Turns what the page sends into an entry by way of `readContent`, or fails the check when that
 * finds none.
 */
const newEntry = z.looseObject({ id: entryId, createdAt: z.number() }).transform((entry, context): Asset => {
  const content = readContent(entry);
  // Both stand after the spread, so that nothing in the content can replace them.
  if (content) return { ...content, id: entry.id, createdAt: entry.createdAt };
  context.addIssue('no entry');
  return z.NEVER;
});

/** What the main process does for the library: its files outside of projects. */
export function registerLibraryRequests(): void {
  handle('library:list', nothing, async () => {
    const { assets, ...others } = await readEntries();
    // Not awaited: the list need not wait for the clearing up, and a failure there is only logged.
    void settleArrivals(releaseFiles).catch((failure) => console.warn('[library]', failureText(failure)));
    return { assets: assets.map(listed), ...others };
  });
  handle('library:read', entryId, async (id) => {
    const asset = await readEntry(id);
    // Null means that the file was read but holds no entry; a failed read throws by itself.
    if (!asset) throw new Error('资产文件已损坏');
    return asset;
  });
  handle('library:save', newEntry, async (asset) => {
    await saveEntry(asset);
    return listed(asset);
  });
  handle('library:delete', entryId, async (id) => {
    await dropEntry(id);
    return undefined;
  });
  handle('library:release', z.array(z.string()), async (files) => {
    await releaseFiles(files);
    return undefined;
  });
  handle('library:export', nothing, () => writeLibrary());
  handle('library:import', nothing, (_nothing, { report }) => readChosenAssets(report));
}
