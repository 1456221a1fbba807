import { failureText } from '../../contract/plain';
import { errorCode } from './durable-files';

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
};

/** What to tell the user of a failed file operation: the reason in words where it is a known one. */
export function fileFailureText(failure: unknown): string {
  return REASONS[String(errorCode(failure))] ?? failureText(failure);
}
