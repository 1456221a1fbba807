import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { ImageServiceRequests } from '../../../../contract/image-services';
import { applicationPath, userDataPath } from '../../../../desktop/main/files';

/** The programs that repair panoramas on this machine. They are installed beside the application, or not at all. */
export interface LamaRuntime {
  root: string;
  python: string;
  /** Of the runtime that works finer and longer; empty when only the other one is there. */
  iopaintPython: string;
  script: string;
}

export const NOT_INSTALLED = '未找到本地 LaMa 修复组件';

const FOLDER = 'lama-runtime';
const PYTHON = process.platform === 'win32' ? ['python.exe'] : ['bin', 'python3'];

/** Looked up anew each time: somebody may just have installed it. */
export function findRuntime(): LamaRuntime | null {
  // When the application is one archive, what can be run lies beside it.
  const beside = applicationPath(FOLDER).replace(/\.asar(?=[\\/])/, '.asar.unpacked');
  const roots = [process.env.VIRDA_LAMA_ROOT, userDataPath(FOLDER), beside];
  for (const root of roots) {
    if (!root) continue;
    const python = join(root, 'runtime', ...PYTHON);
    const script = join(root, 'engine', 'panorama_poles.py');
    if (![python, script, join(root, 'models', 'lama', 'lama_fp32.onnx')].every(existsSync)) continue;
    const iopaintPython = join(root, 'iopaint_runtime', ...PYTHON);
    return { root, python, script, iopaintPython: existsSync(iopaintPython) ? iopaintPython : '' };
  }
  return null;
}

export function localLamaStatus(): ImageServiceRequests['local-lama:status']['answer'] {
  const runtime = findRuntime();
  if (!runtime) return { ok: false, message: NOT_INSTALLED };
  return { ok: true, label: '本地 LaMa', mode: runtime.iopaintPython ? 'refine' : 'fast', root: runtime.root };
}
