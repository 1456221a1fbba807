import { isRecord } from '../../../contract/plain';
import { downloadFile } from '../../../shell/main/network/download-file';
import { type InstallerRelease, newInstallerPath } from './installer-files';

/** A server that sends nothing for so many milliseconds is given up. */
const DOWNLOAD_STALL_TIMEOUT_MS = 60_000;

interface Following {
  signal: AbortSignal;
  progress(received: number, total: number): void;
}

/** Brings a version's installer to the disk, from the first place that has it unchanged; answers its path. */
export async function bringInstaller(
  release: InstallerRelease,
  mirrors: string[],
  { signal, progress }: Following,
): Promise<string> {
  const path = await newInstallerPath(release);
  let last: unknown;
  for (const url of installerPlaces(release, mirrors)) {
    try {
      await downloadFile({
        url,
        path,
        most: release.size,
        limit: DOWNLOAD_STALL_TIMEOUT_MS,
        signal,
        progress,
        check({ sha256 }) {
          if (sha256 !== release.sha256) throw new Error('安装包校验失败（SHA256 不匹配），已删除下载文件');
        },
      });
      return path;
    } catch (failure) {
      signal.throwIfAborted();
      // No other place helps against a full disk.
      if (isOfDisk(failure)) throw failure;
      last = failure;
    }
  }
  throw last;
}

/** All places of an installer. From China, GitHub's own often stall, so they come last. */
export function installerPlaces(
  { url, version }: Pick<InstallerRelease, 'url' | 'version'>,
  mirrors: string[],
): string[] {
  const others = mirrors
    .map((template) => template.replaceAll('{url}', () => url).replaceAll('{version}', () => version))
    .filter((place) => place && place !== url);
  return [...new Set(isOnGitHub(url) ? [...others, url] : [url, ...others])];
}

/** Only what the system answers names its call. */
function isOfDisk(failure: unknown): boolean {
  return isRecord(failure) && 'syscall' in failure;
}

function isOnGitHub(url: string): boolean {
  return URL.canParse(url) && /(^|\.)(github\.com|githubusercontent\.com)$/.test(new URL(url).hostname);
}
