import sharp from 'sharp';
import settings from '../../src/contract/service-settings.json' with { type: 'json' };

const { search, items } = settings.marketplace;
const [itemHost = '', mallHost = ''] = items;
const PICTURES = 'https://pictures.shop.example';
const LOGIN = 'https://login.shop.example/';

/** @typedef {{ title: string, shop: string, price: string, colour: string }} Product */

/** What the marketplace sells, by the addresses of the pages. @type {Record<string, Product>} */
const PRODUCTS = {
  [`https://${itemHost}/item.htm`]: {
    title: '云朵三人沙发 米白羊羔绒',
    shop: '木作生活',
    price: '￥3,280.00',
    colour: '#e8dcc8',
  },
  [`https://${mallHost}/item.htm`]: {
    title: '胡桃木单人椅',
    shop: '北欧家居旗舰店',
    price: '¥1,299.50 - 1,899.00',
    colour: '#8a5a3c',
  },
};

/**
 * A marketplace: it looks for goods by a picture, opens them in windows of their own, and wants to know first who is there
 * when it was told to. Its mall writes its pages in GBK, as many shops do. Null for what isn't its own.
 * @param {import('./request.js').SeenRequest} request @param {{ asksWhoIsThere: boolean }} marketplace
 * @returns {Promise<import('./troubles.js').Answer | null>}
 */
export async function shopAnswer({ host, path }, marketplace) {
  const address = host + path;
  if (address === search) return marketplace.asksWhoIsThere ? page(login()) : page(searchPage());
  if (address === LOGIN) {
    marketplace.asksWhoIsThere = false;
    return page(`<title>登录</title><script>location.href = ${JSON.stringify(search)}</script>`);
  }
  const product = PRODUCTS[address];
  if (product) {
    const isMall = address.includes(mallHost);
    const html = productPage(product, isMall ? 'gbk' : 'utf-8');
    return isMall ? { status: 200, type: 'text/html', body: inGBK(html) } : page(html);
  }
  if (host !== PICTURES) return null;
  return { status: 200, type: 'image/jpeg', body: await drawSofa(`#${path.slice(1)}`) };
}

/** A sofa on white paper, as shops show it. @param {string} colour */
export function drawSofa(colour) {
  const sofa = `<svg xmlns="http://www.w3.org/2000/svg" width="800" height="800" viewBox="0 0 800 800">
    <rect width="800" height="800" fill="#fff"/>
    <ellipse cx="400" cy="560" rx="320" ry="24" fill="#000" opacity=".08"/>
    <g fill="${colour}" stroke="#000" stroke-opacity=".18" stroke-width="3">
      <rect x="110" y="290" width="580" height="190" rx="44"/><rect x="70" y="380" width="110" height="160" rx="40"/>
      <rect x="620" y="380" width="110" height="160" rx="40"/><rect x="160" y="430" width="480" height="110" rx="26"/>
      <path d="M320 430v110M480 430v110"/>
    </g>
  </svg>`;
  return sharp(Buffer.from(sofa)).jpeg({ quality: 90 }).toBuffer();
}

function searchPage() {
  const goods = Object.entries(PRODUCTS).map(
    ([address, { title, price, colour }]) => `<a target="_blank" href="${address}?id=7">
      <img src="${PICTURES}/${colour.slice(1)}" width="220" alt=""><br>${title}<br>${price}</a>`,
  );
  return `<title>以图搜图</title><button class="camera-icon">以图搜图</button><input type="file" hidden>
    <p id="asked"></p><main style="display: flex; gap: 24px">${goods.join('')}</main>
    <script>
      document.querySelector('input').addEventListener('change', ({ target }) => {
        asked.textContent = '已上传 ' + target.files[0].size;
      });
    </script>`;
}

function login() {
  return `<title>淘宝网</title><h1>请登录</h1><a id="login" href="${LOGIN}">登录</a>`;
}

/** @param {Product} product @param {string} charset */
function productPage({ title, shop, price, colour }, charset) {
  return `<meta charset="${charset}"><title>${title}-商城</title><meta property="og:image" content="${PICTURES}/${colour.slice(1)}">
    <h1>${title}</h1><p class="shopName--x">${shop}</p><p class="Price--y">${price}</p>
    <img class="mainPic" src="${PICTURES}/${colour.slice(1)}" width="400" alt="">`;
}

/** @param {string} html @returns {import('./troubles.js').Answer} */
function page(html) {
  return { status: 200, type: 'text/html; charset=utf-8', body: Buffer.from(`<!doctype html>${html}`) };
}

/** @type {Map<string, number> | undefined} */
let codes;

/** The text as many Chinese pages are written, which only browsers read. @param {string} text */
export function inGBK(text) {
  if (!codes) {
    codes = new Map();
    const decoder = new TextDecoder('gbk');
    for (let code = 0x8140; code <= 0xfefe; code++)
      codes.set(decoder.decode(new Uint8Array([code >> 8, code & 255])), code);
  }
  const bytes = Array.from(text).flatMap((letter) => {
    const code = letter < '\x80' ? letter.charCodeAt(0) : (codes?.get(letter) ?? 63);
    return code < 256 ? [code] : [code >> 8, code & 255];
  });
  return Buffer.from(bytes);
}
