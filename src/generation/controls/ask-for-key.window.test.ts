/*
 * Plays through, in a browser page, what happens when pictures are ordered from an engine without
 * a key. The first test goes from the panel's button over the question to the key field, saves a
 * key, and then lets another generator engine give way to the one that has it. The second orders
 * the same work by redraw, by retry and by both at once, and expects one question and no work
 * begun. The setup below runs once for both tests.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { nextFrame } from '../../canvas/stage/test-canvas';
import '../../page/styles/index.css';
import { connect } from '../../canvas/graph/open-graph';
import type { ImageNode } from '../../canvas/kinds/image/image-node';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { nodeById } from '../../canvas/stage/node-list';
import { workOn } from '../../canvas/stage/node-work/node-work';
import { openTestNodes } from '../../canvas/test-nodes';
import { buildErrorNode } from '../../orders/failed/error-kind';
import type { ErrorNode } from '../../orders/failed/error-node';
import { retryErrorNode } from '../../orders/retrying/retry';
import { startProviders } from '../../providers/start-providers';
import { closeSettings } from '../../shell/settings/pages';
import { buildGeneratorGroup } from '../generator/generator-node';
import { graphParamsDefaults } from '../recipes/defaults';
import { rerollGeneratedImage } from '../reroll/reroll';
import { startGeneration } from '../start-generation';
import { button, openPanelProject } from '../test-panels';
import { putGenerator, putPhotograph } from '../test-photographs';

await page.viewport(1000, 800);
openTestNodes();
startProviders();
startGeneration();

test('without a key, the first press leads to where it is entered; the engine that has got one makes the pictures', async () => {
  openPanelProject();
  // Names no engine, unlike `chosen` below: only this one may be moved to the engine that gets the
  // key.
  const generator = buildGeneratorGroup({ id: 'generator', type: 'generator', x: 480, y: 100, params: { batch: 1 } });
  const chosen = buildGeneratorGroup({
    id: 'chosen',
    type: 'generator',
    x: 480,
    y: 900,
    params: { engineId: 'runninghub' },
  });
  afterMutation();
  await nextFrame();
  await button(/生成 1 张/).click();
  await button('去填写').click();
  // The usual engine has no address in this distribution: nobody could get a key for it.
  await vi.waitFor(() => expect(document.activeElement?.id).toBe('eng-key'));
  expect(document.querySelector('#eng-picker-btn')?.textContent).toContain('火山方舟');
  // Goes into the focused key field. Any text that isn't blank counts as a key for `hasKey`.
  await userEvent.keyboard('any');
  await button('保存').click();
  closeSettings();
  // The generator without an engine has taken over `volc`, and the one with a choice of its own
  // has kept it.
  expect([generator, chosen].map(({ vdParams }) => vdParams.engineId)).toEqual(['volc', 'runninghub']);
  expect(graphParamsDefaults().engineId).toBe('volc');

  // Set directly, past the panel, to an engine without a key. As `volc` has one by now, the
  // question can offer it as the other answer.
  generator.vdParams.engineId = 'dazevi';
  await button(/生成 1 张/).click();
  await button(/^改用火山方舟/).click();
  // The model has to change along with the engine, since a model belongs to the engine that offers
  // it.
  expect(generator.vdParams).toMatchObject({ engineId: 'volc', model: expect.stringContaining('seedream') });
});

test.each<[what: string, order: (result: ImageNode, card: ErrorNode) => Promise<unknown>]>([
  ['a redraw', (result) => rerollGeneratedImage(result)],
  ['a retry', (_result, card) => retryErrorNode(card)],
  [
    'all that is made again at once',
    (result, card) => Promise.all([rerollGeneratedImage(result), retryErrorNode(card)]),
  ],
])('%s by an engine that has no key leads there, too, by one question', async (_what, order) => {
  openPanelProject();
  const generator = await putGenerator(1, { engineId: 'runninghub' });
  const context = { version: 1, generatorId: 'generator', engineId: 'runninghub', sourceNodeId: 'camera 0' };
  const result = await putPhotograph({ id: 'result', generationContext: { ...context, designMode: 'space' } });
  connect({ from: 'generator', to: 'result', port: 'source', role: 'result' });
  const card = buildErrorNode({ id: 'failed', type: 'error', source: generator.vdId });
  afterMutation();
  // Not awaited yet, because the question has to be answered in the meantime.
  const ordered = order(result, card);
  await expect.element(page.getByText('「RunningHub（豆包/Topaz 等）」还没有填写 API Key。')).toBeVisible();
  await button('去填写').click();
  // A second question would still stand here after the one click. In the third case both orders
  // share the promise that `askForKey` keeps for the engine.
  expect(document.querySelector('.modal-mask.top')).toBeNull();
  await ordered;
  await vi.waitFor(() => expect(document.activeElement?.id).toBe('eng-key'));
  expect(document.querySelector('#eng-picker-btn')?.textContent).toContain('RunningHub');
  // Nothing was begun: the picture has no work on it, and the failed card is still an error card.
  expect([workOn(result), nodeById('failed')?.vdType]).toEqual([undefined, 'error']);
  closeSettings();
});
