/*
 * Starts the parts that let the pointer move, scale and copy nodes, each of which sets up its own
 * handling, and then makes copying with Alt known among the shortcuts and the key hints.
 */
import { html } from 'lit-html';
import { registerShortcut } from '../../../shell/settings/shortcuts';
import { registerKeyHint } from '../../stage/input/key-hints';
import { startDragCopies } from './drag-copies';
import { startHandles } from './handles';
import { startPointerDrag } from './pointer-drag';
import { startResizing } from './resizing';

/** Lets the user move and scale nodes with the pointer. */
export function startDragging(): void {
  startHandles();
  startResizing();
  startPointerDrag();
  startDragCopies();
  registerShortcut({ section: 'arranging', action: 'Alt 拖动复制', keys: html`按住 <kbd>Alt</kbd>拖动节点` });
  registerKeyHint({ section: 'dragging', keys: html`<kbd>Alt</kbd>`, text: '拖动复制' });
}
