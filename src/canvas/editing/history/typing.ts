import { isTypingField } from '../../../shell/keys/focus';
import { fedBy } from '../../graph/connected';
import { afterMutation } from '../../stage/after-mutation';
import type { CanvasNode } from '../../stage/canvas-node';
import { dropUndoCommand, type HistoryCommand, isNewestChange, pushUndoCommand } from '../../stage/history/history';
import { nodeById } from '../../stage/node-list';
import { redrawAround } from '../../stage/scene/redrawing-nodes';

/**
 * Something with fields that the user sets: a node, a part of what it holds, or a record in a store beside the nodes. It is
 * looked up anew each time, by its id: undo steps outlast what they were made on.
 */
export interface Settable<Fields extends object> {
  /** Its own among all that is set. */
  id: string;
  /** What it holds now; nothing when it has gone. */
  read(): Fields | null | undefined;
  /** Takes some fields over. What was not set before is undefined. */
  write(fields: Partial<Fields>): void;
  /** The nodes on whose panels it is seen, where those are others than the node of this id and what works with it. */
  seenOn?(): readonly CanvasNode[];
}

/** An undo step that the user may still be making. */
interface OpenStep extends HistoryCommand {
  id: string;
  /** The fields that it was to set, and those that it has changed. */
  wanted: string;
  changed: string;
  /** What the changed fields held, and hold now. */
  before: object;
  after: object;
  at: number;
  /** What has the keys: the text field in which it is written, the slider that is moved, the list or the button. */
  control: Element | null;
  /** The user types there, or drags it: the step goes on until that ends. */
  isInHand: boolean;
}

/** A list that is leafed through is one step, unless it rests so long, in milliseconds. */
const REST = 1000;

/** What changes under the hand, and says when that ends. */
const DRAGGED = 'input:is([type="range"], [type="color"])';

let open: OpenStep | null = null;

/** Writes these fields onto a node as the user types, or moves a slider: all of it is one undo step. */
export function typeFields<Live extends CanvasNode>(node: Live, fields: Partial<Live>): void {
  const { vdId: id } = node;
  const live = () => nodeById(id);
  const write = (written: object) => {
    const now = live();
    if (now) redrawAround([now], () => Object.assign(now, written));
  };
  typeInto<CanvasNode>({ id, read: live, write }, fields);
}

/**
 * Writes fields as the user types, or moves a slider, into whatever can be read and written by its id. What is typed in one
 * stay in a field is one undo step, and so is a slider's drag. A step holds those fields only that it has changed: what
 * else has happened to the others stays.
 */
export function typeInto<Fields extends object>(place: Settable<Fields>, fields: Partial<Fields>): void {
  const present = place.read();
  if (!present) return;
  const names = Object.keys(fields).filter((name) => textOf(fields, name) !== textOf(present, name));
  if (names.length === 0) return;
  const [before, after] = [copyOf(present, names), copyOf(fields, names)];
  const change = {
    id: place.id,
    wanted: Object.keys(fields).join(),
    changed: names.join(),
    at: performance.now(),
    ...controlInUse(),
  };
  // A copy: what the place does with its own is not to change what an undo brings back.
  const put = (held: object) => place.write(structuredClone(held) as Partial<Fields>);
  put(after);
  if (open && goesOn(open, change)) {
    open.before = { ...before, ...open.before };
    open.after = { ...open.after, ...after };
    open.at = change.at;
    // Taken back in the field itself, nothing is left to undo.
    if (textOf(open, 'before') === textOf(open, 'after')) {
      dropUndoCommand(open);
      open = null;
    }
  } else {
    const step: OpenStep = { ...change, before, after, undo: () => put(step.before), redo: () => put(step.after) };
    begin(step);
  }
  const node = nodeById(place.id);
  afterMutation(undefined, place.seenOn?.() ?? (node && [node, ...fedBy(node)]));
}

function begin(step: OpenStep): void {
  open = step;
  const { control, isInHand } = step;
  const end = () => {
    if (open === step) open = null;
  };
  if (isInHand) control?.addEventListener('blur', end, { once: true });
  // From then on, it is like a list that is leafed through: the keys move it bit by bit.
  const letGo = () => {
    step.isInHand = false;
  };
  if (control?.matches(DRAGGED)) control.addEventListener('change', letGo, { once: true });
  pushUndoCommand(step);
}

/** Whether a change belongs to the step before. */
function goesOn(
  step: OpenStep,
  { id, wanted, changed, at, control }: Omit<OpenStep, keyof HistoryCommand | 'before' | 'after'>,
): boolean {
  if (step.id !== id || step.control !== control || !isNewestChange(step)) return false;
  return step.isInHand ? step.wanted === wanted : step.changed === changed && at - step.at < REST;
}

function controlInUse(): Pick<OpenStep, 'control' | 'isInHand'> {
  const control = document.activeElement;
  return { control, isInHand: isTypingField(control) || control?.matches(DRAGGED) === true };
}

function textOf(fields: object, name: string): string | undefined {
  return JSON.stringify(Reflect.get(fields, name));
}

function copyOf(fields: object, names: readonly string[]) {
  return structuredClone(Object.fromEntries(names.map((name) => [name, Reflect.get(fields, name)])));
}
