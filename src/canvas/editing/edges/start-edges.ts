/*
 * Starts selecting, hovering and cutting of edges, each of which registers its own listeners, and
 * adds a line on cutting and disconnecting to the help, before the entry deselect.
 */
import { html } from 'lit-html';
import { registerShortcut } from '../../../shell/settings/shortcuts';
import { startCutting } from './cutting';
import { startEdgeHover } from './edge-hover';
import { startEdgeSelection } from './edge-selection';

/** Lets the user take hold of the lines between nodes. */
export function startEdges(): void {
  startEdgeSelection();
  startEdgeHover();
  startCutting();
  registerShortcut({
    section: 'help',
    before: 'deselect',
    action: '切割连线',
    keys: html`<kbd>Alt</kbd>+ 右键拖过连线<br />悬停连线点<kbd>×</kbd>断开单条`,
  });
}
