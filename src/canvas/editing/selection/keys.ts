/*
 * Registers the keyboard commands that change, frame or open the canvas selection, and the help
 * entries that describe them. The commands keep no state here: each condition and each action
 * reads the current selection when it is called. The shortcut entries near the end name commands
 * by id, so an id changed here must be changed there too.
 */
import { html } from 'lit-html';
import { registerCommand } from '../../../shell/keys/commands';
import { keyCaps } from '../../../shell/keys/key-text';
import { registerShortcut } from '../../../shell/settings/shortcuts';
import { registerKeyHint } from '../../stage/input/key-hints';
import { nodeKind } from '../../stage/node-kinds';
import { canvasNodes } from '../../stage/node-list';
import { selection } from '../../stage/selection';
import { focusCanvasNode } from '../../stage/view/fitting';
import { selectedEdges } from '../edges/edge-selection';
import { revealPersistentNodePanelIfClipped } from '../panels/reveal';
import { select, setSelection } from './selection';

const hasSelection = () => selection().length > 0;

/** The keys that select, and the one that shows what is selected. */
export function startSelectionKeys(): void {
  registerCommand({
    id: 'select-all',
    label: '全选',
    keys: ['Ctrl+A'],
    run: () => setSelection(canvasNodes()),
  });
  registerCommand({
    id: 'deselect',
    label: '取消选择',
    keys: ['Escape'],
    // Selected edges count as well, so with no node but one edge selected the command still
    // applies.
    when: () => hasSelection() || selectedEdges().length > 0,
    run: () => select(),
  });
  // With nothing selected, the same keys show everything.
  registerCommand({ id: 'focus', label: '聚焦', keys: ['Shift+F'], when: hasSelection, run: focusFirst });

  registerCommand({
    id: 'open',
    label: '打开',
    keys: ['Enter'],
    // Looked up here and once more on running, so the action goes by the selection of that moment.
    when: () => !!openOfSelected(),
    run: () => openOfSelected()?.(),
  });

  registerKeyHint({ section: 'selecting', keys: html`<kbd>Ctrl</kbd>`, text: '多选' });
  registerShortcut({ section: 'selecting', action: '选中 / 取消', keys: html`点击 / 点击空白处` });
  registerShortcut({
    section: 'selecting',
    action: '多选 / 框选',
    keys: html`<kbd>Ctrl</kbd><span>+</span>点击，或空白处左键拖框`,
  });
  registerShortcut({ section: 'selecting', action: '框选方式', keys: html`左向右 = 完整包含；右向左 = 碰到即选` });
  registerShortcut({ section: 'selecting', action: '看大图', keys: html`<kbd>双击</kbd>图片，或${keyCaps('open')}` });
  registerShortcut({ command: 'fit', section: 'arranging', action: '适应视图 / 聚焦' });
  registerShortcut({ command: 'select-all', section: 'editing' });
  registerShortcut({ command: 'deselect', section: 'help', before: 'help', action: '关闭弹层 / 取消选择' });
}

function focusFirst(): void {
  const [first] = selection();
  if (!first) return;
  focusCanvasNode(first);
  // Focusing alone may leave a panel cut off at the edge; this then fits the whole node into view.
  if (nodeKind(first.vdType)?.panel) revealPersistentNodePanelIfClipped(first);
}

/** What a second click on the only selected node would do. */
function openOfSelected(): (() => unknown) | undefined {
  // Taking two tells one from several: with three selected, the second is set and nothing opens.
  const [node, another] = selection();
  if (!node || another) return undefined;
  const open = nodeKind(node.vdType)?.open;
  return open && (() => open(node));
}
