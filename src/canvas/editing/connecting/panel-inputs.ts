import { failureText } from '../../../contract/plain';
import { getNodeDef } from '../../graph/core';
import { connectCanvasImages } from '../../graph/edge-changes';
import { afterMutation } from '../../stage/after-mutation';
import type { CanvasNode } from '../../stage/canvas-node';
import { nodeById } from '../../stage/node-list';
import { say } from '../../stage/say';
import { isComparableNode } from '../selection/selection';

/** An input that a node's panel shows as a frame: an edge can end anywhere in it. */
export interface PanelInput {
  element: Element;
  target: CanvasNode;
  port: string;
}

let marked: Element | undefined;

/** The node whose panel lies under a point of the page. */
export function panelNodeAt(x: number, y: number): CanvasNode | undefined {
  const panel = document.elementFromPoint(x, y)?.closest<HTMLElement>('.vd-node-panel');
  return nodeById(panel?.dataset.nodeId);
}

/** The input frame or the camera under a point of the page. */
export function panelInputAt(x: number, y: number): PanelInput | undefined {
  const target = panelNodeAt(x, y);
  const element = document.elementFromPoint(x, y)?.closest<HTMLElement>('[data-input-port], [data-camera-slot]');
  if (!element || !target) return undefined;
  const port = 'cameraSlot' in element.dataset ? 'structure' : element.dataset.inputPort || 'style';
  return getNodeDef(target.vdType)?.inputs.some(({ id }) => id === port) ? { element, target, port } : undefined;
}

/** Shows that an edge would end here, and nowhere else. */
export function markPanelInput(input?: PanelInput): void {
  marked?.classList.remove('graph-drop-ready');
  marked = input?.element;
  marked?.classList.add('graph-drop-ready');
}

/** Connects the pictures among these nodes at an input of a panel. */
export function connectAtPanel(nodes: readonly CanvasNode[], { target, port }: PanelInput): void {
  const pictures = nodes.filter(isComparableNode);
  try {
    if (!pictures.length) throw new Error('这个区域不能连接当前图片');
    const left = connectCanvasImages(pictures, target, port);
    afterMutation(port === 'style' ? '已连接到风格参考框' : '已连接到机位框');
    if (left) say(left, true);
  } catch (refusal) {
    say(failureText(refusal), true);
  }
}
