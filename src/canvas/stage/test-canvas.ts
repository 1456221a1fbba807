import Konva from 'konva';
import { startKeyboard } from '../../shell/keys/keyboard';
import { openTestDesktop } from '../../shell/test-desktop';
import type { CanvasNode } from './canvas-node';
import { nodes } from './node-list';
import { layers } from './stage';
import { startStage } from './start-stage';

/** For tests: the parts of the page that the canvas stands in, of 800 × 600 pixels, with the engine running. The drawer beside it is closed. */
export function openTestCanvas(): void {
  if (!window.desktop) openTestDesktop();
  document.body.innerHTML = `
    <div id="canvas-wrap"><div id="canvas-mount"></div><div id="vd-panels-world"></div></div>
    <span id="st-zoom"></span><span id="st-diag"></span><div id="toasts"></div>
    <aside id="side-right" style="position: fixed; visibility: hidden"></aside>`;
  for (const id of ['canvas-wrap', 'canvas-mount']) {
    Object.assign(document.getElementById(id)?.style ?? {}, {
      position: 'absolute',
      inset: '0',
      width: '800px',
      height: '600px',
    });
  }
  startKeyboard();
  startStage();
}

/** For tests: a card without any behaviour, put on the canvas as a node of a kind that has no ports, or of this one. */
export function putCard(id: string, x = 0, y = 0, width = 100, height = 100, type = 'card'): CanvasNode {
  const card = Object.assign(new Konva.Rect({ x, y, width, height, fill: '#888' }), { vdId: id, vdType: type });
  layers().main.add(card);
  nodes.push({ id, type, sceneNode: card });
  return card;
}

/** For tests: all that has changed has been drawn, also what the drawing itself has asked for. */
export function nextFrame(): Promise<unknown> {
  return new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
}
