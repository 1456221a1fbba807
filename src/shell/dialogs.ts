import { html, render, type TemplateResult } from 'lit-html';
import { icon } from './icons';
import type { Command } from './keys/commands';
import { openLayer } from './keys/layers';

export interface Dialog {
  /** The mask over the window, with the card inside. */
  element: HTMLElement;
  /** Shows a changed card; fields keep their focus. */
  update(content: TemplateResult): void;
  close(): void;
}

interface DialogOptions {
  /** What the card shows. */
  content: TemplateResult;
  /** What the card is called where it has no heading of its own. */
  label?: string;
  /** `top` opens above toasts and screens; `modal`, the usual level, above the app frame. */
  level?: 'modal' | 'top';
  /** The card's width in pixels; it always leaves a margin to the window. */
  width?: number;
  /** Runs when a mouse button is pressed beside the card. */
  onBackdrop?: () => void;
  /** Runs when Escape is pressed while nothing else is in front, wherever the focus is. */
  onEscape?: () => void;
  /** What else can be done by key while the dialog is in front. */
  commands?: readonly Command[];
}

/** Opens a card over the window; closing removes it from the page. */
export function openDialog(options: DialogOptions): Dialog {
  const { content, label, level = 'modal', width, onBackdrop, onEscape, commands } = options;
  const mask = document.createElement('div');
  mask.className = level === 'top' ? 'modal-mask top' : 'modal-mask';
  const card = document.createElement('div');
  card.className = 'dialog-card';
  card.role = 'dialog';
  card.ariaModal = 'true';
  if (width) card.style.setProperty('--card-width', `${width}px`);
  render(content, card);
  card.ariaLabel = card.querySelector('h2')?.textContent ?? label ?? null;
  mask.append(card);
  mask.addEventListener('mousedown', (event) => {
    // The second half of a double click on what has opened the dialog is not meant for it, nor is what closes an open list.
    if (event.target === mask && event.detail < 2 && !mask.querySelector(':popover-open, select:open')) onBackdrop?.();
  });
  document.body.append(mask);
  const letGo = openLayer({ element: mask, kind: 'screen', isTop: level === 'top', close: onEscape, commands });
  return {
    element: mask,
    update: (changed) => render(changed, card),
    close() {
      mask.remove();
      letGo();
    },
  };
}

/** In the corner of a dialog. */
export function closeButton(close: () => unknown): TemplateResult {
  return html`
    <button class="icon-button dialog-close" type="button" title="关闭" aria-label="关闭" @click=${close}>
      ${icon('close', 16)}
    </button>
  `;
}

interface TextQuestion {
  title?: string;
  help?: string;
  defaultValue?: string;
  placeholder?: string;
}

interface ConfirmQuestion {
  title?: string;
  message?: string;
  confirmLabel?: string;
}

/** Asks for one line of text; answers it trimmed, or null when the user cancels. */
export function askAppText({
  title = '输入',
  help = 'Enter 确认，Esc 取消',
  defaultValue = '',
  placeholder = '',
}: TextQuestion = {}): Promise<string | null> {
  return new Promise((answer) => {
    const settle = (text: string | null) => {
      dialog.close();
      answer(text);
    };
    const confirm = () => settle(field?.value.trim() ?? '');
    const cancel = () => settle(null);
    const onKey = (event: KeyboardEvent) => {
      // The Enter that ends the composition of Chinese characters confirms those, not the dialog; one that is held down
      // has opened it.
      if (event.isComposing || event.repeat || event.key !== 'Enter') return;
      // What lies under the dialog would take the same key, too: the button that opened it, or the canvas.
      event.preventDefault();
      event.stopPropagation();
      confirm();
    };
    const dialog = openDialog({
      level: 'top',
      width: 440,
      onBackdrop: cancel,
      onEscape: cancel,
      content: html`
        <h2>${title}</h2>
        <p>${help}</p>
        <input class="field" type="text" .value=${defaultValue} placeholder=${placeholder} aria-label=${title} @keydown=${onKey} />
        <footer>
          <button class="button" type="button" @click=${cancel}>取消</button>
          <button class="button primary" type="button" @click=${confirm}>确认</button>
        </footer>
      `,
    });
    const field = dialog.element.querySelector('input');
    requestAnimationFrame(() => field?.select());
  });
}

/** Asks for a yes or a no. */
export async function askAppConfirm({
  title = '确认操作',
  message = '',
  confirmLabel = '确认',
}: ConfirmQuestion = {}): Promise<boolean> {
  const answers = [
    { answer: 'no', label: '取消' },
    { answer: 'yes', label: confirmLabel },
  ] as const;
  return (await askWhich({ title, message, answers, otherwise: 'no' })) === 'yes';
}

interface Question<Answer extends string> {
  title: string;
  message: string;
  /** The last one is what is usually wanted. */
  answers: readonly { answer: Answer; label: string; isDanger?: true }[];
  /** What Escape and a press beside the card stand for; without it, one of the buttons has to be pressed. */
  otherwise?: NoInfer<Answer>;
  /** Ends the question: there is nothing to be asked any more. */
  gone?: AbortSignal;
}

/** Asks which of a few things is to be done. Null when what is asked about has gone meanwhile. */
export function askWhich<Answer extends string>({
  title,
  message,
  answers,
  otherwise,
  gone,
}: Question<Answer>): Promise<Answer | null> {
  return new Promise((resolve) => {
    const settle = (answer: Answer | null) => {
      gone?.removeEventListener('abort', giveUp);
      dialog.close();
      resolve(answer);
    };
    const giveUp = () => settle(null);
    const leave = otherwise && (() => settle(otherwise));
    const usual = answers.at(-1);
    const look = (each: (typeof answers)[number]) => (each.isDanger ? 'danger' : each === usual ? 'primary' : '');
    const dialog = openDialog({
      level: 'top',
      width: 420,
      onBackdrop: leave,
      onEscape: leave,
      content: html`
        <h2>${title}</h2>
        <p>${message}</p>
        <footer>
          ${answers.map(
            (each) => html`
              <button class="button ${look(each)}" type="button" @click=${() => settle(each.answer)}>${each.label}</button>
            `,
          )}
        </footer>
      `,
    });
    // Enter changes nothing that cannot be had back.
    dialog.element.querySelector<HTMLElement>('button:not(.danger)')?.focus();
    gone?.addEventListener('abort', giveUp);
  });
}
