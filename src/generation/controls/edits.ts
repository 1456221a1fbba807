import { afterMutation } from '../../canvas/stage/after-mutation';
import { type HistoryCommand, isNewestChange, pushUndoCommand } from '../../canvas/stage/history/history';
import type { CanvasNode } from '../../canvas/stage/node-kinds';
import { nodeById } from '../../canvas/stage/node-list';
import { clonePlain } from '../../contract/plain';
import { isTypingField } from '../../shell/keys/focus';
import { fedBy } from '../connected';
import { type GeneratorNode, generatorTitle, isGeneratorNode } from '../generator/generator-node';
import type { GeneratorParams } from '../recipes/generator-params';
import { isParamNode, type ParamNode, paramTitle } from '../recipes/param-node';

/** A list that is leafed through is one step, unless it rests so long, in milliseconds. */
const REST = 1000;

/** What is set on a node, by name; undefined for what is not set. */
type Settings = Record<string, unknown>;

/** An undo step that the user may still be making. */
interface OpenStep extends HistoryCommand {
  id: string;
  /** The settings that it changes. */
  names: string;
  after: Settings;
  at: number;
  /** The text field in which it is written, or the slider that is moved. */
  field: Element | null;
}

let open: OpenStep | null = null;

/** Sets parameters of a generator, or of a node that several generators share, as the user has chosen them. */
export function changeParams(node: GeneratorNode | ParamNode, params: Partial<GeneratorParams>): void {
  change(node, node.vdParams, clonePlain(params), writeParams);
}

/** What a panel shows where a choice is gone, or was never made, holds from then on. That is no step of the user's. */
export function settleParams({ vdParams }: GeneratorNode | ParamNode, shown: Partial<GeneratorParams>): void {
  const isSettled = changesIn(vdParams, shown).length === 0;
  if (isSettled) return;
  Object.assign(vdParams, shown);
  queueMicrotask(afterMutation);
}

/** Takes the words over from which a generator makes its pictures. */
export function changePrompt(node: GeneratorNode, prompt: string): void {
  change(node, { prompt: node.vdPrompt }, { prompt }, (live, written) => {
    if (isGeneratorNode(live)) live.vdPrompt = String(written.prompt);
  });
}

/** What the node makes can be another thing by then, and is called so. */
function writeParams(node: CanvasNode, params: Settings): void {
  if (isGeneratorNode(node)) {
    Object.assign(node.vdParams, params);
    node.vdLabel = generatorTitle(node.vdParams, node.vdTextOnly);
  } else if (isParamNode(node)) {
    Object.assign(node.vdParams, params);
    node.vdLabel = paramTitle(node.vdParams);
  }
}

function change(
  { vdId: id }: CanvasNode,
  present: object,
  wanted: object,
  write: (node: CanvasNode, settings: Settings) => void,
): void {
  const current: Settings = { ...present };
  const after = Object.fromEntries(changesIn(current, wanted));
  const names = Object.keys(after);
  if (!names.length) return;
  const put = (settings: Settings) => {
    const node = nodeById(id);
    // A copy: what the node does with its own is not to change what an undo brings back.
    if (node) write(node, structuredClone(settings));
  };
  put(after);
  if (!goesOn(id, names.join(), after)) {
    const before = structuredClone(Object.fromEntries(names.map((name) => [name, current[name]])));
    const step: OpenStep = {
      id,
      names: names.join(),
      after,
      at: performance.now(),
      field: writtenField(),
      undo: () => put(before),
      redo: () => put(step.after),
    };
    begin(step);
  }
  const node = nodeById(id);
  afterMutation(undefined, node && [node, ...fedBy(node)]);
}

/** What of the wanted settings is not so yet. */
function changesIn(current: object, wanted: object): [name: string, value: unknown][] {
  const present: Settings = { ...current };
  return Object.entries(wanted).filter(([name, value]) => JSON.stringify(value) !== JSON.stringify(present[name]));
}

function begin(step: OpenStep): void {
  open = step;
  const end = () => {
    if (open === step) open = null;
  };
  step.field?.addEventListener('blur', end, { once: true });
  pushUndoCommand(step);
}

/** Whether a change belongs to the step before; that one then ends with it. */
function goesOn(id: string, names: string, after: Settings): boolean {
  if (open?.id !== id || open.names !== names || !isNewestChange(open)) return false;
  const now = performance.now();
  const isSame = open.field ? open.field === writtenField() : now - open.at < REST;
  if (isSame) Object.assign(open, { after, at: now });
  return isSame;
}

function writtenField(): Element | null {
  const field = document.activeElement;
  return isTypingField(field) || field?.matches('input[type="range"]') ? field : null;
}
