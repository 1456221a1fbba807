/*
 * Checks saving and loading of a canvas against real files in a new project folder, by comparing
 * the answers with what the base file and the journal then hold. Many tests empty the cache and
 * load again, so that the result comes from the disk and not from memory. Damage, moved folders
 * and the writes of other programs are made by changing the folder directly, past the cache. Where
 * single bytes or one step of a write matter, the journal reader and the file steps are called
 * without the saving around them.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { removeFolder } from '../../../../dev/remove-folder.js';
import { baseDigest } from './base-digest';
import { canvasCache } from './canvas-cache';
import { canvasFilePaths } from './canvas-paths';
import { takeStep } from './file-steps';
import { journalLine, readJournal } from './journal';
import { liveState, stateText } from './live-state';
import { glanceAtCanvas, isCurrentCanvas, loadCanvasState } from './load-canvas';
import { startCanvasMaintenance } from './maintenance';
import { driveAnswers } from './reaching-drives';
import { compactCanvas, forgetCanvas, saveCanvas, saveCanvasDiff } from './save-canvas';
import { canvasOf, card, change, newProjectFolder } from './test-canvas';

/**
 * Both are set anew before a test. The helpers below read them when they are called, so they
 * follow the folder of the running test.
 */
let project: string;
let files: ReturnType<typeof canvasFilePaths>;

// Vitest runs the function that this returns after the test. The cache is not emptied here, so
// entries of earlier tests can still be in it.
beforeEach(() => {
  project = newProjectFolder();
  files = canvasFilePaths(project);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  return () => {
    removeFolder(project);
    vi.restoreAllMocks();
  };
});

/** Loads as after a restart of the application. */
function reopen(path = project) {
  // Without this, the load could answer from memory, and a mistake in what was written would not
  // show.
  canvasCache.clear();
  return loadCanvasState(path);
}

/** The cards in their order, each with its place, as in "a0 b5". */
async function cardsAfterReopening(): Promise<string> {
  // A load that finds no state gives an empty text, so the comparison fails with something
  // readable instead of throwing.
  return (await reopen()).state?.nodes.map(({ id, x }) => `${id}${x}`).join(' ') ?? '';
}

/**
 * Saves one card as a change: a known id gets the new place, an unknown one is added as the last
 * card.
 */
const move = (id: string, x: number) => saveCanvasDiff(project, change({ nodeUpserts: [card(id, x)] }));
/**
 * The text ends in a line feed, so splitting leaves an empty piece, which the filter drops. An
 * emptied journal gives an empty list.
 */
const journalLines = () => readFileSync(files.journal, 'utf8').split('\n').filter(Boolean);
/**
 * What a load or a save sets aside stays in the folder of the canvas, under a name with one of
 * these two words.
 */
const keptFiles = () => readdirSync(join(project, 'Config')).filter((name) => /unreadable|replaced/.test(name));

const keptTexts = () =>
  keptFiles()
    .map((name) => readFileSync(join(project, 'Config', name), 'utf8'))
    .join();

describe('saving', () => {
  test('a new project takes a whole state first, then changes, each in a line of its own', async () => {
    // No canvas files at all is `none` and not `error`: the project may be begun with a whole
    // save.
    expect(await loadCanvasState(project)).toMatchObject({ ok: false, state: null, source: 'none' });
    // A change says nothing about the other cards, so without a base there is nothing it could be
    // applied to.
    expect(await move('a', 1)).toEqual({ ok: false, msg: '缺少可用的基础存档，请执行完整保存' });
    expect(await saveCanvas(project, canvasOf(card('a'), card('b'), card('c')))).toMatchObject({
      ok: true,
      mode: 'full',
    });
    expect(JSON.parse(readFileSync(files.base, 'utf8'))).toEqual(canvasOf(card('a'), card('b'), card('c')));

    expect(await move('b', 5)).toMatchObject({ mode: 'diff', bytes: statSync(files.journal).size, journalOps: 1 });
    // Taken off and put back in one save: it is the last one now.
    await saveCanvasDiff(project, change({ nodeDeletes: ['a'], nodeUpserts: [card('a', 9)], meta: { anchor: null } }));
    // Lines stand in the order of the saves, which is the order in which a load applies them.
    expect(journalLines().map((line) => JSON.parse(line))).toMatchObject([{ nodeDeletes: [] }, { nodeDeletes: ['a'] }]);
    // Deletions are applied before upserts, or `a` would be missing here. Having lost its old
    // place, it goes behind `c`: from a0 b5 c0 to b5 c0 a9.
    expect(await cardsAfterReopening()).toBe('b5 c0 a9');
    // A deleted one that an undo has brought back into its place.
    await saveCanvasDiff(project, change({ nodeUpserts: [card('d')], nodeOrder: [['b', 'd']] }));
    // The pair puts `d` right behind `b`. Without it, the new card would come last: b5 c0 a9 d0.
    expect(await cardsAfterReopening()).toBe('b5 d0 c0 a9');
    // The order must also survive in the base file, where no line of the journal is left to
    // restore it.
    await compactCanvas(project, true);
    expect(await cardsAfterReopening()).toBe('b5 d0 c0 a9');
  });

  test('the journal is folded into the base file when it grows, for a long line, and on demand', async () => {
    await saveCanvas(project, canvasOf(card('a')));
    // The hundredth change still goes into the journal; the one after it makes the save write a
    // whole base instead.
    for (let x = 1; x <= 100; x++) expect(await move('a', x)).toMatchObject({ mode: 'diff', journalOps: x });
    expect(await move('a', 101)).toMatchObject({
      mode: 'compact',
      bytes: statSync(files.base).size,
      journalOps: 0,
    });
    // The journal is emptied, not removed; `statSync` would throw for a missing file.
    expect(statSync(files.journal).size).toBe(0);

    // The character takes three bytes in UTF-8, so the label alone has 135,000. That is enough for
    // folding at once, though it is the first change since the last compaction.
    const long = { ...card('b'), label: '长'.repeat(45_000) };
    expect(await saveCanvasDiff(project, change({ nodeUpserts: [long] }))).toMatchObject({ mode: 'compact' });

    expect(await compactCanvas(project, true)).toEqual({ ok: false, reason: 'no-journal', journalOps: 0 });
    await move('a', 7);
    // Without `true`, a project that was saved just now is left as it is, with its one change
    // still in the journal.
    expect(await compactCanvas(project, false)).toEqual({ ok: false, reason: 'not-idle', journalOps: 1 });
    expect(await compactCanvas(project, true)).toEqual({ ok: true, compacted: true, journalOps: 0 });
    expect(await cardsAfterReopening()).toBe('a7 b0');
    // Compacting does not read in a project that is not in the cache.
    expect(await compactCanvas(`${project}-other`, true)).toEqual({ ok: false, reason: 'no-cache' });
  });

  test('nothing of a closed project stays in memory, and its files have all of it', async () => {
    await saveCanvas(project, canvasOf(card('a')));
    await move('a', 3);
    // Counted first, because projects of earlier tests may be in the cache as well.
    const known = canvasCache.size;
    await forgetCanvas(project);
    // Its card in the list of projects asks for its cover.
    expect((await glanceAtCanvas(project))?.state.nodes.size).toBe(1);
    // One entry less even after the glance, which therefore put nothing back. The empty journal
    // shows that the changes were folded before the entry went.
    expect([canvasCache.size, statSync(files.journal).size]).toEqual([known - 1, 0]);
    // A change to a forgotten project finds its base on the disk again; no whole save is needed
    // first.
    expect(await move('a', 4)).toMatchObject({ ok: true, mode: 'diff' });
    expect(await cardsAfterReopening()).toBe('a4');
  });

  test('a project that has been left alone for a while is folded in the background', async () => {
    // Just these two are faked. File access and promises go on as usual, or the awaits below would
    // not end. It has to come before the maintenance starts, whose interval would otherwise be a
    // real one.
    vi.useFakeTimers({ toFake: ['setInterval', 'Date'] });
    // On one drive, the projects of other tests would come first.
    canvasCache.clear();
    startCanvasMaintenance();
    await saveCanvas(project, canvasOf(card('a')));
    await move('a', 1);
    // Moves the clock and fires the interval, but does not wait for the asynchronous work that
    // this begins.
    vi.advanceTimersByTime(60_000);
    await driveAnswers(project);
    // The load waits for what the timer has begun.
    expect(await loadCanvasState(project)).toMatchObject({ journalOps: 0 });
    expect(journalLines()).toEqual([]);
    vi.useRealTimers();
  });

  test('a state that was handed out does not change with later saves', async () => {
    await saveCanvas(project, canvasOf(card('a', 1)));
    const { state } = await loadCanvasState(project);
    await saveCanvasDiff(project, change({ nodeUpserts: [card('a', 2), card('b')], meta: { currentRoom: '客厅' } }));
    // If the answer shared its records with the cache, it would now show `a` at 2, the card `b`
    // and the room.
    expect(state).toEqual(canvasOf(card('a', 1)));
  });
});

describe('loading', () => {
  const one = JSON.stringify(canvasOf(card('one')));
  const two = JSON.stringify(canvasOf(card('two')));
  // A journal line as plain JSON, without the checksum that saved lines carry.
  const line = (id: string) => `${JSON.stringify(change({ nodeUpserts: [card(id)] }))}\n`;

  // For each case, what is written into the files and what a load makes of it; `kept` counts the
  // files set aside as unreadable. Where the backup steps in, the card `x` is missing from the
  // result: its line was made on top of the broken base, not on the backup. The two huge bases are
  // valid JSON and are refused for their number of entries.
  const findings = {
    'the backup for a broken base file': {
      found: { base: '{"nodes":[', backup: one, journal: line('x') },
      expected: { source: 'backup', journalWarning: '', cards: 'one0', kept: 2 },
    },
    'the backup for a base file that would fill the memory': {
      found: { base: `{"nodes":[0${',{}'.repeat(3_000_000)}]}`, backup: one, journal: line('x') },
      expected: { source: 'backup', journalWarning: '', cards: 'one0', kept: 2 },
    },
    'the backup for a base file with more cards than the window can hold': {
      found: { base: `{"nodes":[0${',{}'.repeat(300_000)}]}`, backup: one, journal: line('x') },
      expected: { source: 'backup', journalWarning: '', cards: 'one0', kept: 2 },
    },
    'the unfinished file when it is the only whole one': {
      found: { base: '', backup: '[]', temp: two },
      expected: { source: 'temp', journalWarning: '', cards: 'two0', kept: 1 },
    },
    'lines without a checksum': {
      found: { base: one, journal: line('x') + line('y') },
      expected: { source: 'primary', journalWarning: '', cards: 'one0 x0 y0', kept: 0 },
    },
    'a file with the mark that some editors put before a text': {
      found: { base: `\ufeff${one}` },
      expected: { source: 'primary', journalWarning: '', cards: 'one0', kept: 0 },
    },
    'nothing from blank lines': {
      found: { base: one, journal: '\n \n\n' },
      expected: { source: 'primary', journalWarning: '', cards: 'one0', kept: 0 },
    },
    'the lines before a broken one': {
      found: { base: one, journal: `${line('x')}{"no\n${line('y')}` },
      expected: { source: 'primary', journalWarning: 'corrupt', cards: 'one0 x0', kept: 1 },
    },
    'the lines before a cut one': {
      found: { base: one, journal: line('x') + line('y').slice(0, 50) },
      expected: { source: 'primary', journalWarning: 'trailing', cards: 'one0 x0', kept: 1 },
    },
    'a last line that lacks its line feed only': {
      found: { base: one, journal: line('x').trim() },
      expected: { source: 'primary', journalWarning: '', cards: 'one0 x0', kept: 0 },
    },
  };

  test.each(Object.entries(findings))(
    'takes %s, and the next save goes on from there',
    async (_, { found, expected }) => {
      const { source, journalWarning, cards, kept } = expected;
      // Creates the folder and an empty base. Files that a case does not name stay as this save
      // left them.
      await saveCanvas(project, canvasOf());
      for (const [name, content] of Object.entries(found)) writeFileSync(files[name as keyof typeof files], content);
      expect(await cardsAfterReopening()).toBe(cards);
      // The second reopening finds the same damage as the first: loading alone does not mend the
      // files, the next save does.
      expect(await reopen()).toMatchObject({ source, journalWarning });
      // Whoever loaded it first (a prefetch), the window still hears of it.
      const again = source === 'primary' ? 'cache' : source;
      expect(await loadCanvasState(project)).toMatchObject({ source: again, journalWarning });

      expect(await move('new', 1)).toMatchObject({ ok: true });
      expect(await cardsAfterReopening()).toBe(`${cards} new1`);
      expect(await reopen()).toMatchObject({ source: 'primary', journalWarning: '' });
      // The exact number also shows that loading the same damage several times does not pile up
      // copies.
      expect(keptFiles().filter((name) => name.includes('unreadable')).length).toBe(kept);
      // What was done since the backup is kept, too.
      if (source === 'backup') expect(keptTexts()).toMatch(/"one".*"x"/s);
    },
  );

  test('a journal that the disk can no longer read is told, and later saves do not go the same way', async () => {
    await saveCanvas(project, canvasOf(card('a')));
    await move('a', 1);
    rmSync(files.journal);
    // A folder under the journal's name exists but cannot be read as a file, much like a journal
    // on a failing disk.
    mkdirSync(files.journal);
    expect(await reopen()).toMatchObject({ source: 'primary', journalWarning: 'trailing' });
    expect(await move('a', 2)).toMatchObject({ ok: true });
    // The place 1 went with the old journal. The later save has to reach the disk by another way
    // than appending to it.
    expect(await cardsAfterReopening()).toBe('a2');
  });

  test('what exists but cannot be read is an error and no new canvas, and a whole save keeps it', async () => {
    await saveCanvas(project, canvasOf(card('a')));
    writeFileSync(files.base, '{"nodes":[{"id":"work of a week');
    expect(await reopen()).toMatchObject({ ok: false, source: 'error', msg: expect.stringContaining('已损坏') });
    // There is no state to apply a change to, so it is refused, while the whole save below may go
    // ahead once the broken text is set aside.
    expect(await move('a', 1)).toMatchObject({ ok: false });
    expect(await saveCanvas(project, canvasOf(card('b')))).toMatchObject({ ok: true });
    expect(keptTexts()).toBe('{"nodes":[{"id":"work of a week');

    await move('b', 1);
    rmSync(files.base);
    // The journal still has a line, so a canvas was here. Taking this for a new project would
    // invite an empty one over it.
    expect(await reopen()).toMatchObject({ source: 'error' });
    expect(await reopen(join(project, 'gone'))).toMatchObject({
      source: 'error',
      msg: expect.stringContaining('不存在'),
    });
  });

  test('a first save that was cut off leaves a new project', async () => {
    mkdirSync(join(project, 'Config'));
    // With no base, backup or journal beside it, half a temporary file holds no earlier work, so
    // this is no error.
    writeFileSync(files.temp, '{"version": 3, "nod');
    expect(await reopen()).toMatchObject({ source: 'none' });
  });

  test('entries that are no records do no harm, and records without an id keep the one they are given', async () => {
    // The first three are dropped, the fourth is given an id, and of the two cards with the same
    // id both stay, which leaves the places 1, 0 and 2.
    const nodes = [null, 'text', 7, { type: 'image', x: 1 }, card('a'), card('a', 2)];
    await saveCanvas(project, canvasOf());
    writeFileSync(files.base, JSON.stringify({ nodes, edges: [null, []], future: { kept: true } }));
    const { state } = await reopen();
    expect(state).toMatchObject({ edges: [], future: { kept: true } });
    expect(state?.nodes.map(({ x }) => x)).toEqual([1, 0, 2]);
    const id = state?.nodes[0]?.id ?? '';
    // Works only if the id that was made up at loading is also the one that is found after the
    // next reopening.
    await move(id, 8);
    expect(await cardsAfterReopening()).toMatch(`${id}8 a0 `);
  });
});

test('the journal opens with its longest sound part, wherever it is cut and whichever bit is flipped', async () => {
  await saveCanvas(project, canvasOf(card('a')));
  for (const x of [10, 11, 12]) await move('a', x);
  const whole = readFileSync(files.journal);
  // A negative start counts from the end, so the search skips the final line feed and finds the
  // one before the third line.
  const last = whole.lastIndexOf('\n', -2) + 1;
  const secondToLast = whole.lastIndexOf('\n', last - 2) + 1;
  // The first line stays whole throughout, so `a` is at 10 at the least.
  for (let length = secondToLast; length <= whole.length; length++) {
    writeFileSync(files.journal, whole.subarray(0, length));
    const loaded = await reopen();
    // A line counts without its line feed. Between two lines there is nothing to miss.
    const x = length >= whole.length - 1 ? 12 : length >= last - 1 ? 11 : 10;
    // With lines of 100 bytes, cuts at 100, 199, 200, 299 and 300 give no warning. One at 150
    // leaves half of the second line: a warning, and `a` at 10.
    const atEnd = [secondToLast, last - 1, last, whole.length - 1, whole.length].includes(length);
    expect(loaded, `cut after ${length} bytes`).toMatchObject({ journalWarning: atEnd ? '' : 'trailing' });
    expect(loaded.state?.nodes[0]?.x).toBe(x);
  }
  // `bit >> 3` is the byte and `bit & 7` the bit in it. The reader is called directly, since going
  // through the files for every bit would take long.
  for (let bit = secondToLast * 8; bit < whole.length * 8; bit++) {
    const flipped = Buffer.from(whole);
    flipped[bit >> 3] = (flipped[bit >> 3] ?? 0) ^ (1 << (bit & 7));
    const { changes, warning } = readJournal(flipped, Buffer.alloc(0));
    // A flip in the second line costs the third as well, as nothing behind a broken line is taken.
    // That holds for its line feed too, without which the two lines run together.
    expect(changes.length, `bit ${bit & 7} of byte ${bit >> 3}`).toBe(bit < last * 8 ? 1 : 2);
    expect(warning).toMatch(/trailing|corrupt/);
  }
});

describe('a folder that is not as it was left', () => {
  test('is told from one that nothing but a compaction has changed', async () => {
    await saveCanvas(project, canvasOf(card('a')));
    const answer = await move('a', 1);
    // Revisions start at 1, so 0 matches no state.
    const isCurrent = () => isCurrentCanvas(project, answer.ok ? answer.revision : 0);
    await compactCanvas(project, true);
    expect(await isCurrent()).toBe(true);
    // A compaction writes the same state in another form, so the window's number for it stays
    // valid.
    expect(await loadCanvasState(project)).toMatchObject({ revision: answer.ok && answer.revision });
    writeFileSync(files.base, JSON.stringify(canvasOf(card('theirs'))));
    expect(await isCurrent()).toBe(false);
    await reopen();
    // The files match the cache again, but the state was read anew and has a new number; the old
    // one must not become valid again.
    expect(await isCurrent()).toBe(false);
  });

  test('another project in its place, or none, takes no save', async () => {
    await saveCanvas(project, canvasOf(card('a')));
    const moved = `${project}-moved`;
    renameSync(project, moved);
    for (const save of [() => move('a', 1), () => saveCanvas(project, canvasOf())]) {
      expect(await save()).toMatchObject({ ok: false, msg: expect.stringContaining('项目文件夹') });
    }
    // A save that created missing folders would leave a project with nothing but a canvas in the
    // old place.
    expect(existsSync(project)).toBe(false);

    const other = newProjectFolder('project-2');
    await saveCanvas(other, canvasOf(card('theirs')));
    renameSync(other, project);
    // The path is the same, but the project file there has another id than the one in the cache.
    expect(await move('a', 1)).toMatchObject({ ok: false, msg: expect.stringContaining('替换') });
    expect(await cardsAfterReopening()).toBe('theirs0');
    rmSync(moved, { recursive: true });
  });

  test('what another program wrote is kept beside the canvas that is being worked on', async () => {
    await saveCanvas(project, canvasOf(card('a'), card('b')));
    await move('a', 1);
    writeFileSync(files.base, JSON.stringify(canvasOf(card('a'), card('theirs'))));
    // The canvas in memory wins, and the answer says once that something gave way to it; the save
    // after this one is silent.
    expect(await move('b', 2)).toMatchObject({ ok: true, replaced: true });
    expect(await move('b', 3)).not.toHaveProperty('replaced');
    expect(await cardsAfterReopening()).toBe('a1 b3');
    expect(keptTexts()).toContain('theirs');
  });

  test('so is what was read of it, where the next change replaces some of that', async () => {
    await saveCanvas(project, canvasOf(card('a')));
    writeFileSync(files.base, JSON.stringify(canvasOf(card('a'), card('theirs', 1))));
    await loadCanvasState(project);
    // Both cards are in the file that was read. The first change leaves `theirs` alone, the second
    // moves it from 1 to 2, and that is what makes a copy necessary.
    const [beside, over] = [card('a', 2), card('theirs', 2)].map((mine) => change({ nodeUpserts: [mine] }));
    expect(await saveCanvasDiff(project, beside)).not.toHaveProperty('replaced');
    expect(await saveCanvasDiff(project, over, undefined, true)).toMatchObject({ ok: true, replaced: true });
    expect(await cardsAfterReopening()).toBe('a2 theirs2');
    // `[^}]*` keeps the match inside one record, so the 1 belongs to this card.
    expect(keptTexts()).toMatch(/"theirs"[^}]*"x":\s*1/);
  });

  test('so is a canvas that a synchronising program brings after the project was opened without one', async () => {
    const elsewhere = newProjectFolder('project-2');
    await saveCanvas(elsewhere, canvasOf(card('theirs')));
    await saveCanvasDiff(elsewhere, change({ nodeUpserts: [card('latest')] }));
    expect(await loadCanvasState(project)).toMatchObject({ source: 'none' });
    renameSync(join(elsewhere, 'Config'), join(project, 'Config'));
    rmSync(elsewhere, { recursive: true });
    expect(await saveCanvas(project, canvasOf(card('mine')))).toMatchObject({ ok: true, replaced: true });
    expect(await cardsAfterReopening()).toBe('mine0');
    expect(keptTexts()).toContain('theirs');
    // This card was in the journal alone, so the base by itself would not have been enough to
    // keep.
    expect(keptTexts()).toContain('latest');
  });

  test('so is what a synchronising program has put beside the canvas, because two computers had changed it', async () => {
    await saveCanvas(project, canvasOf(card('a'), card('b')));
    await move('a', 1);
    const [own, change] = [readFileSync(files.base, 'utf8'), readFileSync(files.journal, 'utf8')];
    const beside = (name: string, text: string) => writeFileSync(join(project, 'Config', name), text);
    beside('canvas (王宁的冲突副本 2026-01-05).json', JSON.stringify(canvasOf(card('a'), card('theirs'))));
    // The checksum is taken out because it would not fit the changed id; a line without one is
    // accepted.
    beside('canvas.journal-OFFICE.jsonl', change.replaceAll('"a"', '"latest"').replace(/,"sum":"\w+"/, ''));
    // It says nothing else than the canvas itself.
    beside('canvas.sync-conflict-20260105-101500-ABC.json', own.replace('"x": 0', '"x": 1'));
    beside('canvas (1).json', own.slice(0, 200));
    // The other computer's cards are set aside at loading, not mixed into the canvas. The first
    // save afterwards reports it.
    expect(await cardsAfterReopening()).toBe('a1 b0');
    expect(keptTexts()).toContain('theirs');
    expect(keptTexts()).toContain('latest');
    const kept = keptFiles();
    expect(await move('b', 2)).toMatchObject({ ok: true, replaced: true });
    expect(await move('b', 3)).not.toHaveProperty('replaced');
    expect(await cardsAfterReopening()).toBe('a1 b3');
    expect(keptFiles()).toEqual(kept);
    // A copy that cannot be parsed stays where it is, under its own name.
    expect(existsSync(join(project, 'Config', 'canvas (1).json'))).toBe(true);
  });

  test('a project whose file a synchronising program brings last is not taken for another one', async () => {
    await saveCanvas(project, canvasOf(card('a')));
    const file = join(project, 'project.vd');
    const content = readFileSync(file);
    rmSync(file);
    expect(await reopen()).toMatchObject({ ok: true, projectId: '' });
    writeFileSync(file, content);
    // One more line feed changes the file but not the canvas, so the save meets files that differ
    // from those it knows.
    writeFileSync(files.base, `${readFileSync(files.base, 'utf8')}\n`);
    const diff = change({ nodeUpserts: [card('a', 1)] });
    // The cache has an empty id from the time without a project file. That counts as unknown, not
    // as a different project.
    expect(await saveCanvasDiff(project, diff, 'project-1')).toMatchObject({ ok: true });
    expect(await saveCanvasDiff(project, diff, 'project-2')).toMatchObject({ ok: false });
    expect(await cardsAfterReopening()).toBe('a1');
  });

  test('a project that goes on in the folder it was moved to has replaced nothing', async () => {
    await saveCanvas(project, canvasOf(card('a')));
    await move('a', 1);
    const moved = `${project}-moved`;
    renameSync(project, moved);
    // The new path has no entry in the cache, so the save finds a canvas there that it did not
    // write, and still must not report it.
    expect(await saveCanvas(moved, canvasOf(card('a', 2)))).not.toHaveProperty('replaced');
    // Unless it holds what the window was still to show.
    expect(await saveCanvas(moved, canvasOf(), undefined, true)).toHaveProperty('replaced');
    rmSync(moved, { recursive: true });
  });

  test('another computer’s journal is noticed though it is as long and, in whole seconds, as old', async () => {
    await saveCanvas(project, canvasOf(card('a')));
    await move('a', 1);
    const second = new Date(2024, 1, 1);
    const theirs = readFileSync(files.journal, 'utf8')
      .replace('"x":1', '"x":2')
      .replace(/,"sum":"\w+"/, '')
      .trim();
    // Set before loading, so that the cache knows the journal with this very time.
    utimesSync(files.journal, second, second);
    const answer = await reopen();
    // Spaces after the JSON bring the line to its old length, one byte being left for the line
    // feed. Size and time then give no hint of the change.
    writeFileSync(files.journal, `${theirs.padEnd(statSync(files.journal).size - 1)}\n`);
    utimesSync(files.journal, second, second);
    expect(await isCurrentCanvas(project, answer.ok ? answer.revision : 0)).toBe(false);
    expect(await loadCanvasState(project)).toMatchObject({ state: canvasOf(card('a', 2)) });
  });

  test('another computer’s line behind the last own one stays in the journal, and whoever writes learns of it', async () => {
    await saveCanvas(project, canvasOf(card('a')));
    const text = stateText(liveState(canvasOf(card('a', 1))));
    // Carries the digest of the base that is written after it, by which the line can be recognised
    // as already contained in that base.
    const own = journalLine(change({ nodeUpserts: [card('a', 1)] }), baseDigest(text));
    const theirs = journalLine(change({ nodeUpserts: [card('b')] })).toString();
    writeFileSync(files.journal, own + theirs);
    const known = takeStep('canvasStateFingerprint', [project]);
    expect(takeStep('replaceBase', [project, text, known])).toBeNull();
    // The own line is in the new base and goes; the other one is not and has to stay, or `b` would
    // be lost.
    expect(readFileSync(files.journal, 'utf8')).toBe(theirs);
    expect(await cardsAfterReopening()).toBe('a1 b0');
  });

  test('a project from a later version is neither opened nor written, and the message says why', async () => {
    const later = JSON.stringify({ ...canvasOf(card('a')), version: 4 });
    await saveCanvas(project, canvasOf());
    writeFileSync(files.base, later);
    const msg = expect.stringContaining('更新版本');
    expect(await loadCanvasState(project)).toMatchObject({ ok: false, source: 'error', msg });
    // Unlike a broken base, one from a later version is not set aside for a whole save.
    expect(await saveCanvas(project, canvasOf(card('b')))).toMatchObject({ ok: false, msg });
    expect(readFileSync(files.base, 'utf8')).toBe(later);
  });

  test('canvas files that vanish are written again from what is known', async () => {
    await saveCanvas(project, canvasOf(card('a'), card('b')));
    rmSync(join(project, 'Config'), { recursive: true });
    expect(await move('b', 2)).toMatchObject({ ok: true });
    // The change named `b` alone; `a` can only have come from the state in memory.
    expect(await cardsAfterReopening()).toBe('a0 b2');
  });
});
