import { isRecord } from '../../contract/plain';
import { say } from './say';

/** Tells the user of failures that nobody has caught, beside the window's own error box. */
export function toastScriptErrors(): void {
  addEventListener('error', ({ message }) => say(`脚本错误：${message || '未知'}`));
  addEventListener('unhandledrejection', ({ reason }) => {
    const message = isRecord(reason) ? reason.message : undefined;
    say(`异步错误：${message || '未知'}`);
  });
}
