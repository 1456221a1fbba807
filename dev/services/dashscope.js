/*
 * Handles picture jobs in two steps. The POST only stores a maker in the shared tasks and answers
 * its id; the GET polls by the id that ends the path. Drawing and publishing start when tasks.ask
 * finds the waiting over.
 */
import { bytesOf } from './jobs.js';
import { json } from './troubles.js';

/** @type {import('./index.js').Route[]} */
export const dashscopeRoutes = [
  ['POST', /\/services\/aigc\/image2image\/image-synthesis$/, synthesise],
  ['GET', /\/api\/v1\/tasks\/[^/]+$/, readTask],
];

/** @type {import('./index.js').Run} */
function synthesise({ host, headers, body }, services) {
  if (headers['x-dashscope-async'] !== 'enable') return json({ code: 'AccessDenied', message: 'not synchronous' }, 403);
  const photograph = bytesOf(body.input.base_image_url ?? body.input.image_url);
  const make = async () => services.publish(await services.draw(null, photograph), host);
  return json({ output: { task_status: 'PENDING', task_id: services.tasks.begin(make) } });
}

/** @type {import('./index.js').Run} */
async function readTask({ path }, { tasks }) {
  const id = path.slice(path.lastIndexOf('/') + 1);
  const url = await tasks.ask(id);
  // Undefined means an unknown id, null a running task. With a patience of 1 the first poll hears
  // RUNNING, the second gets the address.
  if (url === undefined) return json({ output: { task_id: id, task_status: 'UNKNOWN' } });
  return json({
    output: url
      ? { task_id: id, task_status: 'SUCCEEDED', results: [{ url }] }
      : { task_id: id, task_status: 'RUNNING' },
  });
}
