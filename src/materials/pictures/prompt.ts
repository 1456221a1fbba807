/*
 * Puts a room's materials into words for the prompt. materialPromptText serves requests that may
 * carry a sheet of pictures: it names the surfaces, ties them to the numbered cells and forbids
 * spreading one material to another surface. materialNames serves requests of words alone and
 * tells which pictures get lost. Both start from namedMaterials, which walks the slots in their
 * fixed order.
 */
import type { MaterialNames, MaterialUse } from '../../generation/inputs';
import { composePromptSections, type PromptSection } from '../../providers/prompts/sections';
import { type MaterialEntry, type MaterialSet, orderedSurface } from '../store/entries';
import { MATERIAL_SLOTS } from '../store/slots';
import { COMMON, materialReferenceEntries } from './reference-entries';
import type { MaterialCell } from './sheet';

interface NamedMaterial {
  label: string;
  name: string;
  entry: MaterialEntry;
}

const STRUCTURE = '物理结构、灯槽、门窗、柜体分缝、家具位置和相机角度仍以图1为最高优先级。';

/** What is asked for the materials of a room, of which these stand on the sheet that goes along. */
export function materialPromptText(set: MaterialSet, cells: readonly MaterialCell[], use: MaterialUse): string {
  // Compares by identity, so the cells must hold the very entry objects of this set; a copied set
  // would match nothing.
  const isSeen = ({ entry }: NamedMaterial) => cells.some((cell) => cell.entry === entry);
  // A surface without a name of its own stays only if its picture made it onto the sheet. One
  // whose picture could not be read would say no more than "地面=地面".
  const named = namedMaterials(set).filter((each) => each.name !== each.label || isSeen(each));
  // The picture for the whole room gives a cell but no named surface, and that is enough for a
  // text.
  if (named.length + cells.length === 0) return '';
  const { engineId, model = '', isFree } = use;
  return composePromptSections(engineId, model, 'material', [
    { title: '材质作用范围：逐类别锁定', value: scope(named, cells, use), priority: 100 },
    { title: '禁止材质串用', value: limits(set, named, cells, use), priority: 110 },
    ...(isFree ? [] : [{ title: '结构优先级', value: STRUCTURE, priority: 120 }]),
  ] satisfies PromptSection[]);
}

/** What is asked for the materials of a room where the picture is made from words alone. */
export function materialNames(set: MaterialSet): MaterialNames {
  const named = namedMaterials(set).filter(({ label, name }) => name !== label);
  // What would be lost without pictures: surfaces known by picture alone, and the picture for the
  // whole room, which has no entry.
  const unnamed = materialReferenceEntries(set).filter(({ entry, label, name }) => !entry || name === label);
  return {
    text: named.map(({ label, name }) => `${label}=${name}`).join('；'),
    missing: unnamed.map(({ label }) => label),
  };
}

/** Surfaces with a picture of their own, or a name that says more than which surface it is. */
function namedMaterials(set: MaterialSet): NamedMaterial[] {
  return MATERIAL_SLOTS.flatMap(({ key }) => {
    const entry = set[key];
    if (!entry) return [];
    const label = orderedSurface(key, entry);
    // A blank name counts as none and becomes the label, which the next line takes as saying
    // nothing unless there is a picture.
    const name = entry.name?.trim() || label;
    return name !== label || entry.ref ? [{ label, name, entry }] : [];
  });
}

function scope(named: readonly NamedMaterial[], cells: readonly MaterialCell[], { keepsOthers }: MaterialUse): string {
  const only = keepsOthers ? '仅应用以下明确列出的材质' : '以下类别必须使用列出的材质';
  if (cells.length === 0) return `${only}：${named.map(({ label, name }) => `${label}=${name}`).join('；')}`;
  // The fallback is for a sheet that holds just the picture for the whole room, where no surface
  // is named.
  const listed = named.map((material) => inWords(material, cells)).join('；') || '以材质参考图标签为准';
  // Uses the number the cell carries, not its place in the list. If the first of two pictures
  // could not be read, the other is still called 2.
  const order = cells.map(({ number, label, name }) => `${number}.${label}=${name}`).join('，');
  return `${only}，参考图标签与类别必须一一对应：${listed}；材质参考图按顺序对应：${order}`;
}

/** With the colour that is seen on the sheet: another one would contradict it. */
function inWords({ label, name, entry }: NamedMaterial, cells: readonly MaterialCell[]): string {
  const cell = cells.find((each) => each.entry === entry);
  const tone = cell?.isTinted ? '，参考图已按此色调调色' : '';
  return cell ? `${label}=${name}(${cell.color}${tone})` : `${label}=${name}`;
}

function limits(
  set: MaterialSet,
  named: readonly NamedMaterial[],
  cells: readonly MaterialCell[],
  { keepsOthers }: MaterialUse,
): string {
  // Surfaces the text says nothing about. The custom slot is left out, as it stands for no fixed
  // surface.
  const others = MATERIAL_SLOTS.filter(({ key }) => key !== 'custom' && !named.some(({ entry }) => entry === set[key]));
  // A cell without entry is the picture for the whole room. It covers the unnamed surfaces, so
  // this comes before the rule that they keep their material from 图1.
  if (cells.some(({ entry }) => !entry)) return `${COMMON}对应所有未单独列出的表面，不用于已单独列出的类别。`;
  if (keepsOthers && others.length > 0) {
    const labels = others.map(({ label }) => label).join('、');
    return `以下未列出的材质必须完全沿用图1原材质、原颜色和原表面质感：${labels}。不得将墙面材质复制到吊顶，不得将地面材质复制到柜体或家具，不得让列出的任一材质扩散到其他类别。`;
  }
  return `不得将任一${cells.length ? '材质参考图' : '列出材质'}的颜色或纹理扩散到未明确对应的表面。`;
}
