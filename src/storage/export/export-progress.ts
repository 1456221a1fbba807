/*
 * Runs work behind a dialog that tells its progress, counts it as a lasting job, and hands back
 * its result. Cancelling only raises a flag: the work must ask isCancelled itself and stop.
 */
import './export.css';
import { html } from 'lit-html';
import { openDialog } from '../../shell/dialogs';
import { lasting } from '../../shell/lasting-work';

export interface ExportProgress {
  say(text: string): void;
  isCancelled(): boolean;
}

/** Keeps the canvas from being changed while `run` works on what it shows. What takes longer can be cancelled. */
export async function withProgress<Result>(run: (progress: ExportProgress) => Promise<Result>): Promise<Result> {
  let cancelled = false;
  const cancel = () => {
    cancelled = true;
  };
  const content = (text: string) => html`
    <h2>正在导出</h2>
    <p>${text}</p>
    <footer><button class="button" type="button" @click=${cancel}>取消</button></footer>
  `;
  const dialog = openDialog({ width: 360, content: content('正在准备图片'), onEscape: cancel });
  dialog.element.id = 'export-progress';
  try {
    const ending = run({ say: (text) => dialog.update(content(text)), isCancelled: () => cancelled });
    // The await keeps the dialog open until the work has ended or failed; without it, `finally`
    // would close it at once.
    return await lasting({ scope: null, running: 1, job: '导出' }, ending);
  } finally {
    dialog.close();
  }
}
