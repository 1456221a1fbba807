import { asRecord } from '../../contract/plain';
import { RECEIVED } from '../../contract/services';

/** A picture that has been taken out of an answer, wherever its address stands among the words. */
const ADDRESS = new RegExp(`${RECEIVED}/[\\w-]{36}`);

/** The same of one that lies with the service: shown among the words, or a picture by its name. Other links lead to pages. */
const SHOWN_LINK = /(?<=!\[[^\]]*\]\()https?:\/\/[^\s)]+/i;
const NAMED_LINK = /https?:\/\/[\w.~:/%@+-]+\.(?:png|jpe?g|webp)(?:\?[\w.~:/%@+&=-]*)?/i;

/** Finds the picture in an answer, on whatever way it was asked for: the address where it is, or null. */
export function parseImagesResponse(reply: unknown): string | null {
  const { data, images } = asRecord(reply);
  const items = data !== undefined && data !== null ? [data].flat() : Array.isArray(images) ? images : [];
  const [first] = items;
  const { b64_json, url, image_url } = asRecord(first);
  return text(first) ?? text(b64_json) ?? text(url) ?? text(asRecord(image_url).url) ?? parseChatImage(reply);
}

/** The same where a model that was spoken to has put it. Each does so in its own way. */
function parseChatImage(reply: unknown): string | null {
  const { images, content, image } = messageOf(reply);
  const [first] = Array.isArray(images) ? images : [];
  const parts = Array.isArray(content) ? content : [];
  return (
    text(asRecord(asRecord(first).image_url).url) ??
    parts.map(imageOfPart).find((found) => found) ??
    (typeof content === 'string' ? ADDRESS.exec(content)?.[0] : null) ??
    text(asRecord(image).url) ??
    (typeof content === 'string' ? (SHOWN_LINK.exec(content) ?? NAMED_LINK.exec(content))?.[0] : null) ??
    null
  );
}

export function messageOf(reply: unknown): Record<string, unknown> {
  const { choices } = asRecord(reply);
  return asRecord(Array.isArray(choices) && asRecord(choices[0]).message);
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
