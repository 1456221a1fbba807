import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { nextFrame } from '../../canvas/stage/test-canvas';
import '../../page/styles/index.css';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { openTestNodes } from '../../canvas/test-nodes';
import { startProviders } from '../../providers/start-providers';
import { closeSettings } from '../../shell/settings/pages';
import { buildGeneratorGroup } from '../generator/generator-node';
import { graphParamsDefaults } from '../recipes/defaults';
import { startGeneration } from '../start-generation';
import { button, openPanelProject } from '../test-panels';

await page.viewport(1000, 800);
openTestNodes();
startProviders();
startGeneration();

test('without a key, the first press leads to where it is entered; the engine that has got one makes the pictures', async () => {
  openPanelProject();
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
  await userEvent.keyboard('any');
  await button('保存').click();
  closeSettings();
  expect([generator, chosen].map(({ vdParams }) => vdParams.engineId)).toEqual(['volc', 'runninghub']);
  expect(graphParamsDefaults().engineId).toBe('volc');

  generator.vdParams.engineId = 'dazevi';
  await button(/生成 1 张/).click();
  await button(/^改用火山方舟/).click();
  expect(generator.vdParams).toMatchObject({ engineId: 'volc', model: expect.stringContaining('seedream') });
});
