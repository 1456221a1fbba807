import { setTimeout as pause } from 'node:timers/promises';
import { failureText, isRecord } from '../../contract/plain';

/** How long to wait, again and again, for a file that another program holds. */
const HOLD_DELAYS = [10, 20, 40, 80, 160, 320, 640];
/**
 * Up to a minute for a folder, which cannot be moved as long as any file in it is held, and for a large new program, which
 * virus scanners read whole.
 */
export const LONG_DELAYS = [...HOLD_DELAYS, ...Array<number>(59).fill(1000)];

const OFFLINE = '网络磁盘或网盘没有回应';

/** The reasons of failed file operations in the user's words, by the system's names for them. */
const REASONS: Record<string, string> = {
  ENOSPC: '磁盘空间不足',
  EDQUOT: '磁盘空间不足',
  EROFS: '磁盘是只读的，无法写入',
  EACCES: '没有访问权限',
  EPERM: '没有访问权限',
  EBUSY: '文件正被其他程序占用',
  ENOENT: '文件或文件夹不存在，可能已被移动或删除',
  ENOTDIR: '文件或文件夹不存在，可能已被移动或删除',
  EEXIST: '同名文件或文件夹已存在',
  ENAMETOOLONG: '名称过长',
  EINVAL: '名称或路径无效',
  EIO: '磁盘读写出错',
  ELOOP: '这里是一个指向别处的链接，为安全起见没有打开',
  ETIMEDOUT: OFFLINE,
  ECONNRESET: OFFLINE,
  ENETUNREACH: OFFLINE,
  EHOSTUNREACH: OFFLINE,
  // Windows has many more reasons than Node.js has names. Nearly all of them mean this.
  UNKNOWN: `${OFFLINE}，或文件被安全软件拦截`,
};

/**
 * Repeats a step for as long as another program may hold its file. Virus scanners and synchronising
 * programs open every new file for a moment, in which Windows neither moves nor replaces it.
 */
export async function patiently<Result>(step: () => Result | Promise<Result>, delays = HOLD_DELAYS): Promise<Result> {
  for (const delay of delays) {
    try {
      return await step();
    } catch (failure) {
      if (!isHeld(failure)) throw failure;
    }
    await pause(delay);
  }
  return step();
}

/**
 * Repeats a step for as long as another program may hold its file, where nobody else waits: in a thread for files, and
 * while the application starts or ends.
 */
export function patientlySync<Result>(step: () => Result): Result {
  for (const delay of HOLD_DELAYS) {
    try {
      return step();
    } catch (failure) {
      if (!isHeld(failure)) throw failure;
    }
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, delay);
  }
  return step();
}

/** Whether a file operation failed because the file, or a folder on the way to it, does not exist. */
export function isMissing(failure: unknown): boolean {
  return ['ENOENT', 'ENOTDIR'].includes(errorCode(failure));
}

/**
 * Whether a file or folder was not flushed because its disk knows no such thing, like some network and virtual drives.
 * Their "invalid function" on Windows is `EISDIR` to Node.js.
 */
export function cannotFlush(failure: unknown): boolean {
  return ['EINVAL', 'ENOTSUP', 'ENOSYS', 'EISDIR'].includes(errorCode(failure));
}

/** What to tell the user of a failed file operation: the reason in words where it is a known one. */
export function fileFailureText(failure: unknown): string {
  if (isRefused(failure) && process.platform === 'win32') return '没有访问权限，或文件正被其他程序占用';
  return REASONS[errorCode(failure)] ?? failureText(failure);
}

/** Windows calls a file that is held a missing permission, too. */
function isHeld(failure: unknown): boolean {
  return errorCode(failure) === 'EBUSY' || (isRefused(failure) && process.platform === 'win32');
}

/** Whether the system does not let the user at the file; Windows says so of one that another program holds, too. */
export function isRefused(failure: unknown): boolean {
  return ['EPERM', 'EACCES'].includes(errorCode(failure));
}

/** The system's name for what has gone wrong with a file, such as `EEXIST`. */
export function errorCode(failure: unknown): string {
  return isRecord(failure) ? String(failure.code) : '';
}
