/*
 * Builds the template for one surface in the materials panel: its label, its category, its tone
 * and its reference picture. materialRow gathers what the parts need into a Row, and each part
 * returns its own piece of the template from that. Typing goes to the store through typeInto,
 * clearing through changeMaterials, and a picked file through chooseReference. The one thing
 * written on the node in passing is which slot was last worked on, and later picture drops without
 * a row of their own fall back to it.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { live } from 'lit-html/directives/live.js';
import { typeInto } from '../../canvas/editing/history/typing';
import { invalidatePersistentPanels } from '../../canvas/editing/panels/panels';
import { guarded } from '../../shell/guarded';
import { icon } from '../../shell/icons';
import {
  type ImageRef,
  type MaterialEntry,
  type MaterialSet,
  materialSlotLabel,
  materialSlotRef,
} from '../store/entries';
import { FIRST_SLOT, materialCategoryOptions, type SlotKey } from '../store/slots';
import { changeMaterials, materialPlace } from '../store/store';
import { type MaterialNode, roomOf } from './material-node';
import { showsMaterial } from './material-picture';
import { hideMaterialRefPreview, showMaterialRefPreview } from './reference-preview';
import { chooseReference } from './references';
import { showMaterialToneEditor } from './tone-editor';

const THUMB_EDGE = 256;

/** One surface of the room: what it is made of, in which tone, and a picture of it. */
interface Row {
  node: MaterialNode;
  slot: SlotKey;
  /**
   * An empty object when the set holds nothing for the slot, so the parts can read its fields
   * without a check.
   */
  entry: MaterialEntry;
  label: string;
  /** The surface's own picture, or the one that stands for the whole room. */
  ref: ImageRef | undefined;
}

export function materialRow(node: MaterialNode, set: MaterialSet, slot: SlotKey): TemplateResult {
  const entry = set[slot] ?? {};
  const row: Row = { node, slot, entry, label: materialSlotLabel(slot, entry), ref: materialSlotRef(set, slot) };
  // A node on which no row was touched yet shows the first slot as current.
  const isCurrent = (node.vdMaterialSlot ?? FIRST_SLOT) === slot;
  const work = () => {
    // A click on a field brings both pointerdown and focusin, so the second one ends here instead
    // of invalidating the panel again. The first row is drawn as current before anything is
    // stored, yet its first touch still gets past this line and stores the slot.
    if (node.vdMaterialSlot === slot) return;
    node.vdMaterialSlot = slot;
    invalidatePersistentPanels([node]);
  };
  return html`
    <div
      class="mat-row ${isCurrent ? 'current' : ''}"
      data-mat-row=${slot}
      data-picture-zone=${slot}
      @pointerdown=${work}
      @focusin=${work}
    >${surface(row)}${category(row)}${tone(row)}${reference(row)}</div>
  `;
}

/**
 * The custom slot alone has a label the user can write. live compares with what the field holds
 * now, not with what was rendered last, so a value changed elsewhere, as by undo, replaces typed
 * text.
 */
function surface({ node, slot, entry, label }: Row): TemplateResult {
  if (slot !== 'custom') return html`<span class="mat-label">${label}</span>`;
  return html`
    <input
      class="field mat-label"
      .value=${live(entry.surfaceLabel ?? '')}
      placeholder="可自定义"
      title="自定义材质部位，不填时用于局部点缀"
      aria-label="自定义材质部位"
      autocomplete="off"
      @input=${typing(node, slot, (surfaceLabel) => ({ surfaceLabel }))}
    />
  `;
}

function category({ node, slot, entry, label }: Row): TemplateResult {
  // The id carries node and slot because datalist ids count for the whole document: two material
  // nodes with the same row would otherwise share one list.
  const list = `materials-${node.vdId}-${slot}`;
  return html`
    <input
      class="field"
      data-mat-name
      list=${list}
      .value=${live(entry.name ?? '')}
      placeholder=${slot === 'custom' ? '可自定义' : `选择或输入${label}类别`}
      title=${entry.name || `${label}材质类别`}
      aria-label=${`${label}材质类别`}
      autocomplete="off"
      @input=${typing(node, slot, (name) => ({ name }))}
    />
    <datalist id=${list}>${materialCategoryOptions(slot).map((name) => html`<option value=${name}></option>`)}</datalist>
  `;
}

/**
 * Makes an input listener that writes just the fields made from the text. The room is asked for
 * when the event comes, not when the row is drawn.
 */
function typing(node: MaterialNode, slot: SlotKey, fields: (text: string) => MaterialEntry) {
  return ({ target }: Event) => {
    if (target instanceof HTMLInputElement) typeInto(materialPlace(roomOf(node), slot), fields(target.value));
  };
}

/** Only a picture has a tone: that of the surface itself. */
function tone({ node, slot, entry, label }: Row): TemplateResult {
  // Goes by entry.ref and not by the row's ref: a row that merely shows the picture of the whole
  // room gets the dash, though its thumbnail is filled.
  if (!entry.ref) return html`<span class="mat-no-tone" title="上传参考图后可读取并调整色调">—</span>`;
  // A colour field cannot be empty, so a grey-beige stands in when no colour is stored or when
  // sampling gave an empty string. It is shown, not saved. Picking a colour also switches
  // tintFollow on.
  return html`
    <input
      type="color"
      .value=${live(entry.color || '#c9c2b8')}
      title=${`${label}色调`}
      aria-label=${`${label}色调`}
      @input=${typing(node, slot, (color) => ({ color, tintFollow: true }))}
    />
  `;
}

function reference(row: Row): TemplateResult {
  const { node, slot, entry, label, ref } = row;
  const tip = `${ref ? '更换' : '添加'}${label}参考图`;
  const choose = () => {
    // Also forgets the picture that is still loading, which would otherwise open after the click.
    hideMaterialRefPreview();
    void guarded(() => chooseReference(node, slot));
  };
  const preview = ({ currentTarget }: Event) => {
    // The popover is placed beside the whole cell, not the thumbnail, so it keeps clear of the
    // tone and clear buttons.
    const cell = currentTarget instanceof Element && currentTarget.parentElement;
    if (ref && cell) void showMaterialRefPreview(cell, ref, entry);
  };
  // keyed makes a new img element when the source changes, so the old picture's element is not
  // reused for the new one. The title is left off a filled thumbnail, where hovering opens the
  // preview. The tone button needs a picture of the surface itself; the clear button also appears
  // for that of the whole room.
  return html`
    <span class="mat-ref" data-mat-ref-slot=${slot}>
      <button
        class="mat-thumb ${ref ? 'filled' : ''}"
        type="button"
        title=${ref ? nothing : tip}
        aria-label=${tip}
        @pointerenter=${preview}
        @pointerleave=${hideMaterialRefPreview}
        @click=${choose}
      >${ref ? keyed(ref.src, html`<img alt="" ${showsMaterial(ref, entry, THUMB_EDGE)} />`) : icon('plus', 12)}</button>
      ${entry.ref ? toneButton(row) : nothing} ${ref ? clearButton(row) : nothing}
    </span>
  `;
}

function toneButton({ node, slot, entry }: Row): TemplateResult {
  const isOn = !!entry.tintFollow;
  const tip = isOn ? '参考图跟随色调，点击调整' : '使用原色材质图，点击启用色调联动';
  const open = ({ currentTarget }: Event) => {
    // Room and slot are passed, not the entry, because the editor reads the entry again after each
    // change.
    if (currentTarget instanceof HTMLElement) showMaterialToneEditor(currentTarget, roomOf(node), slot);
  };
  return html`
    <button class="mat-act ${isOn ? 'on' : ''}" type="button" title=${tip} aria-label=${tip} aria-pressed=${isOn} @click=${open}>
      ${icon('tone', 13)}
    </button>
  `;
}

function clearButton({ node, slot, label }: Row): TemplateResult {
  const tip = `清除${label}参考图`;
  const clear = () => {
    hideMaterialRefPreview();
    node.vdMaterialHint = undefined;
    const message = `已清除「${materialSlotLabel(slot)}」的参考图、名称和色调`;
    // Takes away the whole entry, with name and tone, and the picture for the whole room too. If
    // that one stayed, it could stand in for the cleared picture and the row would still look
    // filled.
    changeMaterials(roomOf(node), { [slot]: undefined, reference: undefined }, message);
  };
  return html`
    <button class="mat-act" type="button" title=${tip} aria-label=${tip} @click=${clear}>${icon('close', 11)}</button>
  `;
}
