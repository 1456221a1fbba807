/*
 * Opens a popover in which the tone of one surface's reference is tuned, with a preview. Each
 * control writes a few fields through the edit that editMaterial began, then the popover is drawn
 * again from the store, so the store stays the one source of what is shown. One editor is open at
 * a time, held by closeOpen. Closing it by whatever way runs the same close function, which
 * removes the element, releases the layer and ends the edit.
 */
import './tone-editor.css';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { slider } from '../../canvas/editing/controls/fields';
import { followClear } from '../../canvas/stage/clearing';
import { say } from '../../canvas/stage/say';
import { clamp } from '../../contract/numbers';
import { openLayer } from '../../shell/keys/layers';
import {
  type MaterialEntry,
  materialSlotLabel,
  materialTintAdjustments,
  materialTintStrength,
  UNTINTED,
} from '../store/entries';
import type { SlotKey } from '../store/slots';
import { editMaterial, materialsForRoom } from '../store/store';
import { showsMaterial } from './material-picture';

const PREVIEW_EDGE = 420;
/**
 * The least distance kept from the edges of the window.
 */
const GAP = 8;
/** Between the popover and the button that has opened it. */
const AWAY = 6;

/** Ends the editor that is open. */
let closeOpen: (() => void) | undefined;

followClear(hideMaterialToneEditor);

/** Lets the user set in which tone the reference of a surface is shown and sent. All that is set there is one undo step. */
export function showMaterialToneEditor(opener: HTMLElement, room: string, slot: SlotKey): void {
  // Ends the edit of an earlier editor before a new one begins, so their changes do not fall into
  // one undo step.
  hideMaterialToneEditor();
  // Read again at each call: writes change the store, and the entry may be gone by then.
  const entry = () => materialsForRoom(room)?.[slot];
  // Checked before editMaterial and openLayer, so a refusal leaves no edit or layer that would
  // have to be ended.
  if (!entry()?.color) {
    say('请先选择这一行的色调', true);
    return;
  }
  const element = document.createElement('section');
  element.className = 'mat-tone-popover';
  element.role = 'dialog';
  const edit = editMaterial(room, slot);
  const draw = () => {
    const now = entry();
    // With the reference gone there is nothing to tune, so the editor closes itself.
    if (now?.ref) render(content(slot, now, set, close), element);
    else close();
  };
  const set = (fields: MaterialEntry) => {
    edit.write(fields);
    draw();
  };
  // close is wrapped in a function because it is declared further down: naming it directly here
  // would throw.
  const letGo = openLayer({ element, kind: 'menu', opener, close: () => close() });
  const close = () => {
    // Makes a second call harmless. closeOpen is emptied before the layer is let go, so a close
    // that comes back from there stops at this line.
    if (closeOpen !== close) return;
    closeOpen = undefined;
    element.remove();
    letGo();
    edit.end();
  };
  // Has to come before draw: draw may call close, which does nothing until closeOpen is set.
  closeOpen = close;
  document.body.append(element);
  draw();
  // Comes after append and draw, since the size is zero until the element is in the page with its
  // content.
  place(element, opener.getBoundingClientRect());
}

function hideMaterialToneEditor(): void {
  closeOpen?.();
}

function content(
  slot: SlotKey,
  entry: MaterialEntry,
  set: (fields: MaterialEntry) => void,
  close: () => void,
): TemplateResult {
  const { color = '', tintFollow = false } = entry;
  const { hueShift, saturation, lightnessOffset } = materialTintAdjustments(entry);
  // Whoever sets a tone wants to see it.
  const tint = (fields: MaterialEntry) => set({ ...fields, tintFollow: true });
  // Rounds away floating-point remains: 0.29 times 100 is 28.999999999999996 and shows as 29. The
  // sliders divide by 100 on the way back.
  const percent = (share: number) => Math.round(100 * share);
  const strength = percent(materialTintStrength(entry));
  return html`
    <h3>材质调色 · ${materialSlotLabel(slot, entry)}</h3>
    ${preview(entry)}
    <label class="tone-row">
      <input
        type="checkbox"
        .checked=${live(tintFollow)}
        @change=${() => set({ tintFollow: !tintFollow })}
      />
      参考图跟随色调
    </label>
    <label class="tone-row">
      目标色
      <input
        type="color"
        .value=${live(color)}
        @input=${({ target }: Event) => target instanceof HTMLInputElement && tint({ color: target.value })}
      />
    </label>
    ${slider({
      name: '总强度',
      value: strength,
      range: { least: 5, most: 100 },
      shown: `${strength}%`,
      move: (value) => tint({ tintStrength: value / 100 }),
    })}
    ${slider({
      name: '色相',
      value: Math.round(hueShift),
      range: { least: -180, most: 180 },
      shown: `${Math.round(hueShift)}°`,
      move: (tintHue) => tint({ tintHue }),
    })}
    ${slider({
      name: '饱和度',
      value: percent(saturation),
      range: { least: 0, most: 200 },
      shown: `${percent(saturation)}%`,
      move: (value) => tint({ tintSaturation: value / 100 }),
    })}
    ${slider({
      name: '明度',
      value: percent(lightnessOffset),
      range: { least: -50, most: 50 },
      shown: `${percent(lightnessOffset)}%`,
      move: (value) => tint({ tintLightness: value / 100 }),
    })}
    <footer>
      <button class="button" type="button" @click=${() => set(UNTINTED)}>恢复原色</button>
      <button class="button primary" type="button" @click=${close}>完成</button>
    </footer>
  `;
}

function preview(entry: MaterialEntry): TemplateResult | typeof nothing {
  const { ref } = entry;
  return ref ? html`<img class="tone-preview" alt="调色预览" ${showsMaterial(ref, entry, PREVIEW_EDGE)} />` : nothing;
}

function place(element: HTMLElement, { left, top, bottom }: DOMRect): void {
  const { offsetWidth: width, offsetHeight: height } = element;
  const x = clamp(left - 18, GAP, innerWidth - width - GAP);
  const below = bottom + AWAY;
  // Opens below the button, or above it where the room below is too short. With a window 800 high,
  // a popover of 400 and a button from 476 to 500, below is 506 and would end at 906, past 792, so
  // y becomes 476 - 6 - 400 = 70.
  const y = below + height > innerHeight - GAP ? Math.max(GAP, top - AWAY - height) : below;
  element.style.translate = `${x}px ${y}px`;
}
