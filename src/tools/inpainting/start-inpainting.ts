import { isRecord } from '../../contract/plain';
import { removeErrorCards } from '../../orders/failed/error-cards';
import { registerRetry } from '../../orders/retrying/retry';
import { startMaskedEdits } from '../masked-edit/prepare';
import { registerTool, registerToolEditor } from '../tools';
import { openInpaintEditor } from './editor/open-editor';
import { isInpaintNode } from './inpaint-card';
import { inpaintTool } from './inpaint-tool';
import { runInlineInpaint } from './run-inpaint';

/** Lets the user have parts of pictures repainted. */
export function startInpainting(): void {
  startMaskedEdits();
  registerTool(inpaintTool);
  registerToolEditor('inpaint', (card, source) => isInpaintNode(card) && openInpaintEditor(card, source));
  registerRetry((failed, card) => {
    if (!isInpaintNode(card)) return null;
    const asked = isRecord(failed.vdRecipe) ? failed.vdRecipe.prompt : '';
    return () => {
      removeErrorCards((each) => each === failed);
      return runInlineInpaint(card, typeof asked === 'string' ? asked : '');
    };
  });
}
