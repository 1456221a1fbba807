/*
 * Puts a photo and one described node into a fresh project, then compares the short and the full
 * text of that node.
 */
import { beforeEach, expect, test } from 'vitest';
import { describeNode } from '../canvas/editing/selection/descriptions';
import { openFreshProject, openTestNodes, putNode } from '../canvas/test-nodes';
import { startOrders } from '../orders/start-orders';
import { startGeneration } from './start-generation';

openTestNodes();
startOrders();
startGeneration();
beforeEach(openFreshProject);

const recipe = { engineId: 'dazevi', model: 'some-model' };
const results = ['a.png', 'b.png'];

// `batchIndex` counts from 0, so 1 of 4 reads 第 2/4. An empty message falls back to 生成失败, and a
// line break inside one becomes a single space.
test.each([
  [
    { type: 'error', message: '', batchIndex: 1, batchTotal: 4 },
    '第 2/4 张 · 生成失败 · 380×214 · 生成失败',
    '失败卡：第 2/4 张 · 生成失败 · 380×214 · 生成失败 · 来源：原图',
  ],
  [
    { type: 'error', message: '余额\n 不足', recipe, source: 'photo' },
    '生成失败 · 380×214 · 余额 不足',
    '失败卡：生成失败 · 380×214 · 余额 不足 · 来源：客厅 · dov（中转站） / some-model',
  ],
  [
    { type: 'variant', results, recipe, styleName: '侘寂', time: '14:05', vdW: 612 },
    '侘寂 · 2张 · dov（中转站） / some-model',
    '变体卡：侘寂 · 2张 · dov（中转站） / some-model · auto · auto · 画布 612×408 · 14:05',
  ],
  [
    { type: 'collapsed', count: 3, template: { version: 1, nodes: [], edges: [] } },
    '合并节点 · 3 个节点 · 双击或按 Q 展开',
    '合并节点 · 3 个节点 · 双击或按 Q 展开',
  ],
])('%o is described', async (record, short, full) => {
  // The second record names this photo as its source and so shows its label; the failure without a
  // source says 原图.
  await putNode({ id: 'photo', type: 'image', label: '客厅' });
  const node = await putNode({ id: 'node', ...record });
  expect([describeNode(node), describeNode(node, true)]).toEqual([short, full]);
});
