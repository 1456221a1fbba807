/*
 * Tests how the list of undone results in memory and its file stay in step: on taking over the
 * earlier storage, on changes before the file is read, on bringing pictures back and on failed
 * writes. The map `files` plays the main process's files, and the tests compare `shown`, newest
 * first, with `inFile`, oldest first. Each test opens projects of its own, because the lists
 * outlive a test.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { setSelection } from '../../canvas/editing/selection/selection';
import { toggleCollapseSelection } from '../../canvas/kinds/groups/collapse';
import { clearScene } from '../../canvas/stage/clearing';
import { tellOfSave } from '../../canvas/stage/into-project';
import { nodeById } from '../../canvas/stage/node-list';
import { requireProject } from '../../canvas/stage/project-scope';
import { openProject, openTestNodes, pictureURL, putNode } from '../../canvas/test-nodes';
import { asRecord, parseJSON } from '../../contract/plain';
import { forgetUndone, keepUndone, undoneResults } from './undone-results';

const answers = openTestNodes();
const files = new Map<string, string>();
const read = async (id: string) => files.get(id) ?? null;
answers['undone:kept'] = read;
answers['undone:keep'] = ({ projectId, text }: { projectId: string; text: string }) => void files.set(projectId, text);

const undone = (project: string, id: string, more = {}) => ({
  projectPath: `/projects/${project}`,
  record: { id, type: 'image' },
  ...more,
});
const keep = (...ids: string[]) => {
  const scope = requireProject();
  if (scope)
    keepUndone(
      scope,
      ids.map((id) => ({ id, type: 'image' })),
    );
};
const shown = () => undoneResults().map(({ id }) => id);
/**
 * A project without a file gives [undefined] and not [], which the last test counts on.
 */
const inFile = (project: string) =>
  [parseJSON(files.get(project) ?? null)].flat().map((each) => asRecord(asRecord(each).record).id);

test('each project has a list of its own, to which that of earlier versions goes over', async () => {
  // 'a' has no project id, so its path decides; 'c' has the same path as 'b' but another id, and
  // so belongs to neither project opened here.
  const earlier = [
    undone('书房', 'a'),
    undone('茶室', 'b', { projectId: '茶室' }),
    undone('茶室', 'c', { projectId: 'another one that lay there' }),
  ];
  localStorage.setItem('vd_undone_results', JSON.stringify(earlier));
  files.set('茶室', JSON.stringify([undone('茶室', 'd', { projectId: '茶室' })]));
  openProject('茶室');
  expect(shown()).toEqual([]);
  // Earlier entries go before those of the file, [b, d], and the list shows them reversed.
  await vi.waitFor(() => expect(shown()).toEqual(['d', 'b']));
  await vi.waitFor(() => expect(inFile('茶室')).toEqual(['b', 'd']));
  openProject('书房');
  keep(...Array.from({ length: 150 }, (_, place) => `${place}`));
  // The 150 undone before the file was read, and 'a' from the earlier storage.
  await vi.waitFor(() => expect(inFile('书房')).toHaveLength(151));
  await vi.waitFor(() => expect(parseJSON(localStorage.getItem('vd_undone_results'))).toEqual(earlier.slice(2)));
  openProject('茶室');
  expect(shown()).toEqual(['d', 'b']);
});

test('what is undone before the list has been read is added to it', async () => {
  files.set('别墅', JSON.stringify([undone('别墅', 'a'), undone('别墅', 'b')]));
  // Holds the read back until the test calls `answer`, so that 'c' and 'd' are undone while the
  // list is still unread.
  let answer = () => {};
  answers['undone:kept'] = async (id: string) => {
    await new Promise<void>((resolve) => (answer = resolve));
    return read(id);
  };
  openProject('别墅');
  keep('c', 'd');
  expect([shown(), inFile('别墅')]).toEqual([
    ['d', 'c'],
    ['a', 'b'],
  ]);
  answer();
  await vi.waitFor(() => expect(inFile('别墅')).toEqual(['a', 'b', 'c', 'd']));
  expect(shown()).toEqual(['d', 'c', 'b', 'a']);
  answers['undone:kept'] = read;
});

test('what is on the canvas again stays in the file until the canvas has been saved', async () => {
  openProject('公寓');
  const src = pictureURL(6, 4);
  await vi.waitFor(() => expect(shown()).toEqual([]));
  // Its id is the card's id and the picture's address. No node has that id; it counts as shown
  // because 'card' has the same `src`.
  const redrawn = { id: `card-${src}`, type: 'image', src };
  const all = ['undone', 'merged', 'restored', 'away', redrawn.id];
  keep(...all.slice(0, -1));
  const scope = requireProject();
  if (!scope) throw new Error('no project is open');
  keepUndone(scope, [redrawn]);
  await vi.waitFor(() => expect(inFile('公寓')).toEqual(all));
  for (const id of ['undone', 'merged', 'restored', 'another', 'card']) await putNode({ id, type: 'image', src });
  setSelection(['merged', 'another'].flatMap((id) => nodeById(id) ?? []));
  toggleCollapseSelection();
  // Merging takes 'merged' off the list of nodes, yet it still counts as on the canvas. Only
  // 'away' was not put there.
  expect([nodeById('merged'), shown(), inFile('公寓')]).toEqual([undefined, ['away'], all]);
  const brought = ['undone', 'merged', redrawn.id];

  // It leaves the canvas unsaved.
  forgetUndone(scope, brought);
  clearScene();
  openProject('公寓');
  // The marks were made for the canvas that was cleared, so this save removes nothing from the
  // file.
  tellOfSave(scope);
  expect([shown(), inFile('公寓')]).toEqual([all.toReversed(), all]);

  forgetUndone(scope, brought);
  expect([shown(), inFile('公寓')]).toEqual([['away', 'restored'], all]);
  tellOfSave(scope);
  // An undo of the restored version tells nobody that it takes the picture off again.
  await vi.waitFor(() => expect(inFile('公寓')).toEqual(['restored', 'away']));
});

test('a list that could not be written is written later on', async () => {
  openProject('会所');
  await vi.waitFor(() => expect(shown()).toEqual([]));
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const write = answers['undone:keep'];
  answers['undone:keep'] = () => Promise.reject(new Error('ENOSPC'));
  for (const id of ['a', 'b']) keep(id);
  // The tries after 10 and 20 seconds fail. The next, at 30, falls into the 10 seconds that
  // follow, and writes both 'a' and 'b' because a try writes the list as it is then.
  await vi.advanceTimersByTimeAsync(25_000);
  expect(inFile('会所')).toEqual([undefined]);
  if (write) answers['undone:keep'] = write;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(inFile('会所')).toEqual(['a', 'b']);
});
