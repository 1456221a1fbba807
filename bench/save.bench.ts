/** Saving one moved picture of a large project, against a bare append and flush of the same line. */
import { closeSync, fsyncSync, mkdtempSync, openSync, rmSync, writeFileSync, writeSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { journalLine } from '../src/storage/main/canvas/journal';
import { saveCanvas, saveCanvasDiff } from '../src/storage/main/canvas/save-canvas';
import { startAutomaticVersions } from '../src/storage/main/versions/automatic-versions';
import { printRatio } from './figures';
import { pictures } from './pictures';

const NODES = 5000;
const SAVES = 90;

// As in the application: what follows a save is part of its cost.
startAutomaticVersions();
const project = mkdtempSync(join(tmpdir(), 'bench-save-'));
writeFileSync(join(project, 'project.vd'), JSON.stringify({ version: 1, id: 'bench', name: 'bench' }));
const state = pictures(NODES);
const saved = await saveCanvas(project, state);
if (!saved.ok) throw new Error(saved.msg);

const ours: number[] = [];
const bare: number[] = [];
for (let save = 0; save < SAVES; save++) {
  const moved = { ...state.nodes[save], id: `n${save}`, type: 'image', x: save };
  const diff = { nodeUpserts: [moved], nodeDeletes: [], edgeUpserts: [], edgeDeletes: [], meta: {} };
  // Each goes first as often as the other: the disk is not the same for both.
  if (save % 2) appendBare(journalLine(diff));
  const start = performance.now();
  const answer = await saveCanvasDiff(project, diff);
  ours.push(performance.now() - start);
  if (!answer.ok || answer.mode !== 'diff') throw new Error(`not an appended save: ${JSON.stringify(answer)}`);
  if (save % 2 === 0) appendBare(journalLine(diff));
}
rmSync(project, { recursive: true });
printRatio(`a save of one moved picture among ${NODES}`, ours, bare, 'at most 3');

function appendBare(line: Buffer): void {
  const start = performance.now();
  const file = openSync(join(project, 'Config', 'bare.jsonl'), 'a');
  writeSync(file, line);
  fsyncSync(file);
  closeSync(file);
  bare.push(performance.now() - start);
}
