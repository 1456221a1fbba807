/*
 * Joins pointer and keys to what they do with nodes: presses choose the selection, the scene graph
 * moves and scales it, and commands delete, deselect or fit the view. A drag and a resize share
 * one path: the start notes the geometry of the selected nodes in a shared variable, and the end
 * compares it with the new one and pushes an undo command. Undo and redo find their nodes by id.
 */
import { html } from 'lit-html';
import { registerShortcut } from '../../shell/settings/shortcuts';
import { afterMutation } from '../engine/after-mutation';
import { pushUndoCommand } from '../engine/history/history';
import { registerCommand } from '../engine/input/commands';
import { claimPress, registerGesture } from '../engine/input/input';
import { type CanvasNode, nodeFromTarget } from '../engine/node-kinds';
import { nodeIndex } from '../engine/node-list';
import { type ProjectScope, projectScope } from '../engine/project-scope';
import { selection } from '../engine/selection';
import { stage, transformer } from '../engine/stage';
import { focusNode } from '../engine/view/focus';
import { fitView, rafSync } from '../engine/view/view';
import { deleteNodes } from './removal';
import { select } from './selection/selection';

/** Where a node is and how large, apart from its own size. */
interface Geometry {
  id: string;
  x: number;
  y: number;
  scaleX: number;
  scaleY: number;
  rotation: number;
}

/** The drag or resize in progress: the nodes, and where they were when it began. */
let gesture: { moving: CanvasNode[]; from: Geometry[]; scope: ProjectScope | null } | null = null;

/** A press selects, a drag moves, the corner handles scale, Delete deletes; each can be undone. */
export function startHandling(): void {
  // A press on an unselected node selects that one alone. A press on a selected one leaves the
  // selection as it is, so that several nodes can be dragged together.
  claimPress('drag', ({ event, node, target }) => {
    if (event.button !== 0) return false;
    if (node && !selection().includes(node)) select([node]);
    return !!node || target.getParent() === transformer();
  });
  claimPress('marquee', ({ event }) => {
    if (event.button !== 0) return false;
    select([]);
    return true;
  });

  // The scene graph itself moves and scales the nodes.
  stage().on('dragstart', ({ target }) => nodeFromTarget(target) && beginGeometry());
  stage().on('dragmove', rafSync);
  stage().on('dragend', ({ target }) => nodeFromTarget(target) && endGeometry());
  transformer().on('transformstart', beginGeometry);
  transformer().on('transform', rafSync);
  transformer().on('transformend', endGeometry);
  registerGesture({
    // Stopping counts as letting go: the end events still fire, so the way covered so far stays
    // and becomes an undo step.
    cancel: () => {
      for (const node of selection()) node.stopDrag();
      transformer().stopTransform();
    },
  });

  registerCommand({
    id: 'delete',
    label: '删除',
    keys: ['Delete', 'Backspace'],
    when: () => selection().length > 0,
    run: () => {
      deleteNodes(selection().map((node) => node.vdId));
      afterMutation('已删除（Ctrl+Z 可恢复）');
    },
  });
  registerCommand({
    id: 'deselect',
    label: '取消选择',
    keys: ['Escape'],
    when: () => selection().length > 0,
    run: () => select([]),
  });
  registerCommand({ id: 'fit', label: '适应视图 / 聚焦', keys: ['Shift+F'], run: fitOrFocus });

  // These hold text without a handler. When a key of a command above changes, its text here has to
  // change with it.
  registerShortcut({ place: 9, action: '选中 / 取消', keys: html`点击 / 点击空白处` });
  registerShortcut({ place: 19, action: '删除选中', keys: html`<kbd>Delete</kbd> / <kbd>Backspace</kbd>` });
  registerShortcut({ place: 15, action: '适应视图 / 聚焦', keys: html`<kbd>Shift</kbd>+<kbd>F</kbd>` });
  registerShortcut({ place: 26, action: '关闭弹层 / 取消选择', keys: html`<kbd>Esc</kbd>` });
}

/** Shows the first selected node large; with nothing selected, everything. */
function fitOrFocus(): void {
  const [first] = selection();
  const entry = first && nodeIndex.get(first.vdId);
  if (entry) focusNode(entry);
  else fitView();
}

function beginGeometry(): void {
  // Dragging several nodes can fire more than one start. The first one counts, since by a later
  // one nodes may already have moved.
  if (gesture) return;
  const moving = selection();
  gesture = { moving, from: moving.map(geometryOf), scope: projectScope() };
}

function endGeometry(): void {
  if (!gesture) return;
  const { moving, from, scope } = gesture;
  // Cleared first, so that a further end event of the same gesture stops at the check above and
  // adds no second step.
  gesture = null;
  // When nothing moved, both lists give the same JSON and no step is made; geometryOf writes its
  // fields in a fixed order, which makes the texts comparable.
  const to = moving.map(geometryOf);
  // A project switch ends the gesture too, and the next project's history knows nothing of it.
  if (scope !== projectScope() || JSON.stringify(from) === JSON.stringify(to)) return;
  pushUndoCommand({ undo: () => applyGeometry(from), redo: () => applyGeometry(to) });
  afterMutation();
}

function geometryOf(node: CanvasNode): Geometry {
  return {
    id: node.vdId,
    x: node.x(),
    y: node.y(),
    scaleX: node.scaleX(),
    scaleY: node.scaleY(),
    rotation: node.rotation(),
  };
}

function applyGeometry(geometries: Geometry[]): void {
  // A node that is not in the index at that moment is passed over.
  for (const { id, ...attributes } of geometries) nodeIndex.get(id)?.sceneNode.setAttrs(attributes);
}
