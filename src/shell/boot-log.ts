import { tell } from '../desktop/seam';

/** Made once: that takes longer than all else about a line. */
const clock = new Intl.DateTimeFormat('zh-CN', {
  hour: 'numeric',
  minute: 'numeric',
  second: 'numeric',
  hourCycle: 'h23',
});

/** Writes one line of the boot log: the local time of day and the message. Never fails. */
export function logBoot(message: string): void {
  const time = clock.format(new Date());
  try {
    tell('bootlog', `${time}  ${message}`);
  } catch (failure) {
    console.warn('[boot log]', message, failure);
  }
}
