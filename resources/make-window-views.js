// Draws the views that rooms can have out of their windows, in some minutes: node resources/make-window-views.js [view…]

import { mkdirSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { isMainThread, Worker, workerData } from 'node:worker_threads';
import { develop, photograph } from './window-views/camera.js';

const FOLDER = fileURLToPath(new URL('../src/page/public/assets/light-exterior/', import.meta.url));
const VIEWS = ['city-dusk', 'mountain-mist', 'ocean-noon', 'courtyard', 'snow-peak', 'rain-night'];

if (isMainThread) {
  mkdirSync(FOLDER, { recursive: true });
  const wanted = process.argv.slice(2);
  // Each view is drawn in its own thread, where this same file runs the other branch with the
  // view's name as workerData.
  for (const name of wanted.length ? wanted : VIEWS) new Worker(new URL(import.meta.url), { workerData: name });
} else {
  const { view } = await import(`./window-views/${workerData}.js`);
  const size = { width: 1200, height: 750 };
  // A view either draws itself or is traced by `photograph`; spread last, its own settings win
  // over the 4 samples.
  const light = 'draw' in view ? view.draw(size) : photograph({ ...size, samples: 4, ...view });
  await develop(light, { ...size, file: `${FOLDER}${workerData}.jpg` });
}
