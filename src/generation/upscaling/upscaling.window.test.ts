import { beforeEach, expect, test, vi } from 'vitest';
import { refreshCanvas } from '../../canvas/engine/after-mutation';
import { undo } from '../../canvas/engine/history/history';
import { nodeKind, registerNodeKind } from '../../canvas/engine/node-kinds';
import { nodeIndex, nodes } from '../../canvas/engine/node-list';
import { graphStore } from '../../canvas/graph/open-graph';
import { setSelection } from '../../canvas/nodes/selection/selection';
import { openFreshProject, openTestNodes, pictureURL, toasts } from '../../canvas/nodes/test-nodes';
import { saveConfig } from '../../providers/engine-configs';
import { errorKind } from '../errors/error-node';
import { openHdUpscale } from './upscale-dialog';

const answers = openTestNodes();
registerNodeKind(errorKind);
beforeEach(openFreshProject);

async function put(id: string, x: number): Promise<void> {
  const src = pictureURL(60, 40);
  await nodeKind('image')?.build({ id, type: 'image', x, y: 0, ow: 60, oh: 40, src, label: id }, { deferMedia: true });
  refreshCanvas();
}

const button = (id: string) => document.getElementById(id) as HTMLButtonElement;

test('each picture comes enlarged beside its source, with where it is from; one that fails keeps no other from coming', async () => {
  saveConfig('runninghub', { apiKey: '' });
  saveConfig('topaz302', { apiKey: 'any-key' });
  let asked = 0;
  answers['topaz302:upscale'] = () => {
    asked += 1;
    return asked === 1 ? { ok: false, message: '余额不足' } : { ok: true, dataURL: pictureURL(120, 80), taskId: '1' };
  };
  answers['delivery:note'] = () => true;
  answers['delivery:stored'] = () => true;
  answers['delivery:read'] = () => ({ ok: false });
  await put('餐厅', 0);
  await put('客厅', 2000);
  setSelection(
    nodes.map(({ sceneNode }) => sceneNode),
    true,
  );
  openHdUpscale();
  expect(document.getElementById('hd-upscale-status')?.textContent).toBe('302.AI Topaz 已配置');
  button('hd-upscale-run').click();
  await vi.waitFor(() => expect(toasts()).toContain('高清放大完成 1 张'));
  expect(toasts().join()).toContain('第 1 张放大失败：余额不足');
  expect(document.getElementById('hd-upscale-mask')).toBeNull();
  const made = nodes.find(({ sceneNode }) => sceneNode.vdToolKind === 'upscale');
  expect(nodeKind('image')?.write(made?.sceneNode as never)).toMatchObject({
    label: '高清放大 2× · 短边2048 · 客厅',
    source: '客厅',
    upscale: {
      provider: 'topaz302',
      inputWidth: 60,
      outputWidth: 1,
      sourceNodeId: '客厅',
      chain: [{ resolution: '2k', outputWidth: 1, nodeId: made?.id }],
    },
  });
  expect(graphStore().serialize()).toMatchObject([{ from: '客厅', to: made?.id }]);
  await undo();
  expect(nodeIndex.has(made?.id ?? '')).toBe(false);
});
