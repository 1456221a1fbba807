/*
 * Checks that tool cards keep their data and size when their record comes from another version,
 * names an unknown tool or arrives before its picture. Cards are put on the canvas from plain
 * records, then clicked, measured or written back. Each test starts with a fresh project, graph
 * and view.
 */
import { beforeEach, expect, test } from 'vitest';
import { clickOn, textsOn } from '../../canvas/cards/test-cards';
import { newGraphStore } from '../../canvas/graph/open-graph';
import { nodeKind } from '../../canvas/stage/node-kinds';
import { setView } from '../../canvas/stage/view/view';
import { openFreshProject, openTestNodes, pictureURL, putNode, toasts } from '../../canvas/test-nodes';
import { startTools } from '../start-tools';
import { isToolNode, type ToolNode } from '../tool-node';

openTestNodes();
// Has to run before the first card is put, since a card takes its form from the tool that is found
// for its kind.
startTools();

beforeEach(() => {
  openFreshProject();
  newGraphStore();
  setView({ x: 0, y: 0, scale: 1 });
});

/**
 * The record is spread last, so a test can replace the default id, as the one with five cards
 * must.
 */
async function putTool(record: object): Promise<ToolNode> {
  const card = await putNode({ id: 'tool', type: 'tool', x: 0, y: 0, ...record });
  if (!isToolNode(card)) throw new Error('it is a tool');
  return card;
}

test('a card of a tool that this version does not know keeps all that is stored of it', async () => {
  // Nothing in the card's code reads `depth`, yet it must be written back. The later `x` of 40
  // must win over what was stored.
  const stored = { toolKind: 'hologram', label: '全息', w: 300, h: 500, inlineVersion: 2, depth: 3 };
  const card = await putTool(stored);
  expect([card.size(), textsOn(card)[0]]).toEqual([{ width: 300, height: 500 }, '全息']);
  clickOn(card, '打开');
  expect(toasts()).toEqual(['这个工具节点的来源图片已不存在']);
  card.x(40);
  expect(nodeKind('tool')?.write(card)).toMatchObject({ ...stored, x: 40 });
});

test('a card of an earlier version that enlarges its picture still asks how', async () => {
  const room = { id: 'room', type: 'image', ow: 60, oh: 40, src: pictureURL(60, 40), label: '客厅' };
  await putNode(room);
  // Version 1 gives even a known tool the small launcher card, and its button must still lead to
  // that tool's dialog.
  clickOn(await putTool({ toolKind: 'seedvr', source: 'room', w: 240, h: 408, inlineVersion: 1 }), '打开');
  expect(document.querySelector('.dialog-card h2')?.textContent).toBe('高清放大');
});

test('cards come before their pictures, and are as high as these were when something was drawn on them', async () => {
  const ops = [{ type: 'pen', start: { x: 1, y: 1 }, end: { x: 9, y: 9 }, points: [] }];
  // The first has neither a height nor drawings and gets 406 × 2 / 3, rounded to 271. The stored
  // 150 and 500 are brought to the limits 200 and 420. The last two are drawn on and get 226, and
  // the '?' shows that a malformed camera entry does no harm.
  const heights = [
    {},
    { inlinePreview: { w: 406, h: 150 } },
    { inlinePreview: { w: 406, h: 500 } },
    { inlineOps: ops },
    { markCameras: ['?', { sourceId: 'late', ops }] },
  ].map(async (record, place) => {
    const card = await putTool({ id: `t${place}`, toolKind: 'mark', source: 'late', inlineVersion: 2, ...record });
    return card.vdPreviewHeight;
  });
  expect(await Promise.all(heights)).toEqual([271, 200, 420, 226, 226]);
  // Up to here no node had the id `late`, so the heights came from the records alone.
  await putNode({ id: 'late', type: 'image', ow: 600, oh: 400, src: pictureURL(600, 400), label: '客厅' });
  const card = await putTool({ toolKind: 'mark', source: 'late' });
  expect(nodeKind('tool')?.words?.describe(card)).toMatchObject({ short: '工作台节点 · 标记 · 客厅' });
});
