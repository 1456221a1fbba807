import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { failureText } from '../../../contract/plain';
import { buildInstallerCommandLine, buildWmiCreateScript, type KnownInstaller } from './launcher-script';

/** Virus scanners look at a new program before Windows starts it, and it is large. */
const LAUNCH_LIMIT = 30_000;

/** With the id of the installer's process, or why there is none. */
type Launch = { ok: true; pid: number } | { ok: false; error: string };

/**
 * Has Windows start the installer. A child of the application would end with it: Windows ends all processes of its job.
 * Never fails.
 */
export function launchInstallerOutsideJob(installer: KnownInstaller, args: string[]): Promise<Launch> {
  const script = buildWmiCreateScript(buildInstallerCommandLine(installer.path, args), installer);
  const encoded = Buffer.from(script, 'utf16le').toString('base64');
  const how = ['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-EncodedCommand', encoded];
  // Started from a newer PowerShell, it would look for its commands among that one's.
  const env = { ...process.env, PSModulePath: undefined };
  return new Promise((resolve) => {
    const cannotStart = (failure: unknown) =>
      resolve({ ok: false, error: `无法调用系统启动器（powershell）：${failureText(failure)}` });
    try {
      const launcher = spawn(powerShell(), how, { windowsHide: true, stdio: ['ignore', 'pipe', 'pipe'], env });
      let said = '';
      for (const stream of [launcher.stdout, launcher.stderr]) {
        stream.setEncoding('utf8').on('data', (part) => {
          said += part;
        });
      }
      const late = setTimeout(() => {
        launcher.kill();
        resolve({ ok: false, error: '系统启动器没有及时回应' });
      }, LAUNCH_LIMIT);
      launcher.on('error', (failure) => {
        clearTimeout(late);
        cannotStart(failure);
      });
      launcher.on('close', () => {
        clearTimeout(late);
        resolve(readLaunch(said));
      });
    } catch (failure) {
      cannotStart(failure);
    }
  });
}

/** By its whole path: Windows would take one of the same name from the folder in which the application was started. */
function powerShell(): string {
  return join(process.env.SystemRoot ?? 'C:\\Windows', 'System32', 'WindowsPowerShell', 'v1.0', 'powershell.exe');
}

function readLaunch(said: string): Launch {
  const [, pid] = /VDOK2?\s+0\s+(\d+)/.exec(said) ?? [];
  if (pid) return { ok: true, pid: Number(pid) };
  if (/VDCHANGED/.test(said)) return { ok: false, error: '安装包已被更改' };
  const [, code] = /VDFAIL2?\s+(\d+)/.exec(said) ?? [];
  if (code) return { ok: false, error: `系统拒绝创建安装进程（Win32_Process.Create 返回 ${code}）` };
  const [, reason] = /VDERR\s+(.*)/.exec(said) ?? [];
  return { ok: false, error: `系统启动器失败：${reason?.trim() || said.trim().slice(0, 200) || '没有任何输出'}` };
}
