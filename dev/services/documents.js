/*
 * Decides whether the service that a request was meant for would turn it down, before its route
 * runs. refusedBy picks the first rule whose pattern fits the hostname, awaits it, and turns a
 * returned status and message into a JSON error. A rule answers something falsy for whatever it
 * has no objection to, and the resulting null lets the caller go on to the route. The rules share
 * no state, and some wait for sharp to read a picture's size.
 */
import sharp from 'sharp';
import { bytesOf } from './jobs.js';
import { json } from './troubles.js';

/** @typedef {import('./request.js').SeenRequest} SeenRequest */
/** Why a service does not take a request; nothing for one that it takes. @typedef {[status: number, message: string] | undefined | false} Refusal */
/** @typedef {(request: SeenRequest) => Refusal | Promise<Refusal>} Rule */

/** What the services of these hosts refuse, by their public documents. @type {Array<[host: RegExp, rule: Rule]>} */
const RULES = [
  [/\.(volces|bytepluses)\.com$/, ark],
  [/^api\.openai\.com$/, openai],
  [/^www\.runninghub\.(ai|cn)$/, runninghub],
  [/(^|\.)302\.ai$/, topaz],
  [/^dashscope\.aliyuncs\.com$/, dashscope],
  [/^api\.replicate\.com$/, replicate],
  [/^api\.deepseek\.com$/, deepseek],
];

/** How the service that is meant refuses a request; null when its documents allow it. @param {SeenRequest} request */
export async function refusedBy(request) {
  const { hostname } = new URL(request.host);
  const [, rule] = RULES.find(([host]) => host.test(hostname)) ?? [];
  const refusal = await rule?.(request);
  if (!refusal) return null;
  const [status, message] = refusal;
  // The message stands both nested and at the top, so a client that reads either shape finds it.
  return json({ error: { message }, message }, status);
}

/**
 * The complete list of top-level names for image generation; a new field has to be added here, or
 * ark answers 400 for it.
 */
const ARK_FIELDS = [
  ...['model', 'prompt', 'image', 'size', 'seed', 'guidance_scale', 'response_format', 'output_format', 'watermark'],
  ...['stream', 'sequential_image_generation', 'optimize_prompt_options', 'layer_decomposition'],
];
/**
 * Both bounds are themselves allowed: 1280 x 720 is exactly the fewest, 4096 x 4096 exactly the
 * most.
 */
const [FEWEST_PIXELS, MOST_PIXELS] = [921_600, 16_777_216];

/** @type {Rule} */
async function ark({ path, body }) {
  if (!/^\/api\/v3(\/(images\/generations|chat\/completions|models))?$/.test(path)) return [404, 'Not found'];
  const isDrawn = /seedream/.test(body.model);
  if (path.endsWith('/chat/completions')) return isDrawn && [400, 'The model does not support this api'];
  if (!path.endsWith('/images/generations')) return;
  const unknown = Object.keys(body).find((name) => !ARK_FIELDS.includes(name));
  if (unknown) return [400, `Unknown parameter: ${unknown}`];
  // A single picture, a list and a missing field all become a flat list, so the checks below need
  // one form only.
  const pictures = [body.image ?? []].flat();
  if (pictures.length > 10) return [400, 'Invalid image: at most 10'];
  if (!pictures.every((each) => /^(https?:|data:image\/[a-z]+;base64,)/.test(each))) return [400, 'Invalid image url'];
  // A size that isn't written as digits x digits, or is missing, makes pixels NaN; both
  // comparisons are then false and it passes. 1024x768 gives 786,432 and is refused, 1024x1024
  // gives 1,048,576 and passes.
  const [, width, height] = /^(\d+)x(\d+)$/.exec(body.size ?? '') ?? [];
  const pixels = Number(width) * Number(height);
  if (pixels < FEWEST_PIXELS || pixels > MOST_PIXELS) return [400, `Invalid size: ${body.size}`];
  if (!body.layer_decomposition) return;
  if (!/-5-0-pro-\d+$/.test(body.model)) return [400, 'The model does not support layer_decomposition'];
  // Only the first picture is measured. A side that sharp doesn't report counts as 0 and so fails
  // the minimum.
  const { format, width: across = 0, height: down = 0 } = await sharp(bytesOf(pictures[0])).metadata();
  const isFit = ['png', 'jpeg'].includes(format ?? '') && Math.min(across, down) >= 512;
  return !isFit && [400, 'Invalid image: PNG or JPEG of at least 512 x 512'];
}

/** @type {Rule} */
function openai({ path, body }) {
  const { model = '', size = 'auto' } = body;
  if (path.endsWith('/chat/completions')) {
    if (/image|dall-e/.test(model)) return [404, 'This is not a chat model and thus not supported in this endpoint.'];
    if (!/^(gpt-[5-9]|o\d)/.test(model)) return;
    if (body.max_tokens) return [400, "Unsupported parameter: 'max_tokens' is not supported with this model."];
    // Without max_completion_tokens the comparison with undefined is false, so only a stated limit
    // below 100 is refused.
    return body.max_completion_tokens < 100 && [400, 'Could not finish the message: output limit was reached'];
  }
  if (!/\/images\//.test(path)) return;
  const isEdit = path.endsWith('/edits');
  if (!isEdit && body.image) return [400, "Unknown parameter: 'image'."];
  // Other models may generate but not edit, and they skip the field and size checks below.
  if (!/^gpt-image/.test(model)) return isEdit && [400, 'Invalid model'];
  const unknown = ['response_format', 'image_size', 'aspect_ratio', 'watermark'].find((name) => name in body);
  if (unknown) return [400, `Unknown parameter: '${unknown}'.`];
  // 1536x1024 becomes [1536, 1024], both multiples of 16, and passes for gpt-image-2; 1000x1000
  // fails, as 1000 leaves 8. The word auto becomes NaN and fails too, which is why the return
  // exempts it by name.
  const sides = size.split('x').map(Number);
  const isMade = /^gpt-image-2/.test(model)
    ? sides.every((/** @type {number} */ side) => side % 16 === 0 && side <= 3840)
    : ['1024x1024', '1536x1024', '1024x1536'].includes(size);
  return size !== 'auto' && !isMade && [400, `Invalid value: '${size}'`];
}

/** @type {Rule} */
function runninghub({ path, body }) {
  if (!/seedream-v5-pro\/(text|image)-to-image$/.test(path)) return;
  const { width, height, imageUrls = [] } = body;
  // Only the lower bound counts here. If a side is missing the product is NaN and the request
  // passes.
  if (width * height < FEWEST_PIXELS) return [400, `Invalid size: ${width}x${height}`];
  return imageUrls.length > 10 && [400, 'Invalid imageUrls: at most 10'];
}

/** @type {Rule} */
function topaz({ path, body }) {
  return path.endsWith('/upload-file') && body.file.type === 'image/webp' && [400, 'Invalid file type: webp'];
}

/** @type {Rule} */
async function dashscope({ path, body }) {
  if (!path.endsWith('/image-synthesis') || body.model !== 'wanx2.1-imageedit') return;
  const { base_image_url: picture, mask_image_url: mask } = body.input;
  // Both pictures are read even if the first is unfit; the size limits are then checked on the
  // image, and the mask only has to match it.
  const [drawn, marked] = await Promise.all([picture, mask].map((each) => sharp(bytesOf(each)).metadata()));
  const sides = [drawn?.width ?? 0, drawn?.height ?? 0];
  if (Math.min(...sides) < 512 || Math.max(...sides) > 4096) return [400, 'Image sides must be 512 to 4096 pixels'];
  const isSame = drawn?.width === marked?.width && drawn?.height === marked?.height;
  return !isSame && [400, 'The mask must be as large as the image'];
}

/** @type {Rule} */
function replicate({ path, headers, body }) {
  if (!path.endsWith('/v1/predictions')) return;
  // Takes 64 lowercase hex digits, alone or behind owner/name and a colon; a bare model name is
  // refused.
  if (!/^([\w-]+\/[\w-]+:)?[\da-f]{64}$/.test(body.version)) return [422, 'Invalid version'];
  // A missing header, or one without a number, falls back to 1 second and passes; wait=0 and
  // wait=61 are refused.
  const [, seconds = 1] = /^wait=(\d+)$/.exec(String(headers.prefer ?? '')) ?? [];
  return (Number(seconds) < 1 || Number(seconds) > 60) && [422, 'Prefer: wait must be between 1 and 60'];
}

/** @type {Rule} */
function deepseek({ path, body }) {
  if (/\/images\//.test(path)) return [404, 'Not found'];
  // Thinking counts as on unless it is disabled expressly, so a request that doesn't mention it is
  // held to the token minimum too.
  const isThinking = body.thinking?.type !== 'disabled';
  return isThinking && body.max_tokens < 100 && [400, 'Could not finish the message: output limit was reached'];
}
