import { html } from 'lit-html';
import { beforeEach, expect, test, vi } from 'vitest';
import { buildPanelNode } from '../../canvas/editing/panels/panel-node';
import { select, setSelection } from '../../canvas/editing/selection/selection';
import { imageKind } from '../../canvas/kinds/image/image-kind';
import { clearScene } from '../../canvas/stage/clearing';
import { registerNodeKind } from '../../canvas/stage/node-kinds';
import { canvasNodes, nodes } from '../../canvas/stage/node-list';
import { changeProject, projectScope } from '../../canvas/stage/project-scope';
import { syncScene } from '../../canvas/stage/scene/scene-runtime';
import { selection } from '../../canvas/stage/selection';
import { putCard } from '../../canvas/stage/test-canvas';
import { markViewportGesture } from '../../canvas/stage/view/activity';
import { setView, view } from '../../canvas/stage/view/view';
import { openTestNodes, pictureURL, toasts } from '../../canvas/test-nodes';
import { jobsInWords } from '../../shell/lasting-work';
import { type ExportChoices, USUAL_EXPORT } from './choices';
import { openExportDialog } from './export-dialog';
import { contentBounds } from './region';
import { exportPNG, runExport } from './run-export';
import { registerBookExport } from './selected-book';

/** The settled view asks for textures, and gets them after a gesture; here, the canvas is to show nothing of its own accord. */
const NEVER = 1_000_000;

openTestNodes({
  'export:png': (dataURL: string) => {
    // Runs only when an export sends its picture, so the constant may be declared further down.
    exported.push(dataURL);
    return '/desk/export.png';
  },
});
const exported: string[] = [];

beforeEach(() => {
  clearScene();
  select();
  setView({ x: 0, y: 0, scale: 1 }, NEVER);
  markViewportGesture(NEVER);
  // Empties the array in place, because the request handler above goes on pushing into this same
  // one.
  exported.length = 0;
  document.getElementById('toasts')?.replaceChildren();
});

/** A card 408 high with a picture that the canvas has not loaded yet. */
async function putPicture(id: string, src: string, x = 0, y = 0, width = 600, height = 400) {
  return imageKind.build({ id, type: 'image', src, x, y, ow: width, oh: height }, { deferMedia: true });
}

/** What was exported last: its type, its size, and the colour at a place. */
async function picture() {
  const image = new Image();
  image.src = exported.at(-1) ?? '';
  await image.decode();
  const canvas = new OffscreenCanvas(image.width, image.height);
  const context = canvas.getContext('2d');
  context?.drawImage(image, 0, 0);
  // The type is cut out of the data URL: from behind `data:`, five characters, up to the first
  // semicolon, as in `image/png`.
  return {
    type: image.src.slice(5, image.src.indexOf(';')),
    size: [image.width, image.height],
    // Red, green, blue and alpha, each from 0 to 255; places between pixels are rounded.
    at: (x: number, y: number) => [...(context?.getImageData(Math.round(x), Math.round(y), 1, 1).data ?? [])],
  };
}

function hue(place: number): [red: number, green: number, blue: number] {
  // Gives each of the hundred places its own colour, so that a missing or swapped picture shows.
  // Place 3 becomes 46, 244, 60.
  return [40 + place * 2, 250 - place * 2, place % 2 ? 60 : 200];
}

test('all of a hundred pictures are in the export, though the canvas has shown none, and it stays as it was', async () => {
  for (let place = 0; place < 100; place += 1) {
    // Ten in a row, 700 apart across and 500 down: place 23 lies at 2100, 1000.
    const [x, y] = [(place % 10) * 700, Math.floor(place / 10) * 500];
    await putPicture(`p${place}`, pictureURL(60, 40, `rgb(${hue(place)})`), x, y, 60, 40);
  }
  const [first] = nodes;
  if (first) select(first.sceneNode);
  setView({ x: -300, y: 40, scale: 0.25 }, NEVER);
  const hidden = syncScene().culled;
  expect(hidden).toBeGreaterThan(0);
  // The very image objects and the texture quality of each node, to prove that the export has put
  // back or never touched what the canvas shows.
  const shown = () => nodes.map(({ sceneNode }) => [sceneNode.getAttrs().image, sceneNode.vdLodQuality]);
  const before = [view(), selection(), shown()];

  const running = runExport({ ...USUAL_EXPORT, range: 'all', size: 1 });
  // Checked before the await: runExport gets as far as choosing the quality without a pause, and a
  // hundred pictures are more than the 80 prepared sharp.
  expect(toasts()).toEqual(['大项目导出：仅前 80 个媒体节点按高清准备，其余保持预览质量']);
  await running;
  expect(toasts().at(-1)).toBe('已导出：/desk/export.png');
  const { size, at } = await picture();
  // At zoom 0.25 the view spans 3200 by 2400 world units, less than the content, so timesToFill
  // gives 1. The scale is then raised from 0.25 to the readable 0.5, which makes the picture half
  // as large as the bounds.
  const bounds = contentBounds() ?? { x: 0, y: 0, width: 0, height: 0 };
  // From so far away, nothing on it could be read.
  expect(size).toEqual([Math.round(bounds.width / 2), Math.round(bounds.height / 2)]);
  for (let place = 0; place < 100; place += 1) {
    // The middle of a card in world units; taking off the corner of the bounds and halving leads
    // to its pixel.
    const middle = [(place % 10) * 700 + 306, Math.floor(place / 10) * 500 + 204] as const;
    expect(at((middle[0] - bounds.x) / 2, (middle[1] - bounds.y) / 2)).toEqual([...hue(place), 255]);
  }
  expect([view(), selection(), shown()]).toEqual(before);
  expect(nodes.filter(({ sceneNode }) => !sceneNode.visible())).toHaveLength(hidden);
});

test('all content has the whole of every card, also where no picture lies', async () => {
  await putPicture('picture', pictureURL(60, 40), 0, 0, 60, 40);
  putCard('light', -500, 900, 300, 700);
  await runExport({ ...USUAL_EXPORT, range: 'all', size: 1 });
  const { size, at } = await picture();
  // The lower edge of the second card, above the margin of 60. At one pixel per world unit that
  // card spans 60 to 360 across, so both places lie just inside opposite corners of it.
  const lowest = (size[1] ?? 0) - 60;
  expect([at(61, lowest - 690)[3], at(358, lowest - 2)[3]]).toEqual([255, 255]);
});

test('at double size, a picture has the detail that the screen cannot show', async () => {
  const stripes = document.createElement('canvas');
  stripes.width = 1224;
  stripes.height = 816;
  const context = stripes.getContext('2d');
  // Two filled columns, then two empty ones, over and over.
  for (let x = 0; x < 1224; x += 4) context?.fillRect(x, 0, 2, 816);
  await putPicture('stripes', stripes.toDataURL(), 20, 20, 1224, 816);
  await exportPNG();
  const { size, at } = await picture();
  expect(size).toEqual([1600, 1200]);
  // The picture starts at world 20, so at pixel 40 of the export. Pixel 641 is 601 columns in, and
  // 601 modulo 4 is 1, a filled column; 643 leaves 3, an empty one. Blurred stripes would give the
  // same alpha everywhere.
  expect([641, 643, 645, 647].map((x) => (at(x, 500)[3] ?? 0) > 128)).toEqual([true, false, true, false]);
});

test.each<[Partial<ExportChoices>, string, number[]]>([
  [{}, 'image/png', [0, 0, 0, 0]],
  [{ format: 'jpg' }, 'image/jpeg', [255, 255, 255, 255]],
  [{ format: 'jpg', watermark: 'on' }, 'image/jpeg', [255, 255, 255, 255]],
])('an export with %o is of the type %s', async (choices, type, background) => {
  // Fixes the colour that fills a JPEG, so that white can be expected; a PNG gets no background
  // and stays transparent.
  document.documentElement.style.setProperty('--bg', '#ffffff');
  await putPicture('picture', pictureURL(60, 40), 100, 100);
  await runExport({ ...USUAL_EXPORT, size: 1, ...choices });
  const { at, ...made } = await picture();
  expect(made).toEqual({ type, size: [800, 600] });
  // The card begins at 100, 100, so only the background can be seen here.
  expect(at(1, 1)).toEqual(background);
});

test('a node that is seen as a panel is exported as its card, and the canvas goes on without that', async () => {
  registerNodeKind({
    type: 'generator',
    build: (record) => buildPanelNode(record, {}),
    write: ({ vdId: id, vdType: type }) => ({ id, type }),
    panel: {
      class: () => 'generator-panel',
      size: () => ({ width: 300, height: 200 }),
      render: () => ({ title: '客厅', body: html`` }),
    },
  });
  const node = buildPanelNode({ id: 'generator', type: 'generator', x: 100, y: 100 }, {});
  await runExport({ ...USUAL_EXPORT, size: 1 });
  const { at } = await picture();
  // The card is 300 by 200 from 100, 100 on, so this is its middle. The node itself must still be
  // hidden afterwards, since its panel stands in for it.
  expect([at(250, 200), node.visible()]).toEqual([[255, 255, 255, 255], false]);
});

test('a watermark stands in the middle and in the corner, and leaves the rest alone', async () => {
  await runExport({ ...USUAL_EXPORT, watermark: 'on' });
  const { size, at } = await picture();
  // Looks through 80 columns and some 25 rows for a pixel that is not transparent. The canvas is
  // empty and a PNG has no background, so whatever is seen there belongs to the watermark.
  const isMarked = (left: number, top: number) =>
    Array.from({ length: 2000 }, (_, place) => at(left + (place % 80), top + place / 80)).some(([, , , seen]) => seen);
  expect(size).toEqual([1600, 1200]);
  expect([isMarked(760, 580), isMarked(1480, 1155), isMarked(100, 100)]).toEqual([true, true, false]);
});

test('a selected picture is exported alone and in its own pixels, without anything that the user works with', async () => {
  const node = await putPicture('picture', pictureURL(1200, 800, '#ff0000'), 100, 100, 1200, 800);
  // Close enough to reach into the margin of 30 around the selected picture, so it would show if
  // it were not left out.
  await putPicture('neighbour', pictureURL(60, 40, '#0000ff'), 720, 100);
  setView({ x: 50, y: 0, scale: 0.5 }, NEVER);
  select(node);
  const running = runExport({ ...USUAL_EXPORT, range: 'sel', size: 1 });
  // Whatever the canvas shows meanwhile.
  setView({ x: 900, y: 50, scale: 2 }, NEVER);
  // Region, detail and quality were worked out within the call, before its first pause, so the
  // view set since then does not change them.
  await running;
  const { size, at } = await picture();
  const [width = 0, height = 0] = size;
  const isRed = (x: number, y: number) => at(x, y).join() === '255,0,0,255';
  // Counts the red pixels of the middle row: about 1200, one for each of the picture's own,
  // although the screen showed far fewer at zoom 0.5. The tolerance is for its edges.
  const across = Array.from({ length: width }, (_, x) => isRed(x, height / 2)).filter(Boolean).length;
  expect(Math.abs(across - 1200)).toBeLessThan(4);
  const colours = Array.from({ length: width }, (_, x) => at(x, height / 2));
  expect(colours.filter(([red = 0, , blue = 0, seen]) => seen === 255 && blue > red)).toEqual([]);
});

test('what is too large for one picture is exported whole and smaller, and the user is told', async () => {
  await putPicture('first', pictureURL(4, 40, '#ff0000'), 0, 0, 4, 40);
  await putPicture('last', pictureURL(4, 40, '#0000ff'), 0, 20_000, 4, 40);
  // At this zoom the 20 000 units between the two pictures would alone take 60 000 pixels, twice
  // the height that the export ends up with.
  setView({ x: 0, y: 0, scale: 3 }, NEVER);
  const all = contentBounds() ?? { width: 1, height: 1 };
  await runExport({ ...USUAL_EXPORT, range: 'all' });
  const { size, at } = await picture();
  const [width = 0, height = 0] = size;
  expect(height).toBe(30_000);
  expect(width / height).toBeCloseTo(all.width / all.height, 3);
  expect(toasts()).toContain(`内容超出单张图片的上限，已按最大尺寸 ${width} × ${height} 导出`);
  // The margin of 60 and 200 more into the card, turned into pixels; the same distance from the
  // bottom meets the last picture.
  const inside = (260 / all.height) * height;
  expect([at(width / 2, inside), at(width / 2, height - inside)]).toEqual([
    [255, 0, 0, 255],
    [0, 0, 255, 255],
  ]);
});

test('a picture whose file has gone is exported as the canvas shows it, and the user is told', async () => {
  const warnings = vi.spyOn(console, 'warn').mockImplementation(() => {});
  await putPicture('gone', 'data:image/png;base64,AAAA');
  await runExport(USUAL_EXPORT);
  // The path comes first: runExport tells of unread pictures only once the file has been saved.
  expect(toasts()).toEqual(['已导出：/desk/export.png', '有 1 张图片无法读取，已按画布上的样子导出']);
  expect(warnings).toHaveBeenCalledOnce();
});

test('where there is nothing to export the user is told, and nothing is exported', async () => {
  await runExport({ ...USUAL_EXPORT, range: 'all' });
  // A card without a picture does not count as something to export, even when it is selected.
  putCard('generator');
  setSelection(canvasNodes());
  await runExport({ ...USUAL_EXPORT, range: 'sel' });
  // Relies on no book export being registered yet. The last test registers one for cards, after
  // which this card would be taken for a book.
  await runExport({ ...USUAL_EXPORT, format: 'pdf' });
  const project = projectScope()?.project ?? null;
  changeProject(null);
  await exportPNG();
  openExportDialog();
  // The later tests need the project again.
  changeProject(project);
  const noProject = '请先打开项目';
  expect(toasts()).toEqual(['画布还没有内容', '请先选中图片', '请先创建版式输出节点', noProject, noProject]);
  expect(exported).toEqual([]);
});

test('closing the window asks about an export; a press on Escape ends it', async () => {
  await putPicture('picture', pictureURL(60, 40));
  const running = runExport(USUAL_EXPORT);
  expect(jobsInWords()).toBe('1 个导出任务');
  // Only sets the flag; the export finds it at its next step, or at the latest when the file is
  // ready, and then answers null instead of saving.
  dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  await running;
  expect([exported, toasts(), document.querySelectorAll('.modal-mask').length]).toEqual([[], [], 0]);
  expect(jobsInWords()).toBe('');
});

test('the dialog exports the selected book as PDF, else the first one', async () => {
  const books: string[] = [];
  // Stays registered after this test, so tests that count on there being no book belong above it.
  registerBookExport({
    type: 'card',
    async exportPDF({ vdId }) {
      books.push(vdId);
      // exportSelectedBook catches this and turns it into a toast.
      if (vdId === 'broken') throw new Error('没有可导出的方案页');
      return `/desk/${vdId}.pdf`;
    },
  });
  const exportBook = async () => {
    openExportDialog();
    // Searches anew for each press, because picking a format draws the dialog's content again.
    const press = (label: string) =>
      [...document.querySelectorAll<HTMLElement>('.modal-mask button')]
        .find(({ textContent }) => textContent === label)
        ?.click();
    press('方案册 PDF');
    press('导出');
    // The dialog does not hand out the export's promise, so this waits until there is a toast for
    // each book asked for.
    await vi.waitFor(() => expect(toasts()).toHaveLength(books.length));
  };
  putCard('first');
  const broken = putCard('broken');
  await exportBook();
  // Selected nodes are searched before the rest of the canvas, so this one now wins over the first
  // card.
  select(broken);
  await exportBook();
  expect(toasts()).toEqual(['已导出方案册 PDF：/desk/first.pdf', 'PDF 导出失败：没有可导出的方案页']);
});
