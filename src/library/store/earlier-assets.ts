import { type Asset, isAssetId } from '../../contract/library';
import { asText, isRecord, parseJSON } from '../../contract/plain';

/** Where earlier versions kept the library, as a list with the newest entry first. */
const ASSET_KEY = 'vd_workflow_assets_v1';

interface Earlier {
  asset: Asset;
  /** It has its file now, and leaves the page's own storage. */
  taken(): void;
}

/** What an earlier version has left, the oldest entry first. Entries that cannot be one stay where they are. */
export function* earlierAssets(): Iterable<Earlier> {
  const stored = parseJSON(localStorage.getItem(ASSET_KEY));
  const left: unknown[] = Array.isArray(stored) ? stored : [];
  for (const [place, entry] of [...left.entries()].reverse()) {
    if (!isEntry(entry)) continue;
    const { id, createdAt, preview } = entry;
    const asset = {
      ...entry,
      id: typeof id === 'string' && isAssetId(id) ? id : crypto.randomUUID(),
      // Without a date, its place in the list says how old it is.
      createdAt: typeof createdAt === 'number' ? createdAt : left.length - place,
      preview: asText(preview),
    } as Asset;
    yield {
      asset,
      taken() {
        left.splice(left.indexOf(entry), 1);
        if (left.length > 0) localStorage.setItem(ASSET_KEY, JSON.stringify(left));
        else localStorage.removeItem(ASSET_KEY);
      },
    };
  }
}

function isEntry(entry: unknown): entry is Record<string, unknown> {
  if (!isRecord(entry)) return false;
  const { recipe, graph, images } = entry;
  return isRecord(recipe) || isRecord(graph) || (Array.isArray(images) && images.some(isRecord));
}
