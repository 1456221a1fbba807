/*
 * Reads a product from its shop page, and takes a product's picture into a project. Both paths
 * refuse an address that is malformed or not http/https before anything is requested, fetch
 * through askShop with a limit, and then check the status. Whatever throws while fetching, reading
 * or storing comes back as a failed Outcome.
 */
import type { Outcome } from '../../contract/outcome';
import { failureText } from '../../contract/plain';
import type { ProductMeta, SavedProductPicture } from '../../contract/products';
import settings from '../../contract/service-settings.json';
import { miniature, writeImageBytes } from '../../storage/main';
import { MOST_CHARACTERS, productMetadataFromHtml } from './product-html';
import { askShop, pageText } from './shops';

const PAGE_LIMIT = 20_000;

const PICTURE_LIMIT = 30_000;
const MOST_PICTURE_BYTES = 20 * 1024 * 1024;
const THUMB_WIDTH = 96;
/** Some shops give their pictures only to who comes from their pages. */
const REFERER = `https://${settings.marketplace.items[0]}/`;

/** Reads what a shop's page says of its product. */
export async function readProductPage(text: string, signal?: AbortSignal): Promise<Outcome<ProductMeta>> {
  if (!URL.canParse(text)) return { ok: false, msg: '商品链接格式不正确' };
  const { href: link, protocol } = new URL(text);
  if (!/^https?:$/.test(protocol)) return { ok: false, msg: '只支持 http/https 商品链接' };
  try {
    const headers = { 'Accept-Language': 'zh-CN,zh;q=0.9,en;q=0.7' };
    const page = { url: link, headers, limit: PAGE_LIMIT, admit: (next: URL) => refuseLogin(next, link), signal };
    // A character takes up to three bytes.
    const answer = await askShop(page, MOST_CHARACTERS * 3);
    if (!isFine(answer.status)) return { ok: false, msg: `商品页返回 HTTP ${answer.status}` };
    // A picture address that can't be resolved makes this throw, and the whole page then fails,
    // even one with a title and a price.
    const product = productMetadataFromHtml(pageText(answer).slice(0, MOST_CHARACTERS), link);
    const isKnown = product.title || product.brand || product.price > 0;
    return isKnown ? { ok: true, link, ...product } : { ok: false, msg: '商品页没有提供可读取的标题或价格' };
  } catch (failure) {
    return { ok: false, msg: failureText(failure) };
  }
}

/** Who isn't known to a shop is led to its login, whose title is no product's. */
function refuseLogin(next: URL, asked: string): void {
  // Only host and path are matched, run together: login.taobao.com/member/login.jhtml counts,
  // while an item page with "login" in its query doesn't.
  const isLogin = (address: URL) => /\b(log|sign)-?in\b|\bpassport\b/i.test(address.hostname + address.pathname);
  // An address that looks like a login from the start is let through, as nobody was led away from
  // a product.
  if (isLogin(next) && !isLogin(new URL(asked))) throw new Error('商品页需要登录后才能查看，请手动填写');
}

/** Makes a shop's picture one of the project's. */
export async function saveProductImage(
  projectPath: string,
  text: string,
  signal?: AbortSignal,
): Promise<Outcome<SavedProductPicture>> {
  if (!URL.canParse(text)) return { ok: false, msg: '商品图片地址不正确' };
  const { href: url, protocol } = new URL(text);
  if (!/^https?:$/.test(protocol)) return { ok: false, msg: '商品图片地址不支持' };
  try {
    const picture = { url, headers: { Referer: REFERER }, limit: PICTURE_LIMIT, signal };
    // One byte more than allowed is asked for, so that a body of exactly 20,971,520 bytes passes
    // and a longer one shows as too long.
    const { status, body } = await askShop(picture, MOST_PICTURE_BYTES + 1);
    if (!isFine(status)) return { ok: false, msg: `商品图片返回 HTTP ${status}` };
    if (body.length === 0 || body.length > MOST_PICTURE_BYTES) return { ok: false, msg: '商品图片大小异常' };
    const stored = await writeImageBytes(projectPath, body, { origin: 'taobao-' });
    if (!stored.ok) return stored;
    // The picture is stored by now: without a miniature the answer is still ok, with an empty
    // thumb and 0 for both sizes.
    const small = await miniature(body, THUMB_WIDTH);
    const thumb = small ? `data:image/png;base64,${small.png.toString('base64')}` : '';
    return { ok: true, name: stored.name, thumb, width: small?.w ?? 0, height: small?.h ?? 0 };
  } catch (failure) {
    return { ok: false, msg: failureText(failure) };
  }
}

function isFine(status: number): boolean {
  return status >= 200 && status < 300;
}
