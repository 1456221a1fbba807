import { setTimeout as sleep } from 'node:timers/promises';
import type { BrowserWindow } from 'electron';
import { asRecord } from '../../contract/plain';
import type { ProductMeta } from '../../contract/products';
import { MOST_CHARACTERS, onTheWeb, priceIn, productMetadataFromHtml } from './product-html';

/** How many milliseconds before each look at the page, which fills itself little by little. */
const LOOKS = [1200, 700, 700, 700, 700, 700];
/** How long a page may take to answer a look; one that is being left never does. */
const LOOK_LIMIT = 5000;

/** Runs in the page. Where several parts could say it, the first one counts that does. */
const LOOK = `(() => {
  const text = (element) => (element?.innerText || element?.textContent || '').trim();
  const texts = (parts) => parts.map((part) => text(document.querySelector(part)));
  const first = (...parts) => texts(parts).find(Boolean) || '';
  const firstNumber = (...parts) => texts(parts).find((said) => /\\d/.test(said)) || '';
  const heading = document.querySelector('h1');
  const image = document.querySelector('#J_ImgBooth') || document.querySelector('[class*="mainPic"] img')
    || document.querySelector('[class*="MainImage"] img');
  return {
    title: heading ? text(heading) : document.title,
    brand: first('[class*="brandName"]', '[class*="brand-name"]', '[class*="shopName"]', '[class*="brand"]'),
    image: image?.currentSrc || image?.src || '',
    price: firstNumber('.tm-price', '.tm-promo-price', '[class*="mainPrice"]', '[class*="priceText"]',
      '[class*="price-value"]', '[class*="Price--"]', '[class*="price"]', '[class*="Price"]'),
  };
})()`;

/** What the product's page in a window says, as much as can be read of it. */
export async function taobaoProductFromWindow(searchWindow: BrowserWindow, url: string): Promise<ProductMeta> {
  const seen = await lookAtProduct(searchWindow);
  const html = await ask(searchWindow, 'document.documentElement.outerHTML').catch(() => '');
  const said = metadata(textIn(html), url);
  return {
    link: url,
    title: seen.title || said.title,
    brand: said.brand || seen.brand,
    image: said.image || seen.image,
    price: said.price || seen.price,
  };
}

async function lookAtProduct(window: BrowserWindow): Promise<Omit<ProductMeta, 'link'>> {
  let seen = { title: '', brand: '', image: '', price: 0 };
  for (const wait of LOOKS) {
    await sleep(wait);
    try {
      const { title, brand, image, price } = asRecord(await ask(window, LOOK));
      seen = {
        title: textIn(title),
        brand: textIn(brand),
        image: onTheWeb(textIn(image)),
        price: priceIn(textIn(price)),
      };
    } catch {
      break;
    }
    // That comes last.
    if (seen.price > 0) break;
  }
  return seen;
}

function metadata(html: string, url: string): Omit<ProductMeta, 'link'> {
  try {
    return productMetadataFromHtml(html, url);
  } catch {
    return { title: '', brand: '', image: '', price: 0 };
  }
}

async function ask(window: BrowserWindow, script: string): Promise<unknown> {
  if (window.isDestroyed()) throw new Error('the window has closed');
  const ending = new AbortController();
  const late = sleep(LOOK_LIMIT, undefined, { signal: ending.signal }).then(() => {
    throw new Error('the page does not answer');
  });
  late.catch(() => {});
  try {
    return await Promise.race([window.webContents.executeJavaScript(script), late]);
  } finally {
    ending.abort();
  }
}

function textIn(value: unknown): string {
  return typeof value === 'string' ? value.slice(0, MOST_CHARACTERS).trim() : '';
}
