import { html } from 'lit-html';
import { openDialog } from '../../../shell/dialogs';

interface Question<Answer extends string> {
  title: string;
  message: string;
  /** The last one is what is usually wanted. */
  answers: readonly { answer: Answer; label: string; isDanger?: true }[];
  /** What Escape stands for; without it, one of the buttons has to be pressed. */
  onEscape?: Answer;
}

/** Whether to keep what has been written, as its editor is about to close. */
export function askToKeep(gone: AbortSignal): Promise<'stay' | 'drop' | 'save' | null> {
  return ask(gone, {
    title: '保存这次编辑？',
    message: '修改还没有写入节点，不保存就会丢失。',
    answers: [
      { answer: 'stay', label: '继续编辑' },
      { answer: 'drop', label: '不保存', isDanger: true },
      { answer: 'save', label: '保存' },
    ],
    onEscape: 'stay',
  });
}

/** Whether to go on with what an earlier session has left. */
export function askToGoOn(gone: AbortSignal): Promise<'drop' | 'go on' | null> {
  return ask(gone, {
    title: '继续上次的编辑？',
    message: '上次的修改没有写入节点，已为你保留。放弃后无法找回。',
    answers: [
      { answer: 'drop', label: '放弃修改', isDanger: true },
      { answer: 'go on', label: '继续编辑' },
    ],
  });
}

/** Null when what is asked about has gone meanwhile. */
function ask<Answer extends string>(
  gone: AbortSignal,
  { title, message, answers, onEscape }: Question<Answer>,
): Promise<Answer | null> {
  return new Promise((resolve) => {
    const settle = (answer: Answer | null) => {
      gone.removeEventListener('abort', giveUp);
      dialog.close();
      resolve(answer);
    };
    const giveUp = () => settle(null);
    const [usual] = answers.slice(-1);
    const look = (answer: (typeof answers)[number]) => (answer.isDanger ? 'danger' : answer === usual ? 'primary' : '');
    const dialog = openDialog({
      level: 'top',
      width: 420,
      onEscape: onEscape && (() => settle(onEscape)),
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
    gone.addEventListener('abort', giveUp);
  });
}
