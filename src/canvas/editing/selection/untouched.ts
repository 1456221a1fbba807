import { isEditableActiveElement } from '../../../shell/keys/focus';
import { followSelection } from '../../stage/selection';

let changes = 0;
followSelection(() => {
  changes += 1;
});

/** How the selection is now, for whoever asks later whether it has been touched. */
export function selectionMoment(): number {
  return changes;
}

/**
 * Whether nobody has selected anything since that moment, nor writes now: only then may something new be selected by itself.
 * The next key could be Delete.
 */
export function isUntouchedSince(moment: number): boolean {
  return moment === changes && !isEditableActiveElement();
}
