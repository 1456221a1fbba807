import './ask-canvas-text.css';
import { html } from 'lit-html';
import { openDialog } from '../../../shell/dialogs';

/** Asks for some words, of one line or of several; answers them trimmed, or `''` when the user cancels. */
export function askCanvasText(
  title: string,
  defaultValue = '',
  placeholder = '',
  help = '输入修改要求，Enter 确认，Shift + Enter 换行。',
): Promise<string> {
  return new Promise((answer) => {
    const settle = (text: string) => {
      dialog.close();
      answer(text);
    };
    const cancel = () => settle('');
    const confirm = () => {
      const text = field?.value.trim();
      if (text) settle(text);
    };
    const onKey = (event: KeyboardEvent) => {
      // The Enter that ends the composition of Chinese characters confirms those, not the dialog.
      if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
      event.preventDefault();
      // One that is held down has opened it.
      if (!event.repeat) confirm();
    };
    const dialog = openDialog({
      width: 460,
      onBackdrop: cancel,
      onEscape: cancel,
      content: html`
        <h2>${title}</h2>
        <p>${help}</p>
        <textarea
          class="field canvas-text"
          .value=${defaultValue}
          placeholder=${placeholder}
          aria-label=${title}
          @keydown=${onKey}
        ></textarea>
        <footer>
          <button class="button" type="button" @click=${cancel}>取消</button>
          <button class="button primary" type="button" @click=${confirm}>确认</button>
        </footer>
      `,
    });
    const field = dialog.element.querySelector('textarea');
    requestAnimationFrame(() => field?.select());
  });
}
