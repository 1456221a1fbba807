/*
 * Checks cards of results on a test canvas: the width a new card gets, switching and promoting
 * results, the size handed on to later work, and the description when a picture is gone. The
 * handlers are registered once for all tests, and each test starts with a fresh project. Pictures
 * load in their own time, so the tests wait for a visible effect before they compare.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { pictureOn } from '../../canvas/cards/cover-picture';
import { describeNode } from '../../canvas/editing/selection/descriptions';
import { setSelection } from '../../canvas/editing/selection/selection';
import { undo } from '../../canvas/stage/history/history';
import { mediaNodeSizeForOutput, readMediaNodeSize } from '../../canvas/stage/media/outputs';
import { placeholderPicture } from '../../canvas/stage/media/pictures';
import { nodeMenu } from '../../canvas/stage/menu/menu-offers';
import { nodeKind } from '../../canvas/stage/node-kinds';
import { nodes } from '../../canvas/stage/node-list';
import { fastVisualNodeRect, sharedBox } from '../../canvas/stage/view/boxes';
import { setView } from '../../canvas/stage/view/view';
import { hands } from '../../canvas/test-hands';
import { openFreshProject, openTestNodes, pictureURL, putNode, toasts } from '../../canvas/test-nodes';
import { runCommand } from '../../shell/keys/commands';
import { showResult } from './show-result';
import { startVariants } from './start-variants';
import { isVariantNode } from './variant-node';
import { newVariant, variantRecord } from './variant-record';

const answers = openTestNodes();
startVariants();
beforeEach(openFreshProject);

test('a new card has the shape of the picture that has come, whatever was ordered', async () => {
  const source = await putNode({ id: 's', type: 'image', x: 0, y: 0, ow: 3000, oh: 1000 });
  const card = newVariant(source, { engineId: 'e', styleName: '' });
  const width = (w: number, h: number) => variantRecord(card, { id: 'v', name: '', w, h }).vdW;
  // At a height of 408, 1024×1536 would give 272 and is raised to the least width of 300. The
  // others are 408 × 1.5 = 612 and 408 × 21/9 = 952.
  expect([width(1024, 1536), width(1536, 1024), width(2100, 900)]).toEqual([300, 612, 952]);
});

test('the result that is pressed in the row is shown, saved, and made final as a picture of its own', async () => {
  const results = ['#803020', '#208030', '#203080'].map((color) => pictureURL(60, 40, color));
  const card = await putNode({ id: 'v', type: 'variant', x: 0, y: 0, vdW: 612, vdH: 300, results, styleName: '侘寂' });
  if (!isVariantNode(card)) throw new Error('it is a card of results');
  // Without shift or zoom, the numbers of the card are also those of the screen.
  setView({ x: 0, y: 0, scale: 1 });
  // Frames start at 12 and follow every 52, so this is 20 into the second one. Its height of 368
  // lies within the row, from 350 to 380.
  hands.click({ x: 12 + 52 + 20, y: 408 - 40 });
  expect(card.vdCur).toBe(1);
  // The stored height of 300 gives way to the fixed one of 408.
  expect(nodeKind('variant')?.write(card)).toMatchObject({ cur: 1, results, vdH: 408 });
  // The same by key.
  const entry = nodeMenu(card).find((each) => each !== 'line' && each.label === '显示变体 3/3');
  if (entry && entry !== 'line') entry.run();
  expect(card.vdCur).toBe(2);

  // The card was put first, so the rest are the promoted pictures.
  const finals = () => nodes.slice(1).map(({ sceneNode }) => nodeKind('image')?.write(sceneNode));
  const promote = async () => {
    setSelection([card]);
    runCommand('promote');
    // A second press of an impatient hand.
    runCommand('promote');
    await vi.waitFor(() => expect(toasts().at(-1)).toBe('已设为正稿（右侧独立图）'));
  };
  await promote();
  // A list has to match in length too, so the second press has added nothing. The x is the card's
  // width of 612 and the gap of 40.
  expect(finals()).toMatchObject([{ label: '侘寂 · 正稿', star: true, x: 652, y: 0 }]);
  // That of another result does not hide it.
  showResult(card, 0);
  // Otherwise the message of the first promotion would end the next wait at once.
  document.getElementById('toasts')?.replaceChildren();
  await promote();
  expect(finals()).toHaveLength(2);
  const [first, second] = nodes.slice(1).map(({ sceneNode }) => fastVisualNodeRect(sceneNode));
  // Both wanted the same place, and the second has moved to a free one.
  expect(first && second && sharedBox(first, second)).toBeUndefined();
  // One undo for each promotion; the showResult between them has made no step.
  await undo();
  await undo();
  expect(nodes).toHaveLength(1);
});

test('what is made from a result follows its picture, whatever shape the card has', async () => {
  const card = await putNode({ id: 'v', type: 'variant', x: 9000, y: 0, vdW: 300, results: ['tall.png'] });
  // The size comes from this answer, and neither from the card's width of 300 nor from its shape.
  answers['thumb:read'] = () => ({ ok: true, width: 900, height: 1600 });
  expect(await readMediaNodeSize(card)).toEqual({ w: 900, h: 1600 });
  delete answers['thumb:read'];

  const near = await putNode({ id: 'n', type: 'variant', x: 0, y: 0, vdW: 300, results: [pictureURL(1600, 900)] });
  setSelection([near]);
  // The pixel size appears in the description only once the picture has loaded, which the next
  // line depends on.
  await vi.waitFor(() => expect(describeNode(near)).toContain('1600×900'));
  expect(mediaNodeSizeForOutput(near)).toEqual({ w: 1600, h: 900 });
});

test('a card whose picture is gone says so', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const card = await putNode({ id: 'v', type: 'variant', x: 0, y: 0, vdW: 612, results: ['gone.png'] });
  // While the picture is being fetched, the shared placeholder stands in. Its replacement is a
  // different object with the same mark, and describeResults tells the two apart by that.
  await vi.waitFor(() => expect(pictureOn(card)).not.toBe(placeholderPicture()));
  expect(pictureOn(card)).toMatchObject({ _vdCanvasPlaceholder: true });
  // The warning has to come before the style name.
  expect(describeNode(card)).toMatch(/^卡图异常 · /);
});
