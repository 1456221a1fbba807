import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import type { CanvasState } from '../../../contract/canvas-state';
import { canvasCache } from './canvas-cache';
import { loadCanvasState } from './load-canvas';
import { newProjectFolder } from './test-canvas';
import { nextSave, randomNumbers, saveNumber } from './test-saves';

/*
 * For tests: lets a process save into a project, kills it at some moment, looks at what it has left, and
 * starts the next one. Says how many saves were answered in which way; ends with an error when one is lost.
 */
const [program = '', seed = '', kills = ''] = process.argv.slice(2);
const projectPath = newProjectFolder();
const random = randomNumbers(Number(seed));
const modes: Record<string, number> = {};
let state: CanvasState | null = null;

for (let kill = 0; kill < Number(kills); kill++) {
  const answered = await saveUntilKilled(1 + Math.floor(random() * 16), random() * 8);
  canvasCache.clear();
  const found = (await loadCanvasState(projectPath)).state;
  const last = Math.max(answered, saveNumber(state));
  // The save that was under way may be there or not.
  assert([last, last + 1].includes(saveNumber(found)), `save ${last} was answered, ${saveNumber(found)} is there`);
  while (saveNumber(state) < saveNumber(found)) state = nextSave(Number(seed), state).after;
  assert.deepEqual(found, state);
}
rmSync(projectPath, { recursive: true });
process.stdout.write(JSON.stringify(modes));

/** Kills a moment after so many answers. Answers the number of the last save that was answered "ok". */
async function saveUntilKilled(answers: number, delay: number): Promise<number> {
  const child = spawn(process.execPath, [program, projectPath, seed], { stdio: ['ignore', 'pipe', 'ignore'] });
  let said = '';
  child.stdout.on('data', (text) => {
    said += text;
    if (said.split('\n').length > answers) setTimeout(() => child.kill('SIGKILL'), delay);
  });
  await once(child, 'close');
  assert.equal(child.signalCode, 'SIGKILL', said);
  assert.doesNotMatch(said, /refused/);
  const saves = [...said.matchAll(/^(\d+) (\w+)$/gm)];
  for (const [, , mode = ''] of saves) modes[mode] = (modes[mode] ?? 0) + 1;
  return Number(saves.at(-1)?.[1] ?? 0);
}
