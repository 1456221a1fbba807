/*
 * Presses the real shortcuts and calls the template functions in a page, then looks at the node
 * list, the graph store, the selection and the toasts. The tests share one table of answers, which
 * stands for the system side: clipboard, login and the copying of image files. A test replaces the
 * answers it needs, and some remove or reset theirs at the end so that later tests do not meet
 * them. Key presses return before their work is done, so most results are waited for, while the
 * toast of a copy is there at once.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { NodeRecord } from '../../../contract/canvas-state';
import { enterApp } from '../../../shell/entering';
import { signIn } from '../../../shell/session';
import { connect, graphStore } from '../../graph/open-graph';
import { imageKind } from '../../kinds/image/image-kind';
import type { CanvasNode } from '../../stage/canvas-node';
import { clearScene } from '../../stage/clearing';
import { redo, undo } from '../../stage/history/history';
import { placeholderPicture } from '../../stage/media/pictures';
import { nodeFromTarget, nodeKind } from '../../stage/node-kinds';
import { nodes } from '../../stage/node-list';
import { selection } from '../../stage/selection';
import { raise, restack } from '../../stage/stacking';
import { layers } from '../../stage/stage';
import { centerWorld } from '../../stage/view/view';
import { openFreshProject, openProject, openTestNodes, pictureURL, toasts } from '../../test-nodes';
import { setSelection } from '../selection/selection';
import { captureSelectionTemplate, instantiateTemplate } from './templates';

const answers = openTestNodes();

beforeEach(() => {
  openFreshProject();
});

/**
 * Tries the assertion again and again until it stops throwing. A failure shows only when the
 * waiting time of vi.waitFor is over.
 */
const until = (isSo: () => void) => vi.waitFor(isSo);

/**
 * The fields come last and win over the defaults, so a test names only what matters to it. With
 * deferMedia the build does not wait for the picture, so even a source that cannot be loaded gives
 * a node.
 */
function put(id: string, fields: Partial<NodeRecord> = {}): CanvasNode {
  const node = imageKind.build(
    { id, type: 'image', w: 612, h: 408, ow: 300, oh: 200, ...fields },
    { deferMedia: true },
  );
  if (node instanceof Promise) throw new Error('a placeholder needs no waiting');
  return node;
}

/** What is saved of a node, apart from what makes it itself. */
function recordOf(node: CanvasNode | undefined) {
  // Spreading undefined gives an empty object, so a missing node compares as one without fields
  // instead of throwing here.
  const { id, x, y, stack, ...rest } = { ...(node && nodeKind(node.vdType)?.write(node)) };
  return rest;
}

function press(key: string, repeat = false): void {
  // Goes to the window with Ctrl held. `repeat` is what the browser sets while a key is kept down.
  dispatchEvent(new KeyboardEvent('keydown', { key, ctrlKey: true, cancelable: true, repeat }));
}

/**
 * In the order of the node list, where new nodes come last: with three originals, slice(3) gives
 * just the copies.
 */
const places = () => nodes.map(({ sceneNode }) => [sceneNode.x(), sceneNode.y()]);

test('Ctrl+D copies the selected nodes exactly, with what joins them, as one step', async () => {
  const everything = {
    src: pictureURL(3, 2),
    label: '客厅',
    star: true,
    favorite: true,
    room: '客厅',
    fileName: 'IMG_1.jpg',
    generationContext: { prompt: '暖光' },
    rotation: 90,
    sx: -0.5,
    sy: 0.5,
  };
  const [sofa, render] = [
    put('sofa', { ...everything, x: 100, y: 250 }),
    put('render', { x: 900, y: -40, source: 'sofa', workedOn: 'sofa' }),
  ];
  // Stays unselected, so the edge e2 leads out of the group and must not be copied.
  put('other', { source: 'sofa' });
  connect({ id: 'e1', from: 'sofa', to: 'render' });
  connect({ id: 'e2', from: 'sofa', to: 'other' });
  setSelection([sofa, render]);

  press('d');
  await until(() => expect(toasts()).toEqual(['已复制节点组 · 2 个节点']));
  const [sofaCopy, renderCopy] = selection();
  expect(recordOf(sofaCopy)).toEqual(recordOf(sofa));
  // The references inside the group point to the new sofa. Ids that are not in the template would
  // be left as they are.
  expect(recordOf(renderCopy)).toEqual({ ...recordOf(render), source: sofaCopy?.vdId, workedOn: sofaCopy?.vdId });
  // The corner of the group takes its x from one node and its y from the other: (100, -40). Moved
  // by 40 it is (140, 0). The sofa lies (0, 290) from the corner and the render (800, 0), which
  // gives (140, 290) and (940, 0).
  expect(places().slice(3)).toEqual([
    [140, 290],
    [940, 0],
  ]);
  // Skips e1 and e2. The arrays must be equally long, so a copy of e2 would fail here.
  const copiedEdges = graphStore().serialize().slice(2);
  expect(copiedEdges).toMatchObject([{ from: sofaCopy?.vdId, to: renderCopy?.vdId }]);

  await undo();
  expect(nodes.map(({ id }) => id)).toEqual(['sofa', 'render', 'other']);
  expect(graphStore().serialize()).toHaveLength(2);
  await redo();
  // Ids are compared too: redo brings back the same edge and does not make another.
  expect(graphStore().serialize().slice(2)).toEqual(copiedEdges);
});

test('copies show at once what their originals show, and lie over one another as they do', async () => {
  const [first, second] = [put('1', { src: 'content-1.jpg' }), put('2', { src: 'content-gone.jpg' })];
  const shown = document.createElement('canvas');
  // Only the first node gets a picture and a quality of its own; the second keeps the placeholder.
  // The copies must take over both states without loading anything.
  imageKind.pictures?.showElement?.(first as never, shown);
  first.vdLodQuality = 1024;
  setSelection([second, first], true);
  // Now the stacking differs from the node list: 1 comes first in the list but lies on top.
  raise([first]);
  const copies = await instantiateTemplate(captureSelectionTemplate(), { x: 0, y: 0 });
  expect(copies.map((copy) => [imageKind.pictures?.element?.(copy as never), copy.vdLodQuality])).toEqual([
    [shown, 1024],
    [placeholderPicture(), 'placeholder'],
  ]);
  const drawn = layers().main.children.flatMap((child) => nodeFromTarget(child)?.vdId ?? []);
  // The copies are answered in list order, 1 before 2, but drawn in the order of their originals,
  // 2 before 1. Hence the reversal.
  expect(drawn).toEqual(['2', '1', ...copies.map(({ vdId }) => vdId).toReversed()]);
  // So it is after a load, too.
  restack();
  expect(layers().main.children.flatMap((child) => nodeFromTarget(child)?.vdId ?? [])).toEqual(drawn);
});

test('a template of another canvas leaves out what cannot be shown, and keeps its own place', async () => {
  // A node that fails to build is reported with a warning and skipped. The spy keeps it out of the
  // output and lets the test see that it came.
  const warnings = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const image = (id: string, x: number, src: string) => ({ id, type: 'image', x, y: 0, src });
  // None of these ids is on the canvas, so there is no original to take a picture from and the
  // build waits for the media. That is why the missing file drops b here, while a copy of a
  // present node would show a placeholder.
  const template = {
    version: 1 as const,
    nodes: [image('a', 0, pictureURL(300, 200)), image('b', 500, 'content-gone.jpg'), { id: 'c', type: 'of-tomorrow' }],
    edges: [{ id: 'e', from: 'a', to: 'b', port: 'input', role: 'flow' }],
  };
  const [made, ...more] = await instantiateTemplate(template);
  const [x, y] = centerWorld();
  // Without a point, the corner goes 80 left of and above the middle of the view, and a lies
  // exactly on the corner.
  expect([made?.position(), more]).toEqual([{ x: x - 80, y: y - 80 }, []]);
  expect([made?.width(), made && imageKind.pictures?.fullSize?.(made as never)]).toEqual([
    612,
    { width: 300, height: 200 },
  ]);
  // New ids are dealt out before anything is built, so the edge still gets two new ends. As b has
  // no node, none may remain in the graph.
  expect([toasts(), graphStore().edges.size]).toEqual([['已调用工作流模板 · 1 个节点'], 0]);
  await expect(instantiateTemplate({ version: 1, nodes: [], edges: [] })).rejects.toThrow('工作流模板为空');
  expect(warnings).toHaveBeenCalled();
  warnings.mockRestore();
});

test('a template that is still being placed when the project changes leaves nothing in the next one', async () => {
  // Not awaited, so that the project changes while the node is still being built.
  const placing = instantiateTemplate({
    version: 1,
    nodes: [{ id: 'a', type: 'image', src: pictureURL(300, 200) }],
    edges: [],
  });
  openProject('公寓');
  // The await stands first in the array, so the toasts are read only after the placing has ended.
  // The node that was built too late is discarded, and no success is announced.
  expect([await placing, nodes, toasts()]).toEqual([[], [], []]);
});

test('Ctrl+C and Ctrl+V copy pictures as they look, once a key press', async () => {
  // Includes a field that this version does not know: it has to come through the copy unchanged.
  const look = { src: pictureURL(3, 2), label: '客厅', sx: -0.5, sy: 0.5, rotation: 90, ofALaterVersion: { tone: 3 } };
  const flipped = put('1', { ...look, star: true });
  setSelection([flipped]);
  press('c');
  expect(toasts()).toEqual(['已复制 1 张图']);
  // One paste by hand can arrive as a key press, as its repetition and as the browser's own paste
  // event. Scripted keys do not cause that event, so it is sent separately. Together they may make
  // one copy only.
  press('v');
  press('v', true);
  document.body.dispatchEvent(new ClipboardEvent('paste', { bubbles: true, clipboardData: new DataTransfer() }));
  await until(() => expect(toasts()).toEqual(['已复制 1 张图', '已粘贴 1 张']));
  const [original, copy] = nodes.map(({ sceneNode }) => recordOf(sceneNode));
  expect(original).toMatchObject(look);
  // The copy may lack the star, but nothing else: any other difference, even a star set to false,
  // would win over the added one and fail.
  expect({ star: true, ...copy }).toEqual(original);
  await undo();
  expect(nodes).toHaveLength(1);
});

test('several pasted pictures lie to each other as before and are selected', async () => {
  const src = pictureURL(3, 2);
  setSelection([put('1', { src, x: 100 }), put('2', { src, x: 800, y: 50 })]);
  press('c');
  press('v');
  await until(() => expect(toasts()).toContain('已粘贴 2 张'));
  const [first, second] = selection();
  expect([first, second]).toEqual(nodes.slice(2).map(({ sceneNode }) => sceneNode));
  // The originals are 700 and 50 apart, wherever the paste puts the pair.
  expect([(second?.x() ?? 0) - (first?.x() ?? 0), (second?.y() ?? 0) - (first?.y() ?? 0)]).toEqual([700, 50]);
  // Pasted once more, they do not hide the first copies.
  press('v');
  await until(() => expect(nodes).toHaveLength(6));
  await until(() => expect(selection()).not.toContain(first));
  // The second pair lies 40 further right than the first, with the same distance within it.
  expect(selection().map((node) => node.x())).toEqual([first, second].map((node) => (node?.x() ?? 0) + 40));
});

test('what was copied last is pasted, here or elsewhere, and other programs get the picture as it is seen', async () => {
  const empty = { formats: [], dataURL: '', mark: '' };
  const screenshot = { formats: ['image/png'], dataURL: pictureURL(3, 2), mark: 'screenshot' };
  let clipboard: typeof screenshot = empty as never;
  // Reads the variable at each call, so the test can change the clipboard later by assigning to
  // it.
  answers['clipboard:read'] = () => clipboard;
  answers['clipboard:clear'] = () => {
    clipboard = empty as never;
  };
  // The mark that is answered here is the one that a later read reports. By it a paste can tell
  // its own picture from one that another program has put there.
  answers['clipboard:writeImage'] = (dataURL: string) => {
    clipboard = { formats: ['image/png'], dataURL, mark: 'sofa' };
    return { ok: true, mark: 'sofa' };
  };
  setSelection([put('sofa', { src: pictureURL(30, 20), label: '沙发', rotation: 90 })]);
  const labels = () => nodes.map(({ sceneNode }) => sceneNode.vdLabel);
  press('c');
  press('v');
  await until(() => expect(labels()).toEqual(['沙发', '沙发']));
  await until(() => expect(clipboard.mark).toBe('sofa'));
  const copy = new Image();
  copy.src = clipboard.dataURL;
  await copy.decode();
  // The file is 30 × 20 and the node is turned by 90 degrees, so the picture handed out is 20 ×
  // 30.
  expect([copy.width, copy.height]).toEqual([20, 30]);
  press('v');
  await until(() => expect(labels()).toEqual(['沙发', '沙发', '沙发']));

  // Another mark: the copied sofa is now older than the clipboard, and the screenshot has to be
  // pasted in its place.
  clipboard = screenshot;
  press('v');
  await until(() => expect(labels()).toEqual(['沙发', '沙发', '沙发', '粘贴图片']));
  await until(() => expect(selection().map((node) => node.vdLabel)).toEqual(['粘贴图片']));
  clipboard = { formats: ['text/plain'], dataURL: '', mark: '' };
  press('v');
  await until(() => expect(toasts().at(-1)).toBe('剪贴板里没有图片'));
  // Three sofas and the screenshot; the text added nothing.
  expect(nodes).toHaveLength(4);
  delete answers['clipboard:writeImage'];
});

test('a paste waits for the system to have the picture only when something else may have been copied since', async () => {
  // A function from the start, because the compiler does not see that the promise sets it at once.
  let isWritten = (_answer: object) => {};
  const writing = new Promise<object>((resolve) => {
    isWritten = resolve;
  });
  answers['clipboard:writeImage'] = () => writing;
  // The reading hangs on the same promise as the writing, so a paste that asks the system cannot
  // finish before isWritten is called.
  answers['clipboard:read'] = () => writing.then(() => ({ formats: ['text/plain'], dataURL: '', mark: '' }));
  setSelection([put('sofa', { src: pictureURL(30, 20) })]);
  press('c');
  press('v');
  // Finishes while both answers are still open, which proves that this paste did not wait for
  // them.
  await until(() => expect(nodes).toHaveLength(2));
  // Once the window has lost the focus, something else may have been copied elsewhere, so the next
  // paste has to ask.
  dispatchEvent(new Event('blur'));
  press('v');
  isWritten({ ok: true, mark: '' });
  await until(() => expect(toasts().at(-1)).toBe('剪贴板里没有图片'));
  expect(nodes).toHaveLength(2);
  delete answers['clipboard:writeImage'];
  answers['clipboard:read'] = () => ({ formats: [], dataURL: '', mark: '' });
});

test('whoever copies something else than pictures hears how it goes to another project', () => {
  // A note is no picture, so copying it puts nothing up for pasting in another project. The toast
  // has to name the way by a workflow.
  const note = nodeKind('note')?.build({ id: 'note', type: 'note', text: '橡木' }, { deferMedia: true });
  if (!note || note instanceof Promise) throw new Error('no note');
  setSelection([note]);
  press('c');
  expect(toasts().at(-1)).toContain('保存为工作流');
});

test('an account does not find what the one before it has copied', async () => {
  setSelection([put('sofa', { src: pictureURL(3, 2) })], true);
  press('c');
  answers['account:login'] = () => ({ ok: true, account: { id: 'b', email: 'b@b.c', name: '助理' } });
  document.body.insertAdjacentHTML('beforeend', '<div id="screen-app"></div>');
  await signIn({});
  await enterApp();
  press('v');
  // That nothing happens cannot be waited for with `until`, so a wrong paste gets 50 ms to show
  // itself.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect([nodes.length, toasts()]).toEqual([1, ['已复制 1 张图']]);
});

test('in another project, copied pictures bring their files along', async () => {
  const recipe = { styleName: '侘寂' };
  const generationContext = { version: 1, generatorId: 'g', prompt: '暖光', exteriorReferenceSrc: 'a.png', recipe };
  setSelection([
    put('1', { src: 'content-1.jpg', label: '客厅', room: '客厅', source: '0', workedOn: '0', generationContext }),
    put('2', { src: 'content-gone.jpg' }),
  ]);
  press('c');
  // The originals are gone before the paste, so all that it needs must have been kept when they
  // were copied.
  clearScene();
  openProject('公寓');
  // Stands for copying a file between two projects. One succeeds under a new name that can be
  // loaded, the other fails, and the paste goes on with what it got.
  answers['img:copy'] = vi.fn(({ sourceName }: { sourceName: string }) =>
    sourceName === 'content-1.jpg' ? { ok: true, name: pictureURL(30, 20) } : { ok: false, msg: '源项目图片不存在' },
  );
  press('v');
  await until(() => expect(toasts()).toContain('已粘贴 1 张'));
  // The source is the project that was open at the copying, not the one open now.
  expect(answers['img:copy']).toHaveBeenCalledWith({
    sourceProjectPath: '/projects/别墅',
    sourceName: 'content-1.jpg',
    targetProjectPath: '/projects/公寓',
  });
  expect(nodes.map(({ sceneNode }) => recordOf(sceneNode))).toMatchObject([{ label: '客厅', src: pictureURL(30, 20) }]);
  const { source, workedOn, generationContext: made } = recordOf(nodes[0]?.sceneNode);
  // What it was made with is still known, and nothing that only its own project has.
  expect([source, workedOn, made]).toEqual([undefined, undefined, { version: 1, recipe }]);

  // When no file at all comes over, the reason is said instead of a count.
  answers['img:copy'] = () => ({ ok: false, msg: '源项目图片不存在' });
  press('v');
  await until(() => expect(toasts()).toContain('粘贴失败：源项目图片不存在'));
});

test('a pasted picture is in its place from the beginning, however long the next one takes', async () => {
  setSelection([put('1', { src: 'content-1.jpg', x: 5000 }), put('2', { src: 'content-2.jpg', x: 6000 })]);
  press('c');
  clearScene();
  openProject('公寓');
  let isReady = false;
  // Holds back only the second file until isReady is set; the first is answered at once.
  answers['img:copy'] = async ({ sourceName }: { sourceName: string }) => {
    await until(() => expect(isReady || sourceName === 'content-1.jpg').toBe(true));
    return { ok: true, name: pictureURL(3, 2) };
  };
  press('v');
  await until(() => expect(nodes).toHaveLength(1));
  const before = nodes[0]?.sceneNode.x();
  isReady = true;
  await until(() => expect(toasts()).toContain('已粘贴 2 张'));
  // The first has not moved since it appeared alone, and the second lies 1000 to its right as its
  // original did. So the places cannot depend on the files that have arrived.
  expect(nodes.map(({ sceneNode }) => sceneNode.x())).toEqual([before, Number(before) + 1000]);
});
