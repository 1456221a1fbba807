/*
 * Ties keyboard commands to the selection: selecting all, deselecting, deleting, and fitting or
 * focusing the view. Each command reads the nodes or the selection when it is called, so no state
 * is kept here. What acts is registered as a command; the key hint and the shortcut entries carry
 * nothing to run and repeat the keys by hand, so a key that changes has to be changed in both
 * places.
 */
import { html } from 'lit-html';
import { registerShortcut } from '../../../shell/settings/shortcuts';
import { registerCommand } from '../../engine/input/commands';
import { registerKeyHint } from '../../engine/input/key-hints';
import { nodes } from '../../engine/node-list';
import { selection } from '../../engine/selection';
import { fitView, focusCanvasNode } from '../../engine/view/fitting';
import { deleteSelectionReversible } from '../history/deletion';
import { select, setSelection } from './selection';

/**
 * A function, so that the selection is asked for anew each time instead of once at the
 * registration.
 */
const hasSelection = () => selection().length > 0;

/** The keys that select, and those for what is selected. */
export function startSelectionKeys(): void {
  registerCommand({
    id: 'select-all',
    label: '全选',
    keys: ['Ctrl+A'],
    // The entries of `nodes` are not scene objects themselves; the selection wants those.
    run: () => setSelection(nodes.map(({ sceneNode }) => sceneNode)),
  });
  registerCommand({ id: 'deselect', label: '取消选择', keys: ['Escape'], when: hasSelection, run: () => select() });
  registerCommand({
    id: 'delete',
    label: '删除',
    // Whoever has just picked several holds Ctrl still.
    keys: ['Delete', 'Backspace', 'Ctrl+Delete', 'Ctrl+Backspace'],
    when: hasSelection,
    run: deleteSelectionReversible,
  });
  // Carries no `when`, unlike deleting: with nothing selected it still has something to do.
  registerCommand({ id: 'fit', label: '适应视图 / 聚焦', keys: ['Shift+F'], run: fitOrFocus });

  registerKeyHint({ place: 5, keys: ['Ctrl'], text: '多选' });
  registerShortcut({ place: 9, action: '选中 / 取消', keys: html`点击 / 点击空白处` });
  registerShortcut({
    place: 10,
    action: '多选 / 框选',
    keys: html`<kbd>Ctrl</kbd>+点击，或空白处左键拖框`,
  });
  registerShortcut({ place: 11, action: '框选方式', keys: html`左向右 = 完整包含；右向左 = 碰到即选` });
  registerShortcut({ place: 15, action: '适应视图 / 聚焦', keys: html`<kbd>Shift</kbd>+<kbd>F</kbd>` });
  registerShortcut({ place: 19, action: '删除选中', keys: html`<kbd>Delete</kbd> / <kbd>Backspace</kbd>` });
  registerShortcut({ place: 23, action: '全选', keys: html`<kbd>Ctrl</kbd>+<kbd>A</kbd>` });
  registerShortcut({ place: 26, action: '关闭弹层 / 取消选择', keys: html`<kbd>Esc</kbd>` });
}

/** Shows the first selected node large; with nothing selected, everything. */
function fitOrFocus(): void {
  const [first] = selection();
  if (first) focusCanvasNode(first);
  else fitView();
}
