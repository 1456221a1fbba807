import { afterMutation } from '../../canvas/engine/after-mutation';
import { deliver } from '../../canvas/engine/delivery';
import type { ProjectScope } from '../../canvas/engine/project-scope';
import { raise } from '../../canvas/engine/stacking';
import { storeImage } from '../../canvas/nodes/image/store-image';
import type { NodeRecord } from '../../contract/canvas-state';
import { rebuildVariant } from './variant-card';
import type { VariantNode } from './variant-node';

/**
 * Stores a picture in the project that it was made for and puts it there as a card of results, wherever the project is by
 * then. `describe` is asked at the last moment. No undo step: the caller makes one of all that it creates.
 */
export async function addVariant(
  scope: ProjectScope,
  picture: string,
  describe: (name: string, size: { w: number; h: number }) => NodeRecord,
): Promise<{ id: string; w: number; h: number; node: VariantNode | null }> {
  const stored = await storeImage(scope.project, picture);
  if (!stored.ok) throw new Error(stored.msg);
  const { name, w, h } = stored;
  const record = () => describe(name, { w, h });
  const place = () => {
    const card = rebuildVariant(record());
    raise([card]);
    afterMutation();
    return card;
  };
  const node = await deliver(scope, place, () => ({ nodes: [record()], edges: [] }));
  return { id: record().id, w, h, node };
}
