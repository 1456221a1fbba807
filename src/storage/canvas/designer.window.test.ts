import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { afterMutation } from '../../canvas/engine/after-mutation';
import { historyDepth, redo, undo } from '../../canvas/engine/history/history';
import { nodes } from '../../canvas/engine/node-list';
import { raise } from '../../canvas/engine/stacking';
import { graphStore } from '../../canvas/graph/open-graph';
import { duplicateSelection } from '../../canvas/nodes/copies/duplicate';
import { copySelectedImages, pasteCopiedImages } from '../../canvas/nodes/copies/image-clipboard';
import { beginCreationCapture, commitCreationCapture } from '../../canvas/nodes/history/creation';
import { deleteSelectionReversible } from '../../canvas/nodes/history/deletion';
import { captureNodeGeometry, pushGeometryCommand } from '../../canvas/nodes/history/geometry';
import { setSelection } from '../../canvas/nodes/selection/selection';
import { startNodes } from '../../canvas/nodes/start';
import { pictureURL } from '../../canvas/nodes/test-nodes';
import type { CanvasState } from '../../contract/canvas-state';
import { clonePlain } from '../../contract/plain';
import { serialize } from './canvas-state';
import { openOnCanvas } from './loading';
import { forgetProjectState } from './project-cache';
import { saveEverything } from './saving';
import { canvasOf, openTestStorage, projectOf } from './test-storage';

const desktop = openTestStorage();
startNodes();
const villa = projectOf('别墅');

const size = { w: 612, h: 408, ow: 6, oh: 4 };
const picture = (id: string, x: number) => ({ id, type: 'image', src: pictureURL(6, 4), x, y: 0, ...size });
const start = canvasOf(
  [picture('a', 0), picture('b', 700), picture('c', 1400)],
  [{ id: 'ab', from: 'a', to: 'b', port: 'source', role: 'flow' }],
);

/** What the designer sees, the lowest node first, and how it is connected. */
function canvas(): unknown {
  const drawn = nodes.map(({ sceneNode }) => sceneNode).sort((one, other) => one.index - other.index);
  const look = drawn.map((node) => {
    const { x, y, ...geometry } = captureNodeGeometry(node);
    // Places are stored in whole units.
    return { x: Math.round(x), y: Math.round(y), ...geometry, size: node.size() };
  });
  return { look, edges: graphStore().serialize(), order: nodes.map(({ id }) => id) };
}

const stored = () => desktop.disk.get(villa.path);
/** Whatever an undo brings back. Which node lies above is not part of it: it changes with every selection. */
const content = ({ nodes, edges }: CanvasState) => clonePlain([nodes.map(({ stack, ...node }) => node), edges]);

async function reopen(): Promise<void> {
  forgetProjectState(villa);
  await openOnCanvas(villa);
}

const ACTIONS = ['move', 'turn', 'resize', 'raise', 'delete', 'duplicate', 'paste', 'connect'] as const;
const steps = fc.array(
  fc.tuple(fc.constantFrom(...ACTIONS, 'undo', 'undo', 'redo', 'save', 'reopen'), fc.nat(9), fc.nat(9)),
  { maxLength: 25, size: 'max' },
);

test('whatever a designer does, the canvas is what is saved, and comes back as it was', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  await fc.assert(
    fc.asyncProperty(steps, async (chosen) => {
      desktop.disk.set(villa.path, structuredClone(start));
      await reopen();
      let beginning = content(serialize());
      for (const [action, one, other] of chosen) {
        const [node, next] = [nodes[one % nodes.length]?.sceneNode, nodes[other % nodes.length]?.sceneNode];
        if (node && next) setSelection([node, next], true);
        const before = node && captureNodeGeometry(node);
        if (action === 'move') node?.position({ x: one * 100, y: other * 10 });
        if (action === 'turn') node?.rotation(one * 15);
        if (action === 'resize') node?.scale({ x: 1 + one / 7, y: other % 2 ? -1 : 1 });
        if (node && before) pushGeometryCommand([before], [captureNodeGeometry(node)]);
        if (action === 'raise' && next) raise([next]);
        if (action === 'delete') deleteSelectionReversible();
        if (action === 'duplicate') await duplicateSelection();
        if (action === 'paste') {
          copySelectedImages();
          await pasteCopiedImages();
        }
        if (action === 'connect' && node && next) {
          const capture = beginCreationCapture();
          try {
            graphStore().addEdge({ from: node.vdId, to: next.vdId });
          } catch {
            // A picture takes one edge, and none closes a circle.
          }
          commitCreationCapture(capture);
        }
        if (action === 'undo') await undo();
        if (action === 'redo') await redo();
        afterMutation();
        if (action !== 'save' && action !== 'reopen') continue;
        expect(await saveEverything()).toBe(true);
        expect(stored()).toEqual(clonePlain(serialize()));
        if (action !== 'reopen') continue;
        const left = canvas();
        await reopen();
        expect(canvas()).toEqual(left);
        expect(serialize()).toEqual(stored());
        beginning = content(serialize());
      }
      const end = content(serialize());
      const depth = historyDepth().undo;
      for (let step = 0; step < depth; step++) await undo();
      expect(content(serialize())).toEqual(beginning);
      for (let step = 0; step < depth; step++) await redo();
      expect(content(serialize())).toEqual(end);
    }),
    { numRuns: 60 },
  );
});
