/*
 * Sends drop, paste and key events to the page and reads the outcome from the node list, the
 * messages and the boxes of the cards. Before a test the scene is emptied and a project opened;
 * some tests then replace the answer to `img:write`, to refuse a picture or to change the canvas
 * while others are still being stored. A drop event returns before its pictures are stored, so
 * what depends on them is awaited, by `until` or by the save before the exit.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { saveBeforeExit, unsavedProjects } from '../../../shell/leaving';
import { emptyHistory, redo, undo } from '../../engine/history/history';
import { nodes } from '../../engine/node-list';
import { changeProject } from '../../engine/project-scope';
import { clearScene } from '../../engine/scene';
import { layers, mount } from '../../engine/stage';
import { setView } from '../../engine/view/view';
import { openProject, openTestNodes, pictureURL, storePicture, toasts } from '../test-nodes';

const answers = openTestNodes();

// At scale 0.25 one pixel of the page is four world units. The messages are emptied because tests
// compare the whole list, and `img:write` is set again because some tests replace it.
beforeEach(() => {
  clearScene();
  emptyHistory();
  openProject('别墅');
  setView({ x: 0, y: 0, scale: 0.25 });
  document.getElementById('toasts')?.replaceChildren();
  answers['img:write'] = storePicture;
});

/**
 * Tries again as long as the expectation throws, so it ends as soon as the import has come that
 * far.
 */
const until = (isSo: () => void) => vi.waitFor(isSo);

async function picture(name: string, width: number, height: number): Promise<File> {
  const answer = await fetch(pictureURL(width, height));
  return new File([await answer.blob()], name, { type: 'image/png' });
}

/**
 * The file list of a DataTransfer cannot be assigned; files get into it through its items.
 */
function carrying(files: File[]): DataTransfer {
  const data = new DataTransfer();
  for (const file of files) data.items.add(file);
  return data;
}

/** Lets go of files over the canvas. */
function drop(files: File[], clientX = 100, clientY = 75): void {
  const dataTransfer = carrying(files);
  mount().dispatchEvent(new DragEvent('drop', { bubbles: true, cancelable: true, clientX, clientY, dataTransfer }));
}

/** The cards as they are seen, in world units. */
function boxes() {
  // Stroke and shadow would make a box larger than its picture, and the gaps and overlaps below
  // would no longer be exact.
  return nodes.map(({ sceneNode }) =>
    sceneNode.getClientRect({ relativeTo: layers().main, skipShadow: true, skipStroke: true }),
  );
}

test('dropped photographs lie side by side where they were dropped, and are one undo step', async () => {
  drop([await picture('客厅.png', 300, 200), await picture('卧室.png', 200, 200), await picture('厨房.png', 100, 200)]);
  await until(() => expect(toasts()).toEqual(['已导入 3 张并排开展开']));
  const [first, second, third] = boxes();
  expect(boxes().map(({ width, height }) => [width, height])).toEqual([
    [612, 408],
    [408, 408],
    [204, 408],
  ]);
  // The middle of the first picture is where the drop was: 100 pixels at scale 0.25 are 400 world
  // units, and half of 612 is 306.
  expect(Math.abs((first?.x ?? 0) + 306 - 400)).toBeLessThan(2);
  // The next picture begins after the width of the one before and a gap of 40: 612 + 40 = 652,
  // then 408 + 40 = 448.
  expect(second).toMatchObject({ x: (first?.x ?? 0) + 652, y: first?.y });
  expect(third).toMatchObject({ x: (first?.x ?? 0) + 652 + 448, y: first?.y });

  // One undo has to take all three pictures away; a step for each would leave two behind.
  await undo();
  expect(nodes).toEqual([]);
  await redo();
  expect(nodes).toHaveLength(3);
});

test('many photographs of all shapes come in two columns without covering each other', async () => {
  const sizes = [
    [300, 200],
    [100, 300],
    [200, 200],
    [400, 100],
    [100, 200],
  ] as const;
  drop(await Promise.all(sizes.map(([width, height], index) => picture(`${index}.png`, width, height))));
  await until(() => expect(toasts()).toEqual(['已导入 5 张并排开展开']));
  const cards = boxes();
  // More than three pictures go into two columns, so five cards have just two left edges between
  // them.
  expect(new Set(cards.map(({ x }) => Math.round(x))).size).toBe(2);
  // The narrowest picture sets the width of all: 100 by 300 pixels, shown 408 high, is 136 wide.
  expect(new Set(cards.map(({ width }) => Math.round(width)))).toEqual(new Set([136]));
  for (const one of cards) {
    const covered = cards.filter(
      (other) =>
        one.x < other.x + other.width &&
        other.x < one.x + one.width &&
        one.y < other.y + other.height &&
        other.y < one.y + one.height,
    );
    // A card overlaps itself by this test, so a card that is free of the others finds exactly
    // itself.
    expect(covered).toEqual([one]);
  }
});

test('a photograph that is taken elsewhere while others are still coming stays there', async () => {
  let storing = 0;
  answers['img:write'] = (picture) => {
    storing += 1;
    // Moves the first card while the third picture is being stored, when the row is not finished.
    if (storing === 3) nodes[0]?.sceneNode.position({ x: -5000, y: -5000 });
    return storePicture(picture);
  };
  drop(await Promise.all([1, 2, 3, 4].map((number) => picture(`${number}.png`, 300, 200))));
  await until(() => expect(toasts()).toEqual(['已导入 4 张并排开展开']));
  const [first, ...others] = boxes();
  expect(first).toMatchObject({ x: -5000, y: -5000 });
  // The row begins at the smallest x and y among its pictures. If the moved card still counted,
  // the others would be drawn to -5000 with it.
  expect(others.map(({ x, y }) => x > 0 && y > 0)).toEqual([true, true, true]);
});

test('each file that is no picture, or a broken one, is named once, and the rest comes', async () => {
  // Three bytes make a PNG data URL of 26 characters, so the length is enough to tell the cut file
  // from the real picture.
  answers['img:write'] = (picture: { dataURL: string }) =>
    picture.dataURL.length < 60 ? { ok: false, msg: '图片无法解码，可能没有保存完整' } : storePicture(picture);
  drop([
    new File(['%PDF'], '报价.pdf', { type: 'application/pdf' }),
    await picture('客厅.png', 300, 200),
    new File(['cut'], '断.png', { type: 'image/png' }),
  ]);
  await until(() => expect(toasts()).toHaveLength(3));
  // The success message speaks of one picture without a count, since only one of the three files
  // became a node.
  expect(toasts()).toEqual(['报价.pdf：不是图片文件', '断.png：图片无法解码，可能没有保存完整', '图片已导入']);
  expect(nodes).toHaveLength(1);
});

test('a drop that brings nothing says why', async () => {
  drop([new File(['%PDF'], '报价.pdf', { type: 'application/pdf' })]);
  changeProject(null);
  drop([await picture('客厅.png', 3, 2)]);
  // Nothing is awaited after the second drop, so its message must be there by the time the event
  // returns.
  expect(toasts()).toEqual(['未识别到图片文件', '请先打开项目']);
});

test('an import that outlives its project puts nothing into the next one', async () => {
  let storing = 0;
  answers['img:write'] = (picture) => {
    storing += 1;
    if (storing === 2) {
      // The project changes while the second picture is being stored, so the import goes on with a
      // scope that is no longer open.
      clearScene();
      openProject('公寓');
    }
    return storePicture(picture);
  };
  drop([await picture('1.png', 3, 2), await picture('2.png', 3, 2), await picture('3.png', 3, 2)]);
  await until(() => expect(storing).toBe(2));
  // Gives a third store the time to begin, which would raise the count to 3.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect([storing, nodes.length, toasts().length]).toEqual([2, 0, 0]);
});

test('whoever saves and leaves right after a drop takes every photograph along', async () => {
  drop([await picture('1.png', 3, 2), await picture('2.png', 3, 2), await picture('3.png', 3, 2)]);
  // Read right after the drop, so the pictures must count as unsaved before the first of them is
  // stored.
  expect(unsavedProjects()).toEqual(['别墅']);
  expect(await saveBeforeExit()).toBe(true);
  expect(nodes).toHaveLength(3);
  expect(unsavedProjects()).toEqual([]);
});

test('a pasted picture keeps its name, and pasted text is left alone', async () => {
  const paste = (clipboardData: DataTransfer) => {
    const event = new ClipboardEvent('paste', { bubbles: true, cancelable: true, clipboardData });
    document.body.dispatchEvent(event);
    return event.defaultPrevented;
  };
  const text = new DataTransfer();
  text.setData('text/plain', '你好');
  // An event that is not prevented is left to the browser, so text still lands where the user
  // types.
  expect(paste(text)).toBe(false);
  expect(paste(carrying([await picture('立面.v2.png', 3, 2)]))).toBe(true);
  await until(() => expect(nodes).toHaveLength(1));
  // Only the last extension is dropped from the name; the dot before `v2` stays.
  expect(nodes[0]?.sceneNode).toMatchObject({ vdLabel: '立面.v2' });
});

test('Ctrl+O brings chosen pictures, numbered on from those that are there', async () => {
  answers['dialog:importImages'] = () => [1, 2].map((number) => ({ name: `${number}.png`, dataURL: pictureURL(3, 2) }));
  const press = () => dispatchEvent(new KeyboardEvent('keydown', { key: 'o', ctrlKey: true, cancelable: true }));
  press();
  // Numbers come from counting the image nodes, so the second import starts once the first has
  // reported its two and goes on with 3.
  await until(() => expect(toasts()).toHaveLength(1));
  press();
  await until(() => expect(toasts()).toHaveLength(2));
  expect(nodes.map(({ sceneNode }) => 'vdLabel' in sceneNode && sceneNode.vdLabel)).toEqual([
    '参考图 1',
    '参考图 2',
    '参考图 3',
    '参考图 4',
  ]);
});
