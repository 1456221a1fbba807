/*
 * Takes an upload, starts an enlargement of it and reports on its progress. The upload's address
 * comes back as the image field of enhance, and process_id links enhance to status through the
 * shared tasks.
 */
import { json } from './troubles.js';

/** @type {import('./index.js').Route[]} */
export const topazRoutes = [
  [
    'POST',
    /\/302\/upload-file$/,
    ({ host, body }, { tasks }) => json({ data: { url: `${host}/files/${tasks.keep(body.file.bytes)}` } }),
  ],
  ['POST', /\/topazlabs\/image\/v1\/enhance\/async$/, enhance],
  ['GET', /\/topazlabs\/image\/v1\/status\/[^/]+$/, status],
];

/** @type {import('./index.js').Run} */
function enhance({ host, body }, services) {
  const { image, output_width: width, output_height: height } = body;
  // The file is looked up when the task is made, not when it is accepted; an unknown one yields a
  // room.
  const make = async () => services.publish(await services.draw({ width, height }, services.tasks.file(image)), host);
  return json({ process_id: services.tasks.begin(make) });
}

/** @type {import('./index.js').Run} */
async function status({ path }, { tasks }) {
  const url = await tasks.ask(path.slice(path.lastIndexOf('/') + 1));
  if (url === undefined) return json({ message: 'No such process' }, 404);
  return json(url ? { status: 'Completed', output: { url } } : { status: 'Processing' });
}
