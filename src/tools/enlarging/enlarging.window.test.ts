/*
 * Follows enlarging from a click on the card to the new node, and to the refusal of too large a
 * picture. `cardFor` puts a picture and its card, so two nodes afterwards mean that nothing was
 * added or that undo took it away.
 */
import { expect, test } from 'vitest';
import { clickOn } from '../../canvas/cards/test-cards';
import { isImageNode } from '../../canvas/kinds/image/image-node';
import { undo } from '../../canvas/stage/history/history';
import { loadDataURLImage } from '../../canvas/stage/media/pictures';
import { mediaNodeSource } from '../../canvas/stage/media/sources';
import { colorAt } from '../../canvas/stage/media/test-photographs';
import { canvasNodes } from '../../canvas/stage/node-list';
import { setView } from '../../canvas/stage/view/view';
import { pictureURL, putNode, toasts } from '../../canvas/test-nodes';
import { openTestTools } from '../test-tools';
import type { ToolNode } from '../tool-node';
import { canEnlarge } from './run-enlarging';

openTestTools();

async function cardFor(picture: object): Promise<ToolNode> {
  await putNode({ id: '客厅', type: 'image', x: -900, y: 0, label: '客厅', ...picture });
  const stored = { source: '客厅', toolKind: 'upscale-local', inlineVersion: 2 };
  setView({ x: 0, y: 0, scale: 1 });
  return (await putNode({ id: 'card', type: 'tool', x: 0, y: 0, ...stored })) as ToolNode;
}

test('a picture comes beside its card twice as large, turned as the user sees it, as one undo step', async () => {
  // Cards of earlier versions are in no room.
  const card = await cardFor({ room: '客厅', ow: 30, oh: 60, src: pictureURL(30, 60, '#0000c0'), rotation: 90 });
  clickOn(card, '放大 2×');
  await expect.poll(() => canvasNodes().length).toBe(3);
  const large = canvasNodes().filter(isImageNode)[1];
  const picture = await loadDataURLImage(mediaNodeSource(large));
  // Stored as 30 × 60 and turned by 90°, it is seen as 60 × 30, which doubles to 120 × 60.
  expect([picture.width, picture.height, colorAt(picture, 0.5, 0.5)]).toEqual([120, 60, 'b']);
  expect([large?.vdLabel, large?.x(), large?.y()]).toEqual(['本地放大 2× · 客厅', card.width() + 48, 0]);
  expect(large).toMatchObject({ vdSourceId: 'card', vdWorkedOnId: '客厅', vdRoom: '客厅' });
  await undo();
  expect(canvasNodes()).toHaveLength(2);
});

test('what would be too large for this computer is refused before anything is drawn', async () => {
  // 3500 × 4 is 14,000, over the 12,000 allowed per side; doubled, 5000 × 3000 has 60 million
  // pixels, within the 80 million.
  expect([canEnlarge(3500, 2000, 4), canEnlarge(3500, 2000, 2), canEnlarge(5000, 3000, 2)]).toEqual([
    false,
    true,
    true,
  ]);
  // The noted 7000 × 5000 has to count here: doubled, the 70 × 50 of the file itself would pass.
  clickOn(await cardFor({ ow: 7000, oh: 5000, src: pictureURL(70, 50) }), '放大 2×');
  await expect.poll(() => toasts()).toContain('放大后的像素尺寸过大，请改用 2×');
  expect(canvasNodes()).toHaveLength(2);
});
