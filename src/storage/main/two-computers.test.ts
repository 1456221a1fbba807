/*
 * Lets two simulated computers work at random on one project and then checks that nothing saved
 * has been lost. Both tests draw their steps from the same seeded source of numbers, go on for as
 * long as `workingDay` says, and let the computers come back a last time before `lostPictures`
 * compares the ids they saved with those on disk.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { beforeEach, expect, test, vi } from 'vitest';
import { removeFolder } from '../../../dev/remove-folder.js';
import { loadCanvasState } from './canvas/load-canvas';
import { saveCanvas } from './canvas/save-canvas';
import { canvasOf, card, newProjectFolder } from './canvas/test-canvas';
import { randomNumbers } from './canvas/test-saves';
import { type Computer, copyOfProject, startComputer, synchroniser } from './test-two-computers';
import { readWholeVersion } from './versions/version-files';

/** Each test lasts so long, and until enough is saved. To look for what is rare, name more seconds, and another seed. */
const SECONDS = Number(process.env.SYNC_SECONDS ?? 3);
/**
 * The seed repeats the random numbers, not a whole run: the clock ends the work, and in the first
 * test the disk decides whose step draws next.
 */
const SEED = Number(process.env.SYNC_SEED ?? 1);

let project: string;
let random: () => number;

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  random = randomNumbers(SEED);
  project = newProjectFolder();
  await saveCanvas(project, canvasOf(card('first')));
  // Vitest runs the returned function after each test.
  return () => {
    removeFolder(project);
    vi.restoreAllMocks();
  };
});

/** Answers whether they still have work to do. */
function workingDay(computers: readonly Computer[]): () => boolean {
  // Both conditions must be met: with 20 saved after the time is up the work goes on, with 21 it
  // ends.
  const end = Date.now() + SECONDS * 1000;
  return () => Date.now() < end || computers.flatMap(({ saved }) => saved).length <= 20;
}

async function doSomething(computer: Computer): Promise<void> {
  // Of 100 steps about 54 add and save, 6 add without saving, 30 come back and 10 compact.
  const chance = random();
  if (chance < 0.6) {
    computer.add();
    if (random() < 0.9) await computer.save();
  } else if (chance < 0.9) await computer.comeBack();
  else await computer.compact();
}

/** Those of the saved pictures that are neither on the canvas nor in a version. */
async function lostPictures(computers: Computer[]): Promise<string[]> {
  const folder = join(project, 'Config', 'versions');
  const versions = await Promise.all(readdirSync(folder).map((name) => readWholeVersion(join(folder, name))));
  // A damaged version reads as null and adds no ids, so a picture that is only in there counts as
  // lost.
  const states = [(await loadCanvasState(project)).state, ...versions.map((version) => version?.state)];
  const kept = new Set(states.flatMap((state) => state?.nodes.map(({ id }) => id) ?? []));
  const saved = computers.flatMap((computer) => computer.saved);
  return saved.filter((id) => !kept.has(id));
}

test('two computers work in one network folder at the same time: each saved picture is on the canvas or in a version', async () => {
  const computers = [await startComputer('a', project), await startComputer('b', project)];
  const goesOn = workingDay(computers);
  await Promise.all(
    computers.map(async (computer) => {
      await computer.comeBack();
      while (goesOn()) {
        await doSomething(computer);
        if (random() < 0.3) await pause(random() * 10);
      }
      await computer.comeBack();
    }),
  );
  // Above, the two finish while the other may still be writing; here they take turns, with nothing
  // else running.
  for (const computer of computers) await computer.comeBack();
  expect(await lostPictures(computers)).toEqual([]);
});

test('so it is in a synchronised folder, where files come late, by halves, and against each other', async () => {
  const elsewhere = copyOfProject(project);
  const computers = [await startComputer('a', project), await startComputer('b', elsewhere)] as const;
  const files = synchroniser([project, elsewhere], random);
  for (const computer of computers) await computer.comeBack();
  const goesOn = workingDay(computers);
  while (goesOn()) {
    await doSomething(computers[random() < 0.5 ? 0 : 1]);
    if (random() < 0.3) files.some();
  }
  // Coming back can itself write files, so these are carried across again in each round.
  for (let round = 0; round < 4; round++) {
    for (const computer of computers) await computer.comeBack();
    files.all();
  }
  // Only the first folder is checked, so what was saved in the copy must have arrived there.
  removeFolder(elsewhere);
  expect(await lostPictures([...computers])).toEqual([]);
});
