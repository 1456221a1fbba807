import { publishOnCanvas } from '../shell/publishing';
import { runMaskedEdit } from './masked-edit/run';

const CANVAS_MEMBERS = { runMaskedEdit };

declare global {
  interface CanvasMembers extends Readonly<typeof CANVAS_MEMBERS> {}
}

export function publishTools(): void {
  publishOnCanvas(CANVAS_MEMBERS);
}
