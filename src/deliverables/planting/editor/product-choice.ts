import { isSame } from '../../../canvas/editing/writing/merged';
import { choosePictures } from '../../../canvas/kinds/image/import/choosing';
import { storeImage } from '../../../canvas/kinds/image/store-image';
import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import { canvasNodes } from '../../../canvas/stage/node-list';
import { projectScope } from '../../../canvas/stage/project-scope';
import { fileTitle } from '../../../contract/file-names';
import { answered } from '../../../contract/outcome';
import type { SoftItem } from '../../furnishing/items';
import { isSoftNode } from '../../furnishing/soft-node';
import { ANY_FURNITURE, describedBy, NOT_PLACED, type SoftPlantItem, softPlantItemDefaults } from '../planting';
import { labelOf, softPlantItemHasImage, softPlantSourceRecord } from '../soft-plant-node';
import { softPlantFileThumb } from './thumbnails';

/** The products of the furnishing lists on the canvas that have a picture. */
export function furnishingProducts(): SoftItem[] {
  return canvasNodes().flatMap((node) =>
    isSoftNode(node) ? node.vdSoft.items.filter(({ productImage }) => productImage) : [],
  );
}

/** A picture of the canvas shows the product from now on. */
export function takeNode(item: SoftPlantItem, node: CanvasNode): void {
  take(item, { sourceNodeId: node.vdId }, labelOf(node));
}

/** It is one of a furnishing list. */
export function takeFurnishing(item: SoftPlantItem, { name, category, ...product }: SoftItem): void {
  const { productImage, productThumb } = product;
  take(item, { productImage, productThumb: productThumb.startsWith('data:') ? productThumb : '' }, name || category);
}

/** Lets the user choose a file that shows the product. Answers whether they have. */
export async function softPlantImportProductImage(item: SoftPlantItem): Promise<boolean> {
  const scope = projectScope();
  if (!scope) throw new Error('请先打开项目');
  const [file] = await choosePictures();
  if (!file) return false;
  const stored = answered(await storeImage(scope.project, file));
  const productThumb = await softPlantFileThumb(stored.name);
  take(item, { productImage: stored.name, productThumb }, fileTitle(file.name));
  return true;
}

type Product = Partial<Pick<SoftPlantItem, 'productImage' | 'productThumb' | 'sourceNodeId'>>;

/**
 * Another picture is another product, which is not placed yet. What it is says its label, unless the user has said it; a label
 * that says nothing leaves the kind of thing as it was.
 */
function take(item: SoftPlantItem, product: Product, label: string): void {
  // Nothing is known to have been said by a picture that is not there.
  const isNew = !item.said && !softPlantItemHasImage(item);
  const before = isNew ? softPlantItemDefaults() : (item.said ?? saidEarlier(item));
  const said = describedBy(label);
  if (!isNew && !said.name && said.category === ANY_FURNITURE) said.category = before.category;
  const own = {
    ...(item.category !== before.category && { category: item.category }),
    ...(item.name !== before.name && { name: item.name }),
  };
  const none = { productImage: '', productThumb: '', sourceNodeId: '' };
  const replaces = item.resultId ? item.box : item.replaces;
  Object.assign(item, none, product, NOT_PLACED, said, own, { said, replaces });
}

/** What its picture has said of a product that an earlier version has stored: that did not take note of it. */
function saidEarlier({ name, productImage, sourceNodeId }: SoftPlantItem): Pick<SoftPlantItem, 'category' | 'name'> {
  const node = softPlantSourceRecord(sourceNodeId);
  const listed = furnishingProducts().find((product) => product.productImage === productImage);
  const said = describedBy(node ? labelOf(node) : listed?.name || listed?.category);
  return isSame(describedBy(name), said) ? { ...said, name } : said;
}
