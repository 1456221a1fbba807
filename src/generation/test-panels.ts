/*
 * Gives panel tests an empty project, locators that match control names exactly, and picture nodes
 * already joined to the node under test.
 */
import { page } from 'vitest/browser';
import { connect, newGraphStore } from '../canvas/graph/open-graph';
import { buildImageNode, type ImageNode } from '../canvas/kinds/image/image-node';
import { placeholderPicture } from '../canvas/stage/media/pictures';
import { nextFrame } from '../canvas/stage/test-canvas';
import { setView } from '../canvas/stage/view/view';
import { openFreshProject } from '../canvas/test-nodes';

/** For tests: an empty project at its natural size. */
export function openPanelProject(): void {
  openFreshProject();
  newGraphStore();
  setView({ x: 0, y: 0, scale: 1 });
}

export const list = (name: string) => page.getByRole('combobox', { name, exact: true });
export const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });

/** For tests: pictures `p0`, `p1` … that feed a node, with labels that would be markup. */
export async function connectPictures(
  to: { vdId: string },
  count: number,
  port = 'structure',
  name = 'p',
): Promise<ImageNode[]> {
  const made = Array.from({ length: count }, (_, place) => {
    // Three pictures with the default name are p0, p1 and p2, at y 0, 450 and 900. A second call
    // on the same canvas needs another name, or ids repeat.
    const id = name + place;
    const record = { id, type: 'image', x: -900, y: place * 450, label: `<i>${id}</i>` };
    const node = buildImageNode(record, placeholderPicture());
    // The port `style` gets the role of the same name; any other port carries `flow`.
    connect({ from: id, to: to.vdId, port, role: port === 'style' ? 'style' : 'flow' });
    return node;
  });
  await nextFrame();
  return made;
}
