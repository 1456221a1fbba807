/*
 * Turns a call's fields into the bytes and content type of a request body, as JSON or as a
 * multipart form. On both paths, image data URLs are decoded and passed through withoutNotes
 * before anything is serialized.
 */
import type { ServiceField } from '../../contract/services';
import type { Content } from '../../shell/main/network/ask-server';
import { bytesOf } from './image-services/service-pictures';
import { withoutNotes } from './picture-notes';

export type { Content };

/** What a request carries. Its pictures tell nothing but themselves: photographs name the place where they were taken. */
export function jsonContent(record: Record<string, unknown>): Content {
  const text = JSON.stringify(record, (_name, value) =>
    typeof value === 'string' ? withoutNotesInText(value) : value,
  );
  return { body: Buffer.from(text), headers: { 'content-type': 'application/json' } };
}

export async function formContent(fields: ServiceField[]): Promise<Content> {
  const form = new FormData();
  for (const field of fields) {
    if ('value' in field) form.append(field.name, field.value);
    else form.append(field.name, fileOf(field.dataURL), field.fileName);
  }
  // Response encodes the form and picks its boundary; the content type names that boundary, so
  // both must come from this one object.
  const sent = new Response(form);
  return {
    body: Buffer.from(await sent.arrayBuffer()),
    headers: { 'content-type': sent.headers.get('content-type') ?? '' },
  };
}

function withoutNotesInText(text: string): string {
  if (!/^data:image\/[^,]*;base64,/i.test(text.slice(0, 100))) return text;
  const picture = bytesOf(text);
  const plain = withoutNotes(picture);
  // The same buffer handed back means nothing changed, so the text goes out as it came; otherwise
  // the prefix up to the comma is kept.
  return plain === picture ? text : text.slice(0, text.indexOf(',') + 1) + plain.toString('base64');
}

function fileOf(dataURL: string): Blob {
  // "data:image/png;base64,AAAA" gives "image/png".
  const [type = ''] = dataURL.slice('data:'.length, dataURL.indexOf(',')).split(';');
  return new Blob([new Uint8Array(withoutNotes(bytesOf(dataURL)))], { type });
}
