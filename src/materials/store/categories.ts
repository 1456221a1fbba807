import { materialCategoryOptions, type SlotKey } from './slots';

/** Names that have less in common are two materials. */
const LEAST = 4;

const SIGNS = /[“”"'`·,，。；;、/\\()[\]{}]/g;
const FILLING = /材质|材料|表面|饰面|颜色|色/g;

/** What a name says of the colour. For a user, the kind of wood and the temperature of the light are colours, too. */
const COLOURS = /\d+k|胡桃|樱桃|[黑白灰红橙黄绿青蓝紫棕褐咖米银粉金茶驼杏奶墨橡柚枫榆檀浅深淡暗亮暖冷]/g;

/**
 * The usual name for a material of this surface, for one that was found in other words. A name with another colour, with one
 * more or one less, is another material: it stays as it is.
 */
export function normalizeMaterialCategory(slot: SlotKey, value: string): string {
  const name = value.trim();
  const known = materialCategoryOptions(slot);
  const wanted = simplified(name);
  if (!wanted || known.includes(name)) return name;
  const [best] = known
    .filter((each) => coloursIn(each) === coloursIn(name))
    .map((each) => ({ each, score: likeness(wanted, simplified(each)) }))
    .sort((one, other) => other.score - one.score);
  return best && best.score >= LEAST ? best.each : name;
}

function simplified(name: string): string {
  return name.toLowerCase().replace(SIGNS, '').replace(FILLING, '').replace(/\s/g, '');
}

function coloursIn(name: string): string {
  const words = name.toLowerCase().replaceAll('金属', '').match(COLOURS) ?? [];
  return words.sort().join();
}

function likeness(wanted: string, known: string): number {
  if (!known) return 0;
  if (known === wanted) return 100;
  const shorter = Math.min(known.length, wanted.length);
  // Of one sign, such as that for wood, there is no telling what else it is.
  if (shorter > 1 && (known.includes(wanted) || wanted.includes(known))) return shorter + 20;
  const pairs = Array.from({ length: wanted.length - 1 }, (_, at) => wanted.slice(at, at + 2));
  return 2 * pairs.filter((pair) => known.includes(pair)).length;
}
