import { materialCategoryOptions, type SlotKey } from './slots';

const SIGNS = /[“”"'`·,，。；;、/\\()[\]{}\s]/g;
const FILLING = /材质|材料|表面|颜色|色/g;

/**
 * The usual name for a material of this surface, for one that was found in other words for the same. What says more, or less,
 * is another material: it stays as it is.
 */
export function normalizeMaterialCategory(slot: SlotKey, value: string): string {
  const name = value.trim();
  const wanted = simplified(name);
  return materialCategoryOptions(slot).find((known) => simplified(known) === wanted) ?? name;
}

function simplified(name: string): string {
  return name.toLowerCase().replace(SIGNS, '').replace(FILLING, '');
}
