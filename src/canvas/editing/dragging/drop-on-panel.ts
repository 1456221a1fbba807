import { failureText } from '../../../contract/plain';
import { isPlan } from '../../graph/connection-rules';
import { connectCanvasImages } from '../../graph/edge-changes';
import { afterMutation } from '../../stage/after-mutation';
import type { CanvasNode } from '../../stage/node-kinds';
import { say } from '../../stage/say';
import { markPanelInput, type PanelInput, panelInputAt } from '../connecting/panel-inputs';
import { isComparableNode } from '../selection/selection';

type Pointer = Pick<MouseEvent, 'clientX' | 'clientY'>;

/** Shows at which input of a panel the dragged pictures would be connected if they were let go now. */
export function markPanelUnder(nodes: readonly CanvasNode[], pointer: Pointer): void {
  markPanelInput(inputUnder(nodes, pointer));
}

/** Pictures that are let go over an input of a panel are connected there, and stay where they were. Answers whether they are. */
export function dropOnPanel(nodes: readonly CanvasNode[], pointer: Pointer): boolean {
  const input = inputUnder(nodes, pointer);
  if (!input) return false;
  const { element, target, port } = input;
  const isCamera = element.matches('[data-camera-slot]');
  const frame = port === 'style' ? '风格参考' : '结构参考';
  try {
    const left = connectCanvasImages(nodes.filter(isComparableNode), target, port);
    afterMutation(`已连接为${!isCamera ? frame : isPlan(target) ? '楼层平面' : '机位'}`);
    if (left) say(left, true);
  } catch (refusal) {
    say(`${isCamera ? '机位连接失败' : '连接参考失败'}：${failureText(refusal)}`, true);
  }
  return true;
}

function inputUnder(nodes: readonly CanvasNode[], { clientX, clientY }: Pointer): PanelInput | undefined {
  const input = nodes.some(isComparableNode) ? panelInputAt(clientX, clientY) : undefined;
  return input && !nodes.includes(input.target) ? input : undefined;
}
