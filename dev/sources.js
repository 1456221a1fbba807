import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

const FOLDER = fileURLToPath(new URL('../src', import.meta.url));

/** @typedef {{ file: string, text: string }} Source */

/** The application's own sources, by their paths below `src/`. @returns {Source[]} */
export function sources() {
  return readdirSync(FOLDER, { recursive: true, encoding: 'utf8' })
    .filter((file) => file.endsWith('.ts'))
    .map((file) => ({ file: file.replaceAll('\\', '/'), text: readFileSync(join(FOLDER, file), 'utf8') }));
}
