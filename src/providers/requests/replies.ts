import { isRecord } from '../../contract/plain';
import { normalizeImageDataURL } from '../pictures/image-text';

/** A longer text of base64 letters only is no sentence. */
const SHORTEST_PICTURE = 500;

/** Finds the picture in an answer, on whatever way it was asked for: a data URL, an address, or null. */
export function parseImagesResponse(reply: unknown): string | null {
  const { data, images } = recordOf(reply);
  const items = data !== undefined && data !== null ? [data].flat() : Array.isArray(images) ? images : [];
  const [first] = items;
  if (typeof first === 'string' && first) return first;
  const { b64_json, url, image_url } = recordOf(first);
  return base64(b64_json) ?? text(url) ?? text(recordOf(image_url).url) ?? parseChatImage(reply);
}

/** The same where a model that was spoken to has put it. Each does so in its own way. */
function parseChatImage(reply: unknown): string | null {
  const message = messageOf(reply);
  if (!message) return null;
  const { images, content, image } = message;
  const [first] = Array.isArray(images) ? images : [];
  return (
    text(recordOf(recordOf(first).image_url).url) ??
    (Array.isArray(content) ? firstOf(content, imageOfPart) : typeof content === 'string' ? imageIn(content) : null) ??
    text(recordOf(image).url)
  );
}

export function messageOf(reply: unknown): Record<string, unknown> | null {
  const { choices } = recordOf(reply);
  const message = Array.isArray(choices) && recordOf(choices[0]).message;
  return isRecord(message) ? message : null;
}

function imageOfPart(part: unknown): string | null {
  const { type, image_url, url, data, mime_type, mimeType, inlineData, inline_data, b64_json } = recordOf(part);
  const address = text(image_url) ?? text(recordOf(image_url).url);
  if (type === 'image_url' && image_url) return address;
  if (type === 'image' || type === 'output_image') {
    const found = address ?? text(url) ?? dataURL(data, text(mime_type) ?? text(mimeType));
    if (found) return found;
  }
  const inline = recordOf(inlineData ?? inline_data);
  return dataURL(inline.data, text(inline.mimeType) ?? text(inline.mime_type)) ?? base64(b64_json);
}

/** A picture among the words, or in their place. */
function imageIn(content: string): string | null {
  const [found] = /data:image\/[\w.+-]+;base64,[\w+/=-]+/i.exec(content) ?? [];
  if (found) return normalizeImageDataURL(found);
  const bare = content.trim();
  if (bare.length <= SHORTEST_PICTURE || /[^\w+/=-]/.test(bare)) return null;
  const url = normalizeImageDataURL(bare);
  return url.startsWith('data:image/') ? url : null;
}

function base64(value: unknown): string | null {
  return typeof value === 'string' && value ? normalizeImageDataURL(value) : null;
}

function dataURL(data: unknown, type: string | null): string | null {
  return typeof data === 'string' && data ? normalizeImageDataURL(`data:${type ?? 'image/png'};base64,${data}`) : null;
}

function text(value: unknown): string | null {
  return typeof value === 'string' && value ? value : null;
}

function recordOf(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {};
}

function firstOf<One, Found>(list: One[], find: (one: One) => Found | null): Found | null {
  for (const one of list) {
    const found = find(one);
    if (found) return found;
  }
  return null;
}
