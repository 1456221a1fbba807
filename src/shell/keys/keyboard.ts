import { guarded } from '../guarded';
import { $ } from '../page-elements';
import { type Command, canRun, commands } from './commands';
import { isEditableActiveElement, isTypingField, isUsedByControl } from './focus';
import { isCanvasCovered, openLayers, returnFocus, takePress } from './layers';
import { isPressed } from './pressed';

/** What the pressed key has done. While it is held down it does nothing else, whatever has opened or closed meanwhile. */
let begun: Command | undefined;

/** Keys do what the front-most layer has for them, and presses beside a menu close it. To start twice changes nothing. */
export function startKeyboard(): void {
  addEventListener('keydown', press);
  addEventListener('pointerdown', takePress, { capture: true });
  addEventListener('focusin', returnFocus, { capture: true });
  addEventListener('beforeinput', keepCovered, { capture: true });
}

/** Whether a key pressed now is meant for the canvas: it can be seen, nothing before it has the keys, and nobody types. */
export function canvasHasKeys(event?: KeyboardEvent): boolean {
  const isFree = isCanvasShown() && openLayers().every(({ kind }) => kind === 'panel');
  return isFree && !isEditableActiveElement() && !(event && isUsedByControl(event));
}

function press(event: KeyboardEvent): void {
  // A key that chooses Chinese characters means them alone, and one without a name has chosen a field's suggestion.
  if (event.defaultPrevented || event.isComposing || event.key === 'Process' || !event.key) return;
  const wanted = isUsedByControl(event) ? undefined : commandFor(event);
  if (!event.repeat) begun = wanted;
  if (!wanted) {
    // A button would be pressed again and again, and some cost money.
    if (event.repeat && event.key === 'Enter' && event.target instanceof HTMLButtonElement) event.preventDefault();
    return;
  }
  event.preventDefault();
  if (!event.repeat || (wanted === begun && !wanted.once)) void guarded(wanted.run);
}

/** The front-most layer that has a command for the key gets it, unless one before it has all keys. */
function commandFor(event: KeyboardEvent): Command | undefined {
  const isTyping = isTypingField(event.target);
  const find = (list: readonly Command[], isFree: boolean) =>
    list.findLast(
      (each) =>
        (each.reach === 'everywhere' || (isFree && (!isTyping || each.reach === 'fields'))) &&
        each.keys?.some((keys) => isPressed(keys, event)) &&
        canRun(each),
    );
  for (const { kind, commands: own } of openLayers()) {
    const found = find(own, true);
    if (found) return found;
    if (kind !== 'panel') return find(commands(), false);
  }
  return find(commands(), isCanvasShown());
}

/**
 * The browser takes back what was typed last on the whole page, in whatever field, and the focus goes there. On a covered canvas,
 * nobody would see it.
 */
function keepCovered(event: InputEvent): void {
  const isHistory = ['historyUndo', 'historyRedo'].includes(event.inputType);
  const isCovered = isCanvasCovered() && event.target instanceof Node && $('main')?.contains(event.target);
  if (isHistory && isCovered) event.preventDefault();
}

function isCanvasShown(): boolean {
  return ($('canvas-wrap')?.getClientRects().length ?? 0) > 0;
}
