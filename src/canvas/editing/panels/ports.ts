import { portLook } from '../../graph/ports/port-drawing';
import { type PortSide, portSize, sidesOf } from '../../graph/ports/ports';
import type { CanvasNode } from '../../stage/canvas-node';
import { zoom } from '../../stage/view/view';
import type { OpenPanel } from './open-panels';

const TIPS: Record<PortSide, string> = {
  in: '向左侧拖出，连接上游节点',
  out: '向右侧拖出，连接下游节点',
};

/** The ports at the sides of a node's panel. */
export function newPorts(node: CanvasNode): HTMLElement[] {
  return sidesOf(node).map((side) => {
    const port = document.createElement('button');
    Object.assign(port, { type: 'button', className: `vdn-port ${side}`, title: TIPS[side], ariaLabel: TIPS[side] });
    port.tabIndex = -1;
    return port;
  });
}

export function sideOf(port: HTMLElement): PortSide {
  return port.classList.contains('in') ? 'in' : 'out';
}

/** They look like those of cards, and are as large on the screen at every zoom; so far, too, does the panel glow. */
export function refreshMarks({ node, element, ports }: OpenPanel): void {
  const scale = `${portSize(node.size()) / zoom()}`;
  for (const port of ports) {
    const { isConnected, isOffered } = portLook(node, sideOf(port));
    port.classList.toggle('connected', isConnected);
    port.classList.toggle('connect-target', isOffered);
    if (port.style.scale !== scale) port.style.scale = scale;
  }
  const isOffered = ports.some((port) => port.classList.contains('connect-target'));
  element.classList.toggle('drag-candidate', isOffered);
  const pixel = `${1 / zoom()}px`;
  if (element.style.getPropertyValue('--pixel') !== pixel) element.style.setProperty('--pixel', pixel);
}
