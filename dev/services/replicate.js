/*
 * Speaks for a prediction service: a POST stores a maker as a task, and GETs ask for it until it
 * yields an address. Creating, reading and cancelling share one record builder; cancelling answers
 * from the path alone and leaves the task as it is.
 */
import { bytesOf } from './jobs.js';
import { json } from './troubles.js';

/** @type {import('./index.js').Route[]} */
export const replicateRoutes = [
  ['GET', /\/v1\/account$/, () => json({ type: 'user', username: 'designer' })],
  ['GET', /\/v1\/models\/[^/]+\/[^/]+$/, () => json({ name: 'lama', latest_version: { id: 'latest' } })],
  ['POST', /\/v1\/predictions$/, predict],
  ['GET', /\/v1\/predictions\/[^/]+$/, readPrediction],
  [
    'POST',
    /\/v1\/predictions\/[^/]+\/cancel$/,
    ({ host, path }) => json(prediction(host, path.split('/')[3], 'canceled')),
  ],
];

/** @type {import('./index.js').Run} */
function predict({ host, body }, services) {
  const photograph = bytesOf(body.input.image);
  const make = async () => services.publish(await services.draw(null, photograph), host);
  return json(prediction(host, services.tasks.begin(make), 'starting'), 201);
}

/** @type {import('./index.js').Run} */
async function readPrediction({ host, path }, { tasks }) {
  const id = path.slice(path.lastIndexOf('/') + 1);
  const url = await tasks.ask(id);
  if (url === undefined) return json({ detail: 'Not found' }, 404);
  // While the task runs, url is null and goes out as the output.
  return json({ ...prediction(host, id, url ? 'succeeded' : 'processing'), output: url });
}

/** @param {string} host @param {string | undefined} id @param {string} status */
function prediction(host, id, status) {
  // Built on the origin that was meant, so a client following these links addresses the same
  // service again.
  const get = `${host}/v1/predictions/${id}`;
  return { id, status, urls: { get, cancel: `${get}/cancel` } };
}
