import { isEditableActiveElement } from '../../../shell/keys/focus';
import type { CanvasNode } from '../../engine/node-kinds';
import { selection } from '../../engine/selection';

/**
 * Whether the selection is still the one from before a wait, and nobody writes: only then may something new be selected in
 * its place.
 */
export function isUntouched(selected: readonly CanvasNode[]): boolean {
  const now = selection();
  return now.length === selected.length && now.every((node) => selected.includes(node)) && !isEditableActiveElement();
}
