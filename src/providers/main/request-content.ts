import type { ServiceField } from '../../contract/services';
import type { Content } from '../../shell/main/network/ask-server';

export type { Content };

export function jsonContent(record: Record<string, unknown>): Content {
  return { body: Buffer.from(JSON.stringify(record)), headers: { 'content-type': 'application/json' } };
}

export async function formContent(fields: ServiceField[]): Promise<Content> {
  const form = new FormData();
  for (const field of fields) {
    if ('value' in field) form.append(field.name, field.value);
    else form.append(field.name, fileOf(field.dataURL), field.fileName);
  }
  const sent = new Response(form);
  return {
    body: Buffer.from(await sent.arrayBuffer()),
    headers: { 'content-type': sent.headers.get('content-type') ?? '' },
  };
}

function fileOf(dataURL: string): Blob {
  const comma = dataURL.indexOf(',');
  const [type = ''] = dataURL.slice('data:'.length, comma).split(';');
  return new Blob([Buffer.from(dataURL.slice(comma + 1), 'base64')], { type });
}
