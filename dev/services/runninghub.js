/*
 * Covers uploads, two ways to start a picture, and polling. An upload puts bytes into the shared
 * tasks under a new name; generate and runApp look them up by that name and begin a task, whose id
 * query then asks about.
 */
import { json } from './troubles.js';

/** @type {import('./index.js').Route[]} */
export const runninghubRoutes = [
  ['POST', /\/uc\/openapi\/accountStatus$/, () => json({ code: 0, data: { remainMoney: '88.50', currency: 'CNY' } })],
  ['POST', /\/media\/upload\/binary$/, upload],
  ['POST', /\/seedream-v5-pro\/(text|image)-to-image$/, generate],
  ['POST', /\/run\/ai-app\/[^/]+$/, runApp],
  ['POST', /\/openapi\/v2\/query$/, query],
];

/** @type {import('./index.js').Run} */
function upload({ host, body }, { tasks }) {
  const fileName = tasks.keep(body.file.bytes);
  return json({ code: 0, data: { fileName, download_url: `${host}/files/${fileName}` } });
}

/** @type {import('./index.js').Run} */
function generate({ host, body }, services) {
  const { width, height, imageUrls: [reference = ''] = [] } = body;
  // The bare file name and the download_url from upload both work, since the lookup uses only what
  // follows the last slash. An unknown name gives null, and a room is drawn.
  const photograph = services.tasks.file(reference);
  const make = async () => services.publish(await services.draw({ width, height }, photograph), host);
  return json({ taskId: services.tasks.begin(make), status: 'QUEUED' });
}

/** Enlarges or redraws the first picture that it was given. @type {import('./index.js').Run} */
function runApp({ host, body }, services) {
  // Only the first node's value is read, so the picture must lead the list.
  const [{ fieldValue }] = body.nodeInfoList;
  const photograph = services.tasks.file(fieldValue);
  const make = async () => services.publish(await services.draw(null, photograph), host);
  return json({ taskId: services.tasks.begin(make) });
}

/** @type {import('./index.js').Run} */
async function query({ body }, { tasks }) {
  const url = await tasks.ask(body.taskId);
  // An unknown task is told by the code in the body; the HTTP status stays 200.
  if (url === undefined) return json({ code: 404, msg: 'TASK_NOT_FOUND' });
  return json(
    url ? { status: 'SUCCESS', results: [{ url, outputType: 'png' }] } : { status: 'RUNNING', results: null },
  );
}
