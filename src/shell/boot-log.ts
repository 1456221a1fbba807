import { tell } from '../desktop/seam';

/** Writes one line of the boot log: the local time of day and the message. Never fails. */
export function logBoot(message: string): void {
  const time = new Date().toLocaleTimeString('zh-CN', { hourCycle: 'h23' });
  try {
    tell('bootlog', `${time}  ${message}`);
  } catch (failure) {
    console.warn('[boot log]', message, failure);
  }
}
