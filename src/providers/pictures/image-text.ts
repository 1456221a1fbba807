import { imageTypeOf } from '../../contract/image-type';

/**
 * Services send and take pictures as texts: a data URL, bare base64 or a web address. Whatever comes is brought to one
 * form, a data URL in the standard alphabet that names the type which the bytes have.
 */
export function normalizeImageDataURL(raw: string | null | undefined): string {
  const text = fromItsLastPicture((raw ?? '').trim().replace(/^['"]/, '').replace(/['"]$/, ''));
  if (/^https?:\/\//i.test(text)) return text;
  if (/^data:image\//i.test(text)) {
    const comma = text.indexOf(',');
    if (comma < 0) return text;
    const payload = normalizeBase64(text.slice(comma + 1));
    const declared = /^data:([^;,]*)/i.exec(text)?.[1];
    return `data:${imageMimeFromBase64(payload) || declared || 'image/png'};base64,${payload}`;
  }
  const payload = normalizeBase64(text);
  const type = /[^A-Za-z0-9+/=]/.test(payload) ? '' : imageMimeFromBase64(payload);
  return type ? `data:${type};base64,${payload}` : text;
}

/** Whether a text is a picture by its first bytes. */
export function imageDataURLSignatureValid(text: string): boolean {
  const url = normalizeImageDataURL(text);
  return /^data:image\//i.test(url) && imageMimeFromBase64(payloadOf(url)) !== '';
}

/** A base64 text in the standard alphabet, without white space and filled up. */
function normalizeBase64(text: string): string {
  const digits = text.replace(/\s+/g, '').replaceAll('-', '+').replaceAll('_', '/');
  return digits + '='.repeat((4 - (digits.length % 4)) % 4);
}

/** The type that a picture's first bytes tell; empty when they are no picture's. */
function imageMimeFromBase64(text: string): string {
  return imageTypeOf(decodeBase64(text.slice(0, 48)));
}

/** What stands after the first comma of a data URL; empty when there is none. */
export function payloadOf(url: string): string {
  const comma = url.indexOf(',');
  return comma < 0 ? '' : url.slice(comma + 1);
}

/** Takes what can be read: foreign characters are skipped, and a last group that was cut off gives its whole bytes. */
export function decodeBase64(text: string): Uint8Array<ArrayBuffer> {
  const digits = text.replace(/=.*/s, '').replace(/[^A-Za-z0-9+/]/g, '');
  const letters = atob(digits.length % 4 === 1 ? digits.slice(0, -1) : digits);
  const bytes = new Uint8Array(letters.length);
  for (let at = 0; at < bytes.length; at++) bytes[at] = letters.charCodeAt(at);
  return bytes;
}

/** Some services write a sentence before the picture. */
function fromItsLastPicture(text: string): string {
  return text.slice(Math.max(0, text.lastIndexOf('data:image/')));
}
