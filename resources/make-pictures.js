// Draws the application's PNG pictures from the vector files in this folder: node resources/make-pictures.js

import { fileURLToPath } from 'node:url';
import sharp from 'sharp';

await draw('icon.svg', 'icon.png');
await draw('avatar-default.svg', '../src/page/public/avatar-default.png');

async function draw(source, target) {
  await sharp(path(source)).png({ compressionLevel: 9 }).toFile(path(target));
}

function path(name) {
  return fileURLToPath(new URL(name, import.meta.url));
}
