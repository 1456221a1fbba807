import { expect, test, vi } from 'vitest';
import { requireProject } from '../../canvas/stage/project-scope';
import { openProject, openTestNodes } from '../../canvas/test-nodes';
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
const inFile = (project: string) =>
  [parseJSON(files.get(project) ?? null)].flat().map((each) => asRecord(asRecord(each).record).id);

test('each project has a list of its own, to which that of earlier versions goes over', async () => {
  const earlier = [
    undone('书房', 'a'),
    undone('茶室', 'b', { projectId: '茶室' }),
    undone('茶室', 'c', { projectId: 'another one that lay there' }),
  ];
  localStorage.setItem('vd_undone_results', JSON.stringify(earlier));
  files.set('茶室', JSON.stringify([undone('茶室', 'd', { projectId: '茶室' })]));
  openProject('茶室');
  expect(shown()).toEqual([]);
  await vi.waitFor(() => expect(shown()).toEqual(['d', 'b']));
  await vi.waitFor(() => expect(inFile('茶室')).toEqual(['b', 'd']));
  openProject('书房');
  keep(...Array.from({ length: 150 }, (_, place) => `${place}`));
  await vi.waitFor(() => expect(inFile('书房')).toHaveLength(151));
  await vi.waitFor(() => expect(parseJSON(localStorage.getItem('vd_undone_results'))).toEqual(earlier.slice(2)));
  openProject('茶室');
  expect(shown()).toEqual(['d', 'b']);
});

test('what is undone before the list has been read is added to it', async () => {
  files.set('别墅', JSON.stringify([undone('别墅', 'a'), undone('别墅', 'b')]));
  let answer = () => {};
  answers['undone:kept'] = async (id: string) => {
    await new Promise<void>((resolve) => (answer = resolve));
    return read(id);
  };
  openProject('别墅');
  keep('c', 'd');
  forgetUndone(new Set(['a']));
  forgetUndone(new Set(['d']));
  expect([shown(), inFile('别墅')]).toEqual([['c'], ['a', 'b']]);
  answer();
  await vi.waitFor(() => expect(inFile('别墅')).toEqual(['b', 'c']));
  expect(shown()).toEqual(['c', 'b']);
});
