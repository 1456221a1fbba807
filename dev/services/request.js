import { buffer } from 'node:stream/consumers';

/**
 * @typedef {object} SeenRequest what a service has been asked
 * @property {string} host the origin of the service that was meant
 * @property {string} method
 * @property {string} path without the query
 * @property {string} key what the authorisation says behind "Bearer "
 * @property {import('node:http').IncomingHttpHeaders} headers
 * @property {Record<string, any>} body the fields of the JSON record or of the form; files are records of name, type and bytes
 * @property {string} text the body as it came
 */

/** @param {import('node:http').IncomingMessage} incoming @returns {Promise<SeenRequest>} */
export async function readRequest(incoming) {
  const { method = 'GET', url = '/', headers } = incoming;
  const content = await buffer(incoming);
  // Asked in the place of another server, the address begins with that server's.
  const meant = /^\/https?:/.test(url) ? url.slice(1) : `http://${headers.host}${url}`;
  const { origin, pathname } = new URL(meant);
  return {
    host: origin,
    method,
    path: pathname,
    key: (headers.authorization ?? '').replace(/^Bearer /, ''),
    headers,
    body: await readFields(content, headers['content-type'] ?? ''),
    text: content.toString('latin1'),
  };
}

/** @param {Buffer} content @param {string} type @returns {Promise<Record<string, any>>} */
async function readFields(content, type) {
  if (content.length === 0) return {};
  if (type.includes('json')) return JSON.parse(content.toString());
  if (!type.startsWith('multipart/form-data')) return {};
  const form = await new Response(/** @type {any} */ (content), { headers: { 'content-type': type } }).formData();
  /** @type {Record<string, any>} */
  const fields = {};
  for (const name of new Set(form.keys())) {
    const values = await Promise.all(form.getAll(name).map(readField));
    fields[name] = values.length === 1 ? values[0] : values;
  }
  return fields;
}

/** @param {string | File} field */
async function readField(field) {
  if (typeof field === 'string') return field;
  return { name: field.name, type: field.type, bytes: Buffer.from(await field.arrayBuffer()) };
}
