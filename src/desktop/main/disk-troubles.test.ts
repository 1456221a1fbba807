/*
 * Checks the words for a failed file operation, which depend on the error's code and the platform;
 * a code without words of its own falls back on the error's message.
 */
import { afterEach, expect, test } from 'vitest';
import { fileFailureText } from './disk-troubles';

const { platform } = process;
// Later tests would otherwise run with the platform set last.
afterEach(() => Object.defineProperty(process, 'platform', { value: platform }));

test.each([
  ['win32', 'EPERM', '没有访问权限，或文件正被其他程序占用'],
  ['win32', 'EBUSY', '文件正被其他程序占用'],
  ['darwin', 'EACCES', '没有访问权限'],
  ['linux', 'EOTHER', 'rename failed'],
])('on %s, %s is told as "%s"', (name, code, text) => {
  Object.defineProperty(process, 'platform', { value: name });
  expect(fileFailureText(Object.assign(new Error('rename failed'), { code }))).toBe(text);
});
