// Draws the letter marks of the services and of those who make models: node resources/make-logos.js

import { mkdirSync, writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import sharp from 'sharp';

const FOLDER = fileURLToPath(new URL('../src/page/public/logos/', import.meta.url));

/** Each file with its letters and the colour behind them: muted, and legible on light and dark. */
const MARKS = {
  'google.svg': ['G', '#5f7fa3'],
  'openai.svg': ['O', '#5d8a7d'],
  'anthropic.svg': ['A', '#b07a5e'],
  'deepseek.svg': ['D', '#6474a8'],
  'volc.svg': ['V', '#5a8f9c'],
  'flux.svg': ['F', '#7d7d7a'],
  'alibaba.svg': ['Q', '#b3824e'],
  'stability.svg': ['S', '#8a719f'],
  'kuaishou.svg': ['K', '#b0705f'],
  'tencent.svg': ['H', '#5b86ad'],
  'zhipu.svg': ['Z', '#6b7fae'],
  'xai.svg': ['X', '#6b6b69'],
  'midjourney.svg': ['M', '#76808c'],
  'generic.svg': ['AI', '#85807a'],
  'provider-dazevi.png': ['d', '#83a0b2'],
  'provider-volc.png': ['V', '#5a8f9c'],
  'provider-openai.png': ['O', '#5d8a7d'],
  'provider-runninghub.ico': ['R', '#8b8f5c'],
  'provider-deepseek.ico': ['D', '#6474a8'],
};

mkdirSync(FOLDER, { recursive: true });
for (const [name, [letters, colour]] of Object.entries(MARKS)) {
  const drawing = mark(letters, colour);
  writeFileSync(FOLDER + name, name.endsWith('.svg') ? drawing : await picture(name, drawing));
}

function mark(letters, colour) {
  const size = letters.length > 1 ? 13 : 17;
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 32 32" width="32" height="32">
  <title>${letters}</title>
  <rect width="32" height="32" rx="8" fill="${colour}"/>
  <text x="16" y="${16 + size * 0.36}" fill="#fff" font-family="Helvetica, Arial, sans-serif" font-size="${size}" font-weight="600" text-anchor="middle">${letters}</text>
</svg>
`;
}

async function picture(name, drawing) {
  const png = await sharp(Buffer.from(drawing), { density: 192 })
    .resize(64, 64)
    .png({ compressionLevel: 9 })
    .toBuffer();
  return name.endsWith('.ico') ? Buffer.concat([iconHead(png.length), png]) : png;
}

/** An icon file is a list of pictures; this one has a single PNG of 64 × 64. */
function iconHead(length) {
  const head = Buffer.alloc(22);
  head.writeUInt16LE(1, 2);
  head.writeUInt16LE(1, 4);
  head.writeUInt8(64, 6);
  head.writeUInt8(64, 7);
  head.writeUInt16LE(1, 10);
  head.writeUInt16LE(32, 12);
  head.writeUInt32LE(length, 14);
  head.writeUInt32LE(head.length, 18);
  return head;
}
