import './reference-preview.css';
import { followView } from '../../canvas/stage/view/view';
import { clamp } from '../../contract/numbers';
import { materialPictureURL } from '../pictures/tinting';
import type { ImageRef, MaterialEntry } from '../store/entries';

const EDGE = 360;
const SIZE = { width: 184, height: 140 };
const GAP = 8;

let preview: HTMLImageElement | undefined;

/** What the pointer rests on now: a picture that comes later is not shown. */
let wanted: Element | undefined;

// The panel can go from under the pointer, which then leaves nothing.
followView('frame', () => wanted?.isConnected === false && hideMaterialRefPreview(), 'textures');

/** Shows the reference of a surface larger, beside a part of the page. */
export async function showMaterialRefPreview(beside: Element, ref: ImageRef, entry?: MaterialEntry): Promise<void> {
  wanted = beside;
  const url = await materialPictureURL(ref, entry, EDGE);
  if (!url || wanted !== beside || !beside.isConnected) return;
  preview ??= Object.assign(new Image(), { className: 'mat-ref-popover', alt: '' });
  preview.src = url;
  await preview.decode().catch(() => undefined);
  if (wanted !== beside) return;
  const { left, right, top } = beside.getBoundingClientRect();
  const isRoomRight = right + GAP + SIZE.width <= innerWidth - GAP;
  const width = Math.min(SIZE.width, (SIZE.height * preview.naturalWidth) / preview.naturalHeight || SIZE.width);
  const x = Math.max(GAP, isRoomRight ? right + GAP : left - GAP - width);
  const y = clamp(top - 18, GAP, innerHeight - SIZE.height - GAP);
  preview.style.translate = `${x}px ${y}px`;
  document.body.append(preview);
}

export function hideMaterialRefPreview(): void {
  wanted = undefined;
  preview?.remove();
}
