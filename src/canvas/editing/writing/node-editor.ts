import './node-editor.css';
import { html, render, type TemplateResult } from 'lit-html';
import type { NodeRecord } from '../../../contract/canvas-state';
import type { Command } from '../../../shell/keys/commands';
import { openLayer } from '../../../shell/keys/layers';
import { registerCanvasSaver } from '../../../shell/lasting-work';
import { followMutations, saveSoon } from '../../stage/after-mutation';
import type { CanvasNode } from '../../stage/canvas-node';
import { nodeIndex } from '../../stage/node-list';
import { projectScope } from '../../stage/project-scope';
import { seenRect } from '../../stage/scene/hand';
import { wrap } from '../../stage/stage';
import { shownView } from '../../stage/view/view';

interface NodeEditorOptions {
  /** What the panel is for. */
  label: string;
  /** The fields, each with a name. The one with `autofocus` gets the keys. */
  fields: TemplateResult;
  /** Stands beside the buttons. */
  hint?: string;
  saveLabel: string;
  /** How far above the node's upper left corner the panel begins, in pixels. */
  above?: number;
  /** The node's record, as if the fields had been saved. */
  draft(record: NodeRecord, written: Written): NodeRecord;
  /** Writes what the fields hold onto the node. Of `before`, which they held as the panel opened, the node may have other by now. */
  save(written: Written, before: Written): void;
}

/** Between the panel and the window's edges. Below it, the strip of keys and the status bar can still be read. */
const MARGIN = 12;
const MARGIN_RIGHT = 16;
const MARGIN_BELOW = 78;

/** What the fields hold, by their names. */
type Written = Readonly<Record<string, string>>;

interface OpenEditor {
  form: HTMLFormElement;
  before: Written;
  draft(record: NodeRecord): NodeRecord;
  save(): void;
  close(): void;
}

/** By the ids of their nodes. */
const editors = new Map<string, OpenEditor>();

/** What is being written is not lost with the project or the window: it counts as unsaved. */
export function startNodeEditors(): void {
  registerCanvasSaver({
    unsaved: () => changedEditors().map(() => projectScope()?.project.name ?? ''),
    async save() {
      saveNodeEditors();
      return true;
    },
  });
  followMutations('overlays', () => {
    // Undo brings a deleted node back, and with it what was being written there.
    for (const [id, editor] of editors) {
      if (nodeIndex.has(id) || isChanged(editor)) editor.form.classList.toggle('hidden', !nodeIndex.has(id));
      else editor.close();
    }
  });
}

/** Whether the user is in such a panel now: one that closes would have the next letters go elsewhere. */
export function isWritingOnNode(): boolean {
  return [...editors.values()].some(({ form }) => form.contains(document.activeElement));
}

/** Writes what is being written onto the nodes of the canvas, or onto these alone. */
export function saveNodeEditors(ids?: ReadonlySet<string>): void {
  for (const [id, editor] of changedEditors()) if (!ids || ids.has(id)) editor.save();
}

/** The records of the canvas with all that is being written: after a crash, it is there. */
export function withDrafts(records: NodeRecord[]): NodeRecord[] {
  const drafts = new Map(changedEditors());
  return drafts.size > 0 ? records.map((record) => drafts.get(record.id)?.draft(record) ?? record) : records;
}

function changedEditors(): [id: string, editor: OpenEditor][] {
  return [...editors].filter(([id, editor]) => nodeIndex.has(id) && isChanged(editor));
}

function isChanged({ form, before }: OpenEditor): boolean {
  return JSON.stringify(written(form)) !== JSON.stringify(before);
}

/** Opens a panel at a node to write on it; one that is open there already gets the keys. */
export function openNodeEditor(node: CanvasNode, options: NodeEditorOptions): void {
  const { vdId: id } = node;
  const form = editors.get(id)?.form ?? openForm(node, options);
  const field = form.querySelector<HTMLInputElement | HTMLTextAreaElement>('[autofocus]');
  field?.focus();
  // A name is replaced, a text goes on; a long one is seen from its beginning.
  if (field instanceof HTMLInputElement) field.select();
  else field?.scrollTo({ top: 0 });
}

function openForm(
  node: CanvasNode,
  { label, fields, hint, saveLabel, above = 0, draft, save }: NodeEditorOptions,
): HTMLFormElement {
  const form = document.createElement('form');
  Object.assign(form, { className: 'note-edit', role: 'dialog', ariaLabel: label });
  const close = () => {
    editors.delete(node.vdId);
    form.remove();
    letGo();
  };
  const giveUp = () => {
    close();
    // It goes from the disk, too. Where nothing was written, a save could only stand against another computer's.
    if (isChanged(editor)) saveSoon();
  };
  const saveAndClose = () => {
    save(written(form), before);
    close();
  };
  form.addEventListener('input', saveSoon);
  form.addEventListener('submit', (event) => {
    event.preventDefault();
    saveAndClose();
  });
  render(
    html`
      ${fields}
      <footer>
        <small>${hint}</small>
        <button class="button" type="button" data-act="cancel" @click=${giveUp}>取消</button>
        <button class="button primary" data-act="ok">${saveLabel}</button>
      </footer>
    `,
    form,
  );
  const before = written(form);
  wrap().append(form);
  placeAt(node, form, above);
  const editor: OpenEditor = {
    form,
    before,
    draft: (record) => draft(record, written(form)),
    save: saveAndClose,
    close,
  };
  // Whoever has gone on with the canvas means that by Escape, and not what is half written here.
  const isMeant = () => form.contains(document.activeElement) || !isChanged(editor);
  const byKey: Command = {
    id: 'close',
    label: '关闭',
    keys: ['Escape'],
    once: true,
    reach: 'fields',
    when: isMeant,
    run: giveUp,
  };
  const letGo = openLayer({ element: form, kind: 'panel', commands: [byKey] });
  editors.set(node.vdId, editor);
  projectScope()?.showing.addEventListener('abort', close);
  return form;
}

/** Over the node where the user sees it, but always within the window, also when that gets smaller, or the text longer. */
function placeAt(node: CanvasNode, form: HTMLElement, above: number): void {
  const { left, top } = wrap().getBoundingClientRect();
  const { x, y, scale } = shownView();
  const box = seenRect(node);
  const [across, down] = [left + x + box.x * scale, top + y + box.y * scale - above].map(Math.round);
  // 100% is what the panel measures itself.
  const within = (wanted = 0, most: string, least = MARGIN) =>
    `max(${least - wanted}px, min(0px, ${most} - ${wanted}px - 100%))`;
  const highest = Math.round(top) + MARGIN;
  form.style.left = `${across}px`;
  form.style.top = `${down}px`;
  form.style.translate = `${within(across, `100vw - ${MARGIN_RIGHT}px`)} ${within(down, `100vh - ${MARGIN_BELOW}px`, highest)}`;
  form.style.maxHeight = `calc(100vh - ${highest + MARGIN_BELOW}px)`;
}

function written(form: HTMLFormElement): Written {
  return Object.fromEntries([...new FormData(form)].map(([name, value]) => [name, String(value)]));
}
