import { failureText } from '../contract/plain';
import { logBoot } from './boot-log';
import { $ } from './page-elements';

/** An equal script error within this time is shown and written only once. */
const REPEAT_MS = 4000;
const SHOWN_MS = 8000;

/** Writes every uncaught failure of the page to the boot log and shows it at the top of the window. */
export function watchScriptErrors(): void {
  let last = { text: '', at: Number.NEGATIVE_INFINITY };

  addEventListener('error', ({ message, filename, lineno }) => {
    const text = `${message || '未知错误'}  @ ${filename.split(/[\\/]/).pop()}:${lineno}`;
    const now = performance.now();
    if (text === last.text && now - last.at < REPEAT_MS) return;
    last = { text, at: now };
    logBoot(`ERROR: ${text}`);
    showError(`⚠ 脚本错误：${text}`);
  });

  addEventListener('unhandledrejection', ({ reason }) => {
    const text = failureText(reason, String(reason));
    logBoot(`ASYNC-ERROR: ${text}`);
    showError(`⚠ 异步错误：${text}`);
  });
}

let hiding: ReturnType<typeof setTimeout> | undefined;

function showError(text: string): void {
  const box = $('errbox');
  if (!box) return;
  box.textContent = text;
  box.classList.remove('hidden');
  clearTimeout(hiding);
  hiding = setTimeout(() => box.classList.add('hidden'), SHOWN_MS);
}
