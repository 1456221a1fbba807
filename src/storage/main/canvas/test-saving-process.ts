import { loadCanvasState } from './load-canvas';
import { compactCanvas, saveCanvas, saveCanvasDiff } from './save-canvas';
import { nextSave, saveNumber } from './test-saves';

/*
 * For tests: a process that opens a project and saves until it is killed, or has been refused three times.
 * It says "opened", and each answer in a line: the number and the way of the save, or the refusal.
 */
const [projectPath = '', seed = ''] = process.argv.slice(2);
// What the process still holds of its output goes with it, so it waits until each line has left, also for a slow reader.
const say = (line: string) => new Promise((resolve) => process.stdout.write(`${line}\n`, resolve));
let { state } = await loadCanvasState(projectPath);
await say('opened');
for (let refusals = 0; refusals < 3; ) {
  const { after, diff, compactsFirst } = nextSave(Number(seed), state);
  if (compactsFirst) await compactCanvas(projectPath, true);
  const answer = await (diff ? saveCanvasDiff(projectPath, diff) : saveCanvas(projectPath, after));
  if (answer.ok) state = after;
  else refusals++;
  await say(answer.ok ? `${saveNumber(after)} ${answer.mode}` : `refused ${answer.msg}`);
}
