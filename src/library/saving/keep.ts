import { selection } from '../../canvas/stage/selection';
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
  /** What is to be kept, for when that does not work. */
  subject: string;
  details: Details;
  /** The entry that it replaces. */
  existing?: ListedAsset;
}

/** What the user has written of an entry that could not be stored, by what it is to hold: it is offered again. */
const unsaved = new Map<string, Details>();

/** Asks what a new entry is called, and what gives way to it. Null when the user gives it up. */
export async function askForPlace(
  kind: AssetKind,
  suggested: string,
  template: Asset['graph'] | null = null,
): Promise<Place | null> {
  const subject = [suggested, ...selection().map(({ vdId }) => vdId)].join();
  const known = unsaved.get(subject) ?? { name: suggested, category: '', description: '' };
  const named = await askWorkflowDetails(known, template, kind);
  const resolved = named && (await resolveAssetName(named, kind, await libraryAssets()));
  if (!resolved || !(resolved.existing || (await makesRoomFor(1)))) return null;
  unsaved.set(subject, named);
  return { kind, subject, ...resolved };
}

/**
 * Stores an entry in its place. `fill` answers what the kind has of its own, and tells each picture that it stores for it:
 * these go when the entry does not come.
 */
export async function keepAsset(
  { kind, subject, details, existing }: Place,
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
    unsaved.delete(subject);
    setAssetScope(kind === 'workflow' ? 'workflow' : 'common');
  };
  try {
    await lasting({ scope: null, running: 1, job: '资产保存' }, keep());
  } catch (failure) {
    await request('library:release', files).catch(() => {});
    throw failure;
  }
}
