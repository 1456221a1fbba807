import { mediaOutputDataURL } from '../../canvas/stage/media/outputs';
import { nodeById } from '../../canvas/stage/node-list';
import { backOnCanvas, type ProjectScope } from '../../canvas/stage/project-scope';
import { failureText } from '../../contract/plain';
import type { ProductMeta } from '../../contract/products';
import { findProduct, readProduct, saveProductPicture } from '../shops/products';
import { SOURCE_EDGE, softItemCropDataURL } from './crops';
import { type SoftItem, softMoney } from './items';
import { listOf, openList, type ProgressTone } from './lists';
import { softInputSources } from './sources';

/** A piece, wherever its list is by the time that a shop has answered. */
interface PlacedItem {
  scope: ProjectScope;
  nodeId: string;
  itemId: string;
}

/** The most pixels on the longer side of a picture that products are looked for by. */
const SEARCHED_EDGE = 900;

/** What the marketplace says where a product has no brand. */
const NO_BRAND = '品牌';

const NO_PRODUCT = { fetched: undefined, productImageRemote: '', productImage: '', productThumb: '' };

/** The user has entered another address of a product's page, or none: what it says of the product is filled in. */
export async function matchByLink(place: PlacedItem, link: string): Promise<void> {
  const changed = await itemAt(place);
  if (!changed) return;
  listOf(place.nodeId).change(place.itemId, { ...ownOf(changed), ...NO_PRODUCT });
  if (!/^https?:\/\//i.test(link)) {
    // What was told of the product before is no longer so.
    openList(place.nodeId)?.tell('', 'done');
    return;
  }
  tell(place, '正在读取商品页价格与品牌…');
  try {
    const product = await readProduct(link);
    const item = await itemAt(place);
    // Another one has been entered meanwhile.
    if (item?.link.trim() !== link) return;
    const { title, price } = product;
    await take(place, item, { ...product, link: product.link || link });
    const found = `已读取商品信息：${title || item.name} · ${softMoney(price)}`;
    tell(place, price > 0 ? found : '已读取商品标题，但页面没有公开价格，请手动填写', 'done');
  } catch (failure) {
    tell(place, `商品信息抓取失败：${failureText(failure, '商品页读取失败')}`, 'failed');
  }
}

/** Looks for a piece on the marketplace by how it looks; the product that the user opens there is filled in, however late. */
export async function matchByPicture(place: PlacedItem): Promise<void> {
  const wanted = await itemAt(place);
  if (!wanted) return;
  tell(place, '正在准备淘宝以图搜图…');
  const picture = await pictureOf(place, wanted).catch(() => '');
  if (!picture) {
    tell(place, '这项软装没有可用的来源图片，请重新识图提取', 'failed');
    return;
  }
  let isOpen = false;
  const opened = () => {
    isOpen = true;
    const words = '淘宝窗口已打开并自动上传裁图；请登录/完成验证后在结果中点击正确商品，程序会自动回填。';
    tell(place, words);
  };
  try {
    const product = await findProduct(picture, wanted.name, { opened });
    const item = await itemAt(place);
    if (!item) return;
    await take(place, item, product, true);
    const price = product.price > 0 ? ` · ${softMoney(product.price)}` : '（页面未公开价格，请手动补充）';
    tell(place, `已回填淘宝商品${price}`, 'done');
  } catch (failure) {
    tell(place, `${isOpen ? '淘宝商品未回填' : '淘宝以图搜图失败'}：${failureText(failure)}`, 'failed');
  }
}

/**
 * Writes a product onto a piece, and then its picture. What the user has written stays, but for the price of one that they
 * have picked; what an earlier product has brought goes.
 */
async function take(place: PlacedItem, item: SoftItem, product: ProductMeta, isPicked = false): Promise<void> {
  const { image } = product;
  const list = listOf(place.nodeId);
  const isEdited = !!openList(place.nodeId);
  if (isEdited) list.change(place.itemId, productFields(item, product, isPicked));
  if (image) list.tell('已回填商品，正在保存商品主图…', 'busy');
  const saved = image ? await pictureOfProduct(place, image) : {};
  const now = await itemAt(place);
  if (!now) return;
  // Onto the node, all of it comes as one undo step.
  const fields = isEdited ? {} : productFields(now, product, isPicked);
  const isStillThere = { ...now, ...fields }.productImageRemote === image;
  if (isStillThere) listOf(place.nodeId).change(place.itemId, { ...fields, ...saved });
}

function productFields(item: SoftItem, product: ProductMeta, isPicked: boolean): Partial<SoftItem> {
  const { link, title, image, price } = product;
  const own = ownOf(item);
  const brand = product.brand === NO_BRAND ? '' : product.brand;
  return {
    ...NO_PRODUCT,
    link: link || item.link,
    name: item.name || title,
    brand: own.brand || brand,
    price: (isPicked && price) || own.price || price,
    fetched: { brand, price },
    productImageRemote: image,
  };
}

/** As a file of the project; nothing where it cannot be had. */
async function pictureOfProduct({ scope }: PlacedItem, image: string): Promise<Partial<SoftItem>> {
  try {
    const { name, thumb } = await saveProductPicture(scope.project.path, image);
    return { productImage: name, productThumb: thumb };
  } catch (failure) {
    console.warn('[furnishing] a product has no picture', failureText(failure));
    return {};
  }
}

/** What the user has written of a piece, and no product has brought. */
function ownOf({ brand, price, fetched, productThumb, productImage, productImageRemote }: SoftItem) {
  const hadProduct = !!(productThumb || productImage || productImageRemote);
  const isFetched = fetched ? { brand: brand === fetched.brand, price: price === fetched.price } : null;
  return {
    brand: (isFetched?.brand ?? hadProduct) || brand === NO_BRAND ? '' : brand,
    price: (isFetched?.price ?? hadProduct) ? 0 : price,
  };
}

/** Where it is seen, cut out; all of a rendering for a piece that has no place in any. Empty when there is none. */
async function pictureOf({ nodeId }: PlacedItem, item: SoftItem): Promise<string> {
  const crop = await softItemCropDataURL(item, SEARCHED_EDGE);
  if (crop) return crop;
  const node = nodeById(nodeId);
  const sources = node ? softInputSources(node) : [];
  return mediaOutputDataURL(nodeById(item.sourceNodeId) ?? sources[item.image] ?? sources[0], SOURCE_EDGE);
}

/** The piece as it is now, once its project is on the canvas; undefined when the user has deleted it. */
async function itemAt({ scope, nodeId, itemId }: PlacedItem): Promise<SoftItem | undefined> {
  await backOnCanvas(scope);
  return listOf(nodeId)
    .items()
    .find(({ id }) => id === itemId);
}

function tell({ scope, nodeId }: PlacedItem, words: string, tone: ProgressTone = 'busy'): void {
  if (scope.isOpen()) listOf(nodeId).tell(words, tone);
}
