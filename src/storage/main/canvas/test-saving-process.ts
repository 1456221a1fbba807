import { loadCanvasState } from './load-canvas';
import { compactCanvas, saveCanvas, saveCanvasDiff } from './save-canvas';
import { nextSave, saveNumber } from './test-saves';

/*
 * For tests: a process that opens a project and saves until it is killed, or has been refused three times.
 * It says "opened", and each answer in a line: the number and the way of the save, or the refusal.
 */
const [projectPath = '', seed = ''] = process.argv.slice(2);
let { state } = await loadCanvasState(projectPath);
process.stdout.write('opened\n');
for (let refusals = 0; refusals < 3; ) {
  const { after, diff, compactsFirst } = nextSave(Number(seed), state);
  if (compactsFirst) await compactCanvas(projectPath, true);
  const answer = await (diff ? saveCanvasDiff(projectPath, diff) : saveCanvas(projectPath, after));
  if (answer.ok) state = after;
  else refusals++;
  process.stdout.write(answer.ok ? `${saveNumber(after)} ${answer.mode}\n` : `refused ${answer.msg}\n`);
}
