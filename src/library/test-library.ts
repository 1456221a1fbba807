/*
 * Stands in for the main process in tests: requests of the page are answered from a map of entries
 * and a set of picture names. openTestLibrary sets this up once and hands out the live
 * collections, so a test can look into them or replace an answer. emptyLibrary then clears them
 * between tests.
 */
import { newGraphStore } from '../canvas/graph/open-graph';
import { type Answers, openFreshProject, openTestNodes } from '../canvas/test-nodes';
import { type Asset, assetKindOf, type ListedAsset } from '../contract/library';
import { startGeneration } from '../generation/start-generation';
import { startMaterials } from '../materials/start-materials';
import { libraryAssets, removeAsset } from './store/assets';

/** For tests: what the main process keeps of the library. */
interface TestLibrary {
  answers: Answers;
  entries: Map<string, Asset>;
  /** The pictures that are stored. */
  pictures: Set<string>;
}

/** For tests: a canvas with generators and materials, and a main process that keeps the library in memory. */
export function openTestLibrary(): TestLibrary {
  const entries = new Map<string, Asset>();
  const pictures = new Set<string>();
  const store = (label = '') => {
    const name = `asset-${pictures.size + 1}.png`;
    pictures.add(name);
    return { name, thumb: 'data:image/gif;base64,R0lGODlhAQABAAAAACw=', width: 30, height: 20, label };
  };
  const answers = openTestNodes({
    'library:list': () => ({ assets: [...entries.values()].map(listed), damaged: [], unreadable: 0 }),
    'library:read': (id: string) => entries.get(id),
    'library:save': (asset: Asset) => {
      // A copy is kept, so later changes to the object that was sent do not reach the stored
      // entry.
      entries.set(asset.id, structuredClone(asset));
      return listed(asset);
    },
    'library:delete': (id: string) => void entries.delete(id),
    'library:release': (files: string[]) => files.forEach((file) => void pictures.delete(file)),
    'asset:copyImage': ({ label }: { label?: string }) => store(label),
    'asset:saveImage': ({ label }: { label?: string }) => ({ ok: true, ...store(label) }),
    'img:list': () => ({ names: [] }),
  });
  document.body.insertAdjacentHTML('beforeend', '<aside id="side-left"></aside>');
  startGeneration();
  startMaterials();
  return { answers, entries, pictures };
}

/** For tests: an empty library beside an empty project. */
export async function emptyLibrary({ pictures }: TestLibrary): Promise<void> {
  openFreshProject();
  newGraphStore();
  // Entries are removed through removeAsset because the page keeps its own list after the first
  // read; clearing the map alone would leave that list filled. Deleting an entry does not touch
  // its pictures here, so they are cleared separately.
  for (const { id } of await libraryAssets()) await removeAsset(id);
  pictures.clear();
}

/**
 * Replaces the bulky parts by counts: an entry with 12 images is listed with images 12, and one
 * without a graph has 0 nodes and 0 edges.
 */
function listed(asset: Asset): ListedAsset {
  const { graph, images = [], ...rest } = asset;
  const [nodes, edges] = [graph?.nodes.length ?? 0, graph?.edges.length ?? 0];
  return { ...rest, kind: assetKindOf(asset), nodes, edges, images: images.length, cover: '', isIncomplete: false };
}
