/*
 * Hooks inpainting into the application: the tool, its editor, and the retry of failed cards. It
 * registers handlers and leaves the work to `run-inpaint` and the editor.
 */
import { text } from '../../canvas/cards/record-fields';
import { asRecord } from '../../contract/plain';
import { registerRetry } from '../../orders/retrying/retry';
import { storedEdit } from '../masked-edit/edit-recipe';
import { startMaskedEdits } from '../masked-edit/prepare-masked-edit';
import { registerTool, registerToolEditor } from '../tools';
import { openInpaintEditor } from './editor/open-inpaint-editor';
import { isInpaintNode } from './inpaint-card';
import { inpaintTool } from './inpaint-tool';
import { repaintAgain, runInlineInpaint } from './run-inpaint';

/** Lets the user have parts of pictures repainted. */
export function startInpainting(): void {
  startMaskedEdits();
  registerTool(inpaintTool);
  registerToolEditor('inpaint', (card, source) => isInpaintNode(card) && openInpaintEditor(card, source));
  registerRetry((failed, card) => {
    // Null declines cards of another kind.
    if (!isInpaintNode(card)) return null;
    const asked = storedEdit(failed.vdRecipe);
    // A stored edit brings its own mask and words. Without one, the areas now on the card are
    // used, and empty words make `runInlineInpaint` ask the user.
    if (asked) return () => repaintAgain(card, asked, failed);
    // Cards of earlier versions know only the words.
    return () => runInlineInpaint(card, text(asRecord(failed.vdRecipe).prompt), failed);
  });
}
