import { addsToSelection } from '../../../shell/keys/pressed';
import type { CanvasNode } from '../../stage/canvas-node';
import { followClicks } from '../../stage/input/input';
import { nodeKind } from '../../stage/node-kinds';
import { stage } from '../../stage/stage';
import { select, toggleNodeSelection } from './selection';

/** The keys that were held during a click. */
type Held = Pick<MouseEvent, 'ctrlKey' | 'metaKey' | 'shiftKey'>;

/** `timeStamp` is when the hand has clicked: a busy page hears of it late. */
type Click = Held & Pick<MouseEvent, 'timeStamp'>;

/** Two clicks on a node within so many milliseconds are one wish. */
const SECOND_CLICK_WITHIN = 700;

let lastPrimaryClick = { id: '', at: 0 };

/** Clicks on the canvas select, whatever kind of node is under them; beside the nodes they clear the selection. */
export function startPicking(): void {
  followClicks(({ event, node, target }) => {
    const open = node && nodeKind(node.vdType)?.open;
    if (open && isSecondPrimaryClick(node, event)) open(node);
    else if (node) pickNode(node, event);
    else if (target === stage() && !addsToSelection(event)) select();
  });
}

/** What a click on a node does: with Ctrl or Shift it adds or removes the node, otherwise it selects it alone. */
function pickNode(node: CanvasNode, event: Held): void {
  if (addsToSelection(event)) toggleNodeSelection(node);
  else select(node);
}

/** Whether this click on a node follows another one on it, with no other key held in either. */
export function isSecondPrimaryClick({ vdId: id }: CanvasNode, click: Click): boolean {
  const { timeStamp: at } = click;
  if (!id || addsToSelection(click)) return false;
  const isSecond = lastPrimaryClick.id === id && at - lastPrimaryClick.at < SECOND_CLICK_WITHIN;
  lastPrimaryClick = isSecond ? { id: '', at: 0 } : { id, at };
  return isSecond;
}
