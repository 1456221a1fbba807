/*
 * Runs the search for unused exports on seven small files held in memory and compares its
 * complaints word for word.
 */
import { expect, test } from 'vitest';
import { unusedExports } from './unused.js';

test('an export that no other file takes is named with its line', () => {
  // Calling drawLate() without an import does not count, and Shape is asked of './icons', which
  // does not hand it on. HELLO and late pass because their whole files are taken.
  const files = {
    'shell/icons/index.ts': "export { draw as icon } from './draw';\nexport const size = 20;\nexport const edge = 2;",
    'shell/icons/draw.ts': 'export function draw() {}\nexport async function drawLate() {}\nconst own = 1;',
    'shell/chrome.ts':
      "import { icon,\n  type Shape,\n  size } from './icons';\nimport * as words from './words';\ndrawLate();",
    'shell/icons/shape.ts': 'export interface Shape {}',
    'shell/words.ts': "export const HELLO = '你好';",
    'shell/late.ts': 'export const late = 1;',
    'main.ts': "const { late } = await import('./shell/late');",
  };
  expect(unusedExports(Object.entries(files).map(([file, text]) => ({ file, text })))).toEqual([
    "src/shell/icons/index.ts:3 exports 'edge': nobody else takes it",
    "src/shell/icons/draw.ts:2 exports 'drawLate': nobody else takes it",
    "src/shell/icons/shape.ts:1 exports 'Shape': nobody else takes it",
  ]);
});
