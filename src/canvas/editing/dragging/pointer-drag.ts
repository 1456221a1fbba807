import { addsToSelection, holdsCtrl } from '../../../shell/keys/pressed';
import { afterMutation } from '../../stage/after-mutation';
import type { CanvasNode } from '../../stage/canvas-node';
import { followClear } from '../../stage/clearing';
import { claimPress, isDragged, registerGesture, suppressNextStageClick } from '../../stage/input/input';
import { projectScope } from '../../stage/project-scope';
import { emptyHand, moveHand, takeInHand } from '../../stage/scene/hand';
import { hideNode, IN_HAND, showNode } from '../../stage/scene/hiding';
import { selection } from '../../stage/selection';
import { raise } from '../../stage/stacking';
import { transformer } from '../../stage/stage';
import { markViewportGesture } from '../../stage/view/activity';
import { clientToWorld, type Point, zoom } from '../../stage/view/view';
import { captureSelectionTemplate, type WorkflowTemplate } from '../copies/templates';
import { captureNodeGeometry, type GeometryRecord, pushGeometryCommand } from '../history/geometry';
import { hideSelectionGlowsForDrag, restoreSelectionGlowsAfterDrag } from '../selection/glow';
import { select } from '../selection/selection';
import { giveDragged, markPictureTarget, targetOfDragged } from '../taking/picture-targets';
import { type DragCopies, removeDragCopies, showDragCopies } from './drag-copies';
import { placeCopies } from './place-copies';

/** From the press on a node until the button is let go. */
interface Drag {
  showing: AbortSignal | undefined;
  nodes: CanvasNode[];
  before: GeometryRecord[];
  /** With Alt, the nodes stay where they are and this is placed instead. */
  template: WorkflowTemplate | null;
  /** Where the press was on the page, and in the world: the view may change meanwhile. */
  pressed: Point;
  grip: Point;
  /** How far everything has been dragged, in world units. */
  offset: Point;
  /** What the user sees moving; null until the pointer has moved far enough. */
  copies: DragCopies | null;
}

/**
 * A node can be held still for long: until it is let go, the pictures around it stay as they are drawn. On a busy machine,
 * a timer comes late.
 */
const STILL_BUSY = { every: 150, for: 500 };

let drag: Drag | null = null;
let busy: number | undefined;

/** Nodes are dragged with the pointer. Only copies of them move; the nodes follow when the button is let go. */
export function startPointerDrag(): void {
  claimPress('drag', ({ event, node }) => !!node && startPointerNodeDrag(node, event));
  registerGesture({ state: () => ({ pointerDrag: drag !== null }), cancel });
  // Copies that are still being placed belong to the project that is left.
  followClear(removeDragCopies);
}

/**
 * Asked about every press on a node: answers whether it begins a drag. A node that is not selected becomes the selection,
 * and all that is selected goes along. With Ctrl or Shift, a click would change the selection, and a drag leaves it as it is.
 */
export function startPointerNodeDrag(node: CanvasNode, event: MouseEvent): boolean {
  if (drag || event.button !== 0 || !node.getStage()) return false;
  markViewportGesture(240);
  // Before the selection changes: the page would be laid out anew, only to say where the canvas is.
  const grip = clientToWorld(event.clientX, event.clientY);
  const isLeft = addsToSelection(event) && !event.altKey;
  if (!isLeft && !selection().includes(node)) select(node);
  const template = event.altKey ? captureSelectionTemplate() : null;
  if (event.altKey && !template?.nodes.length) return false;

  const selected = selection();
  const nodes = selected.includes(node) ? selected : [node];
  drag = {
    showing: projectScope()?.showing,
    nodes,
    before: nodes.map(captureNodeGeometry),
    template,
    pressed: { x: event.clientX, y: event.clientY },
    grip,
    offset: { x: 0, y: 0 },
    copies: null,
  };
  // Whatever the pointer comes over, the drag goes on.
  addEventListener('pointermove', follow, { capture: true });
  addEventListener('pointerup', release, { capture: true });
  addEventListener('pointercancel', cancel, { capture: true });
  addEventListener('keydown', giveUp, { capture: true });
  return true;
}

function follow(event: PointerEvent): void {
  if (!drag) return;
  // The button was let go where no event of it came from.
  if (!(event.buttons & 1)) {
    drop();
    return;
  }
  moveTo(drag, event);
}

function moveTo(moving: Drag, { clientX, clientY }: PointerEvent): void {
  const { pressed, grip } = moving;
  if (!moving.copies) {
    if (!isDragged(pressed, { x: clientX, y: clientY })) return;
    suppressNextStageClick();
    const stayBusy = () => markViewportGesture(STILL_BUSY.for);
    stayBusy();
    busy = window.setInterval(stayBusy, STILL_BUSY.every);
    moving.copies = takeUp(moving);
  }
  const { x, y } = clientToWorld(clientX, clientY);
  // By whole pixels: what lies between two of them would look different after the drag.
  const scale = zoom();
  moving.offset = { x: Math.round((x - grip.x) * scale) / scale, y: Math.round((y - grip.y) * scale) / scale };
  moving.copies.moveTo(moving.offset);
  if (moving.template) return;
  moveHand(moving.offset);
  markPictureTarget(targetOfDragged(moving.nodes, { x: clientX, y: clientY }));
}

function release(event: PointerEvent): void {
  if (drag) moveTo(drag, event);
  drop(event);
}

function cancel(): void {
  drop();
}

/** Lets go of the nodes where they are. Where the user has done so, another node may take them. */
function drop(released?: PointerEvent): void {
  const ended = end();
  if (!ended?.copies) return;
  const { showing, nodes, before, template, offset } = ended;
  if (showing !== projectScope()?.showing) {
    putDown(ended);
  } else if (template) {
    void placeCopies(template, before, offset).finally(() => putDown(ended));
  } else if (released && giveDragged(nodes, { x: released.clientX, y: released.clientY })) {
    putDown(ended);
  } else {
    putDown(ended, offset);
    if (pushGeometryCommand(before, nodes.map(captureNodeGeometry))) afterMutation();
  }
}

/** Escape gives the drag up: everything is where it was. So does, for copies, whatever takes something away. */
function giveUp(event: KeyboardEvent): void {
  const key = event.key.toLowerCase();
  const takesAway = key === 'delete' || key === 'backspace' || (holdsCtrl(event) && key === 'z');
  if (key !== 'escape' && !(drag?.template && drag.copies && takesAway)) return;
  // It means this drag, and not the selection.
  event.preventDefault();
  const ended = end();
  if (ended?.copies) putDown(ended);
}

function end(): Drag | null {
  const ended = drag;
  drag = null;
  markPictureTarget();
  clearInterval(busy);
  removeEventListener('pointermove', follow, { capture: true });
  removeEventListener('pointerup', release, { capture: true });
  removeEventListener('pointercancel', cancel, { capture: true });
  removeEventListener('keydown', giveUp, { capture: true });
  return ended;
}

/** From now on the user sees copies in the place of the nodes. With Alt, the nodes stay to be seen, too. */
function takeUp({ nodes, template }: Drag): DragCopies {
  hideSelectionGlowsForDrag(nodes);
  // What is not selected may lie behind others, and would vanish there when it is let go.
  if (!nodes.some((node) => selection().includes(node))) raise(nodes);
  if (!template) {
    takeInHand(nodes, () => {
      for (const node of nodes) hideNode(node, IN_HAND);
      transformer().hide();
    });
  }
  return showDragCopies(nodes, !!template);
}

/** The user sees the nodes again, as far from where they were as they have been moved. */
function putDown({ nodes, template, copies }: Drag, moved?: Point): void {
  if (!template) {
    emptyHand(() => {
      for (const node of nodes) {
        if (moved && node.getStage()) node.position({ x: node.x() + moved.x, y: node.y() + moved.y });
        showNode(node, IN_HAND);
      }
      transformer().show();
    });
  }
  restoreSelectionGlowsAfterDrag();
  // In the very frame in which the nodes are drawn again: earlier, the canvas would flash.
  requestAnimationFrame(() => copies?.remove());
}
