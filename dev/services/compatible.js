import { bytesOf } from './jobs.js';
import { markPicture } from './pictures.js';
import { json } from './troubles.js';

/** @typedef {import('./index.js').Services} Services */
/** @typedef {import('./request.js').SeenRequest} SeenRequest */

/** What a picture looks like when nobody has said it. */
const USUAL = { width: 1024, height: 1024 };
const TIERS = { '1K': 1024, '1.5K': 1536, '2K': 2048, '4K': 4096 };

/** The calls that most services have in common. @type {import('./index.js').Route[]} */
export const compatibleRoutes = [
  [
    'GET',
    /\/models$/,
    (_, services) => json({ object: 'list', data: services.models.map((id) => ({ id, object: 'model' })) }),
  ],
  ['POST', /\/images\/generations$/, generate],
  ['POST', /\/images\/edits$/, edit],
  ['POST', /\/chat\/completions$/, chat],
];

/** @param {SeenRequest} request @param {Services} services */
async function generate(request, services) {
  const { body } = request;
  const [reference] = [body.image ?? []].flat();
  const photograph = reference ? bytesOf(reference) : null;
  const layers = body.layer_decomposition ? 3 : 1;
  const data = [];
  for (let i = 0; i < layers; i++) {
    const picture = await services.draw(sizeOf(body), photograph);
    const isMarked = /seedream/.test(body.model) && body.watermark !== false;
    data.push(await item(request, isMarked ? await markPicture(picture) : picture, services));
  }
  return json({ created: 1, data });
}

/** @param {SeenRequest} request @param {Services} services */
async function edit(request, services) {
  const { body } = request;
  const [photograph] = [body.image ?? body['image[]'] ?? []].flat();
  if (!photograph) return json({ error: { message: 'image is required' } }, 400);
  const picture = await services.draw(sizeOf(body), photograph.bytes);
  return json({ created: 1, data: [await item(request, picture, services)] });
}

/** @param {SeenRequest} request @param {Services} services */
async function chat(request, services) {
  const { body } = request;
  const parts = (body.messages ?? []).flatMap((/** @type {any} */ { content }) => content);
  // Who wants words says how they are to come.
  const message = body.stream === undefined ? await pictureMessage() : textMessage();
  return json({ id: 'chat', model: body.model, choices: [{ index: 0, finish_reason: 'stop', message }] });

  async function pictureMessage() {
    const [, photograph] =
      /base64,(.*)/.exec(parts.find((/** @type {any} */ part) => part.image_url)?.image_url.url) ?? [];
    const picture = await services.draw(sizeOf(body), photograph ? Buffer.from(photograph, 'base64') : null);
    const url = `data:image/png;base64,${picture.toString('base64')}`;
    return { role: 'assistant', content: '', images: [{ type: 'image_url', image_url: { url } }] };
  }

  function textMessage() {
    return { role: 'assistant', content: services.words };
  }
}

/** A picture as the asker wants it: in the answer, or at an address. */
/** @param {SeenRequest} request @param {Buffer} picture @param {Services} services */
async function item({ host, body }, picture, services) {
  const inAnswer = body.response_format === 'b64_json' || /^(chat)?gpt-image/i.test(body.model);
  return inAnswer ? { b64_json: picture.toString('base64') } : { url: services.publish(picture, host) };
}

/** @param {Record<string, any>} body @returns {{ width: number, height: number } | null} null follows the photograph */
function sizeOf({ size = '', image_size: tier = '', aspect_ratio: aspect = '' }) {
  const [, width, height] = /^(\d+)x(\d+)$/.exec(size) ?? [];
  if (width && height) return { width: Number(width), height: Number(height) };
  const side = TIERS[/** @type {keyof typeof TIERS} */ (tier || size)];
  const [across = 0, down = 0] = aspect.split(':').map(Number);
  if (!across || !down) return side ? { width: side, height: side } : null;
  const scale = (side ?? USUAL.width) / Math.max(across, down);
  return { width: Math.round(across * scale), height: Math.round(down * scale) };
}
