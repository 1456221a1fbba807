import { decodeHTML } from 'entities';
import { Parser } from 'htmlparser2';
import { asRecord, isRecord, parseJSON } from '../../contract/plain';
import type { ProductMeta } from '../../contract/products';

/** How much of a page is read, however long it is. */
export const MOST_CHARACTERS = 2_500_000;

/** In elements. Each one that ends is looked for among all that are open, and no shop's page has so many. */
const DEEPEST = 1000;
/** So many characters are read before the next look at how deep they lead. */
const PART = 10_000;

type PageMeta = Omit<ProductMeta, 'link'>;

/** What a page says, before it is known what counts. */
interface PageWords {
  /** By their names in small letters; of several, the first that says something. */
  metas: Map<string, string>;
  title: string;
  /** Of an element that is marked as the price. */
  price: string;
  /** The bodies of the scripts that hold records and no code. */
  records: string[];
}

/** What a shop's page says of its product, however it is written. Fails only for a picture's address that leads nowhere. */
export function productMetadataFromHtml(html: string, url: string): PageMeta {
  const { metas, title, price, records } = wordsOf(html);
  const first = (...names: string[]) => names.map((name) => metas.get(name)).find(Boolean) ?? '';
  const found = {
    title: first('og:title', 'twitter:title') || title,
    brand: first('product:brand', 'og:brand'),
    image: first('og:image', 'twitter:image'),
    price: first('product:price:amount', 'og:price:amount', 'price'),
  };
  for (const record of records) {
    for (const product of productsIn(parsed(record))) {
      found.title ||= textOf(product.name);
      found.brand ||= textOf(product.brand) || textOf(asRecord(product.brand).name);
      found.image ||= imageOf(product.image);
      found.price ||= offeredPrice(product.offers);
    }
    if (found.title && found.price) break;
  }
  return {
    title: line(decodeHtmlValue(found.title)),
    brand: line(decodeHtmlValue(found.brand)),
    image: found.image && absolute(found.image, url),
    price: priceIn(found.price || price),
  };
}

/** The text with its character references replaced by what they stand for. */
function decodeHtmlValue(value: string): string {
  return decodeHTML(value);
}

/** The first price in a text, of a range the lower one; 0 without any. */
export function priceIn(text: string): number {
  const [number = ''] = /\d{1,3}(?:,\d{3})+(?:\.\d+)?|\d*\.?\d+/.exec(text) ?? [];
  return Number(number.replaceAll(',', ''));
}

function wordsOf(html: string): PageWords {
  const words: PageWords = { metas: new Map(), title: '', price: '', records: [] };
  const texts = { title: '', price: '', record: '' };
  let reading: keyof typeof texts | null = null;
  let hasTitle = false;
  let depth = 0;
  let priceDepth = 0;
  const parser = new Parser({
    onopentag(tag, attributes) {
      depth += 1;
      if (tag === 'meta') noteMeta(words.metas, attributes);
      else if (tag === 'title' && !hasTitle) reading = 'title';
      else if (tag === 'script' && /^\s*application\/ld\+json\b/i.test(attributes.type ?? '')) reading = 'record';
      else if (/^(low)?price$/i.test(attributes.itemprop ?? '') && !reading && !words.price) {
        words.price = attributes.content?.trim() ?? '';
        [reading, priceDepth] = [words.price ? null : 'price', depth];
      }
    },
    ontext(text) {
      if (reading) texts[reading] += text;
    },
    onclosetag(tag) {
      const isPrice = reading === 'price' && depth === priceDepth;
      depth -= 1;
      if (reading === 'title' && tag === 'title') {
        words.title = line(texts.title);
        hasTitle = true;
      } else if (reading === 'record' && tag === 'script') words.records.push(texts.record);
      else if (isPrice) words.price = texts.price.trim();
      else return;
      reading = null;
      texts.record = texts.price = '';
    },
  });
  for (let at = 0; at < html.length && depth < DEEPEST; at += PART) parser.write(html.slice(at, at + PART));
  parser.end();
  return words;
}

function noteMeta(metas: PageWords['metas'], attributes: Record<string, string>): void {
  const name = Object.keys(attributes).find((key) => ['property', 'name', 'itemprop'].includes(key)) ?? '';
  const key = attributes[name]?.trim().toLowerCase();
  const content = attributes.content?.trim();
  if (key && content && !metas.has(key)) metas.set(key, content);
}

/** Some shops write the quotes of their records as they would in a text. */
function parsed(record: string): unknown {
  return parseJSON(record) ?? parseJSON(decodeHtmlValue(record));
}

/** The products in a record, those at the top first. */
function productsIn(record: unknown): Record<string, unknown>[] {
  const products: Record<string, unknown>[] = [];
  const queue = [record];
  // One by one: a list can be longer than what a call takes.
  const add = (values: unknown[]) => {
    for (const value of values) if (typeof value === 'object' && value !== null) queue.push(value);
  };
  for (const value of queue) {
    if (Array.isArray(value)) add(value);
    if (!isRecord(value)) continue;
    const { '@graph': graph, '@type': type, ...others } = value;
    if (/product/i.test([type].flat().join(' '))) products.push(value);
    add([graph].flat());
    add(Object.values(others));
  }
  return products;
}

/** Of a range, the lower end. */
function offeredPrice(offers: unknown): string {
  const offer = asRecord([offers].flat()[0]);
  const specified = asRecord([offer.priceSpecification].flat()[0]);
  const one = asRecord([offer.offers].flat()[0]);
  return (
    [offer.price, offer.lowPrice, specified.price, specified.minPrice, one.price]
      .map(textOf)
      .find((text) => priceIn(text) > 0) ?? ''
  );
}

function imageOf(image: unknown): string {
  const [first] = [image].flat();
  return textOf(first) || textOf(asRecord(first).url);
}

function textOf(value: unknown): string {
  return typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '';
}

function line(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}

/** The address of a picture; empty for one that is written into the page itself, as shops do until the real one has come. */
export function onTheWeb(image: string): string {
  return /^https?:/i.test(image) ? image : '';
}

function absolute(image: string, url: string): string {
  if (!URL.canParse(image, url)) throw new Error('商品图片地址不正确');
  return onTheWeb(new URL(image, url).href);
}
