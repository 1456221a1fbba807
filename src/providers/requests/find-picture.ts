import { asRecord } from '../../contract/plain';
import { RECEIVED } from '../../contract/services';

/** A picture that has been taken out of an answer, wherever its address stands among the words. */
const ADDRESS = new RegExp(`${RECEIVED}/[\\w-]{36}`);

/** A picture that lies with the service and is shown among the words. Other links there lead to pages. */
const SHOWN_LINK = /!\[[^\]]*\]\((https?:\/\/[^\s)]+)/i;

/** A link to a picture, by its name. */
const NAMED_LINK = /https?:\/\/[\w.~:/%@+-]+\.(?:png|jpe?g|webp)(?:\?[\w.~:/%@+&=-]*)?/i;

/** Finds the picture in an answer, on whatever way it was asked for: the address where it is, or null. */
export function parseImagesResponse(reply: unknown): string | null {
  const { data, images } = asRecord(reply);
  const items = data !== undefined && data !== null ? [data].flat() : Array.isArray(images) ? images : [];
  const [first] = items;
  const { b64_json, url, image_url } = asRecord(first);
  return text(first) ?? text(b64_json) ?? text(url) ?? text(asRecord(image_url).url) ?? parseChatImage(reply);
}

/** Finds the picture where a model that was spoken to has put it. Each does so in its own way. */
function parseChatImage(reply: unknown): string | null {
  const { images, content, image } = messageOf(reply);
  const [first] = Array.isArray(images) ? images : [];
  const parts = Array.isArray(content) ? content : [];
  return (
    text(asRecord(asRecord(first).image_url).url) ??
    parts.map(imageOfPart).find((found) => found) ??
    (typeof content === 'string' ? ADDRESS.exec(content)?.[0] : null) ??
    text(asRecord(image).url) ??
    ((typeof content === 'string' && SHOWN_LINK.exec(content)?.[1]) || null)
  );
}

/** The address of a picture that a service has put where no other does. What it repeats of the request is none. */
export function strayPicture(reply: unknown): string | null {
  const text = JSON.stringify(reply, (name, value) => (name === 'input' ? undefined : value));
  return (ADDRESS.exec(text) ?? NAMED_LINK.exec(text))?.[0] ?? null;
}

export function messageOf(reply: unknown): Record<string, unknown> {
  return asRecord(firstChoice(reply).message);
}

/** A model that is spoken to can give several answers at once. Only one was asked for. */
export function firstChoice(reply: unknown): Record<string, unknown> {
  const { choices } = asRecord(reply);
  return asRecord(Array.isArray(choices) && choices[0]);
}

function imageOfPart(part: unknown): string | null {
  const { type, image_url, url, data, inlineData, inline_data, b64_json } = asRecord(part);
  const address = text(image_url) ?? text(asRecord(image_url).url);
  if (type === 'image_url' && address) return address;
  const named = type === 'image' || type === 'output_image' ? (address ?? text(url) ?? text(data)) : null;
  return named ?? text(asRecord(inlineData ?? inline_data).data) ?? text(b64_json);
}

function text(value: unknown): string | null {
  return typeof value === 'string' && value ? value : null;
}
