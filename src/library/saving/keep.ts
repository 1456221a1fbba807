import type { Asset, AssetKind, ListedAsset } from '../../contract/library';
import { request } from '../../desktop/seam';
import { closeCanvasDrawers } from '../../shell/chrome/drawers';
import { lasting } from '../../shell/lasting-work';
import { libraryAssets, makesRoomFor, storeAsset } from '../store/assets';
import { setAssetScope } from '../store/scope';
import { askWorkflowDetails, type Details, resolveAssetName } from './details';

/** What the ids of new entries begin with. */
const PREFIXES: Record<AssetKind, string> = { workflow: 'wf', images: 'images', asset: 'asset' };

/** Where an entry goes that the user has named. */
interface Place {
  kind: AssetKind;
  suggested: string;
  details: Details;
  /** The entry that it replaces. */
  existing?: ListedAsset;
}

/** What the user has written of an entry that could not be stored, by what is suggested for it: it is offered again. */
const unsaved = new Map<string, Details>();

/** Asks what a new entry is called, and what gives way to it. Null when the user gives it up. */
export async function askForPlace(
  kind: AssetKind,
  suggested: string,
  template: Asset['graph'] | null = null,
): Promise<Place | null> {
  const known = unsaved.get(suggested) ?? { name: suggested, category: '', description: '' };
  const named = await askWorkflowDetails(known, template, kind);
  const resolved = named && (await resolveAssetName(named, kind, await libraryAssets()));
  if (!resolved || !(resolved.existing || (await makesRoomFor(1)))) return null;
  unsaved.set(suggested, named);
  return { kind, suggested, ...resolved };
}

/**
 * Stores an entry in its place. `fill` answers what the kind has of its own, and tells each picture that it stores for it:
 * these go when the entry does not come.
 */
export async function keepAsset(
  { kind, suggested, details, existing }: Place,
  fill: (stored: (file: string) => void) => Promise<Partial<Asset> & Pick<Asset, 'preview'>>,
): Promise<void> {
  const files: string[] = [];
  // Pictures are often saved set by set.
  if (kind !== 'images') closeCanvasDrawers();
  const keep = async () => {
    const fields = await fill((file) => files.push(file));
    await storeAsset({
      id: existing?.id ?? PREFIXES[kind] + Date.now().toString(36),
      ...details,
      version: Math.max(1, existing?.version || 1) + (existing ? 1 : 0),
      ...fields,
    });
    unsaved.delete(suggested);
    setAssetScope(kind === 'workflow' ? 'workflow' : 'common');
  };
  try {
    await lasting({ scope: null, running: 1, job: '资产保存' }, keep());
  } catch (failure) {
    await request('library:release', files).catch(() => {});
    throw failure;
  }
}
