/*
 * Repairs a panorama in two steps run by external Python programs: the seam is evened out first,
 * then both poles are filled in on the result. `repairLocally` checks runtime and picture,
 * `repairThere` gives each repair a folder of its own and removes it afterwards, and `repair` runs
 * the steps, falling back from the finer backend to the fast one. Repairs under way are held in
 * `running` and also listen to `leaving`, which lets `endLocalRepairs` stop them and wait for
 * their cleanup.
 */
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { ImageServiceRequests } from '../../../../contract/image-services';
import { clamp } from '../../../../contract/numbers';
import { failureText } from '../../../../contract/plain';
import { userDataPath } from '../../../../desktop/main/files';
import { type Job, type Reporting, runJob } from '../jobs';
import { bytesOf, fileName, isPictureOfType } from '../service-pictures';
import { findRuntime, type LamaRuntime, NOT_INSTALLED } from './runtime';
import { runStep, type StepEnd } from './step';

type Repair = ImageServiceRequests['local-lama:panorama-repair'];

/** Evens out where the two ends of the panorama meet. */
const SEAM_PROGRAM =
  'import sys; from pathlib import Path; sys.path.insert(0, sys.argv[3]); from app import _correct_center_seam; ' +
  '_correct_center_seam(Path(sys.argv[1]), Path(sys.argv[2]))';
const FALLBACK = 'IOPaint 精修未完成，已回退到 ONNX 快速模式';

/** The repairs under way. Their programs and pictures go with the application. */
const running = new Set<Promise<unknown>>();
/**
 * Aborted once and never renewed: a repair that is asked for after that starts out cancelled.
 */
const leaving = new AbortController();

/**
 * Waits until the repairs have settled, which includes the removal of their folders. Their
 * failures are expected here and ignored.
 */
export async function endLocalRepairs(): Promise<void> {
  leaving.abort();
  await Promise.allSettled(running);
}

/** A crash leaves the pictures of its repairs. */
export async function removeLeftRepairs(): Promise<void> {
  // Deletes the folder of every repair, so it must not run while one is under way.
  await rm(workFolder(), { recursive: true, force: true }).catch((failure) =>
    console.warn('[services] pictures of a repair are still there', failureText(failure)),
  );
}

function workFolder(): string {
  return userDataPath('lama-work');
}

/** Repairs the poles of a panorama on this machine. Fails only when the disk does, or when nobody wants it any more. */
export async function repairLocally(request: Repair['payload'], work: Reporting): Promise<Repair['answer']> {
  const { imageDataURL = '' } = request;
  const runtime = findRuntime();
  if (!runtime) return { ok: false, message: NOT_INSTALLED };
  if (!isPictureOfType(imageDataURL, ['png', 'jpg', 'jpeg', 'webp'])) {
    return { ok: false, message: '本地 LaMa 图片必须是 PNG、JPEG 或 WebP data URL' };
  }
  const repairing = repairThere(runtime, imageDataURL, request.radius, {
    ...work,
    signal: AbortSignal.any([work.signal, leaving.signal]),
  });
  // No await lies between the start and this line, so `endLocalRepairs` cannot miss a repair that
  // has begun.
  running.add(repairing);
  return repairing.finally(() => running.delete(repairing));
}

async function repairThere(
  runtime: LamaRuntime,
  imageDataURL: string,
  radius: number | undefined,
  work: Reporting,
): Promise<Repair['answer']> {
  await mkdir(workFolder(), { recursive: true });
  // The random suffix keeps simultaneous repairs from overwriting each other's files.
  const folder = await mkdtemp(join(workFolder(), 'repair-'));
  try {
    const input = join(folder, fileName(imageDataURL, 'panorama'));
    await writeFile(input, bytesOf(imageDataURL));
    const output = join(folder, 'panorama-repaired.png');
    const files = { input, seam: join(folder, 'panorama-seam.png'), output };
    const answer = await runJob(work, '本地 LaMa 修复失败', (job) => repair(job, runtime, files, clampRadius(radius)));
    if (!answer.ok) return answer;
    // The file has to be read before `finally` deletes its folder.
    return { ...answer, dataURL: `data:image/png;base64,${await readFile(output, 'base64')}` };
  } finally {
    // A failed removal must not replace the answer; what stays is left to `removeLeftRepairs`.
    await rm(folder, { recursive: true, force: true, maxRetries: 3 }).catch(() => {});
  }
}

interface Files {
  input: string;
  seam: string;
  output: string;
}

async function repair(job: Job, runtime: LamaRuntime, { input, seam, output }: Files, radius: number) {
  job.tell('seam', '校正全景中心接缝');
  const { root, python, iopaintPython, script } = runtime;
  // With `-c`, Python counts arguments from 1: input, seam, then the root, which goes on the
  // import path so that `app` is found.
  const seamed = await runStep(job, { python, root, label: '接缝梯度校正中' }, ['-c', SEAM_PROGRAM, input, seam, root]);
  if (seamed.code === 'late') throw new Error('本地接缝校正超过 5 分钟');
  if (!hasMade(seam, seamed)) throw new Error(seamed.detail);

  job.tell('poles', '加载 IOPaint LaMa 1024 精修');
  // Both backends get the same script and files and differ in interpreter and `--backend`. Running
  // out of time throws, so a late fine attempt ends the job without trying the fast one.
  const fill = async (backend: 'torch' | 'onnx') => {
    const program =
      backend === 'torch'
        ? { python: iopaintPython, root, label: 'IOPaint LaMa 1024 精修中' }
        : { python, root, label: 'ONNX LaMa 快速修复中' };
    const words = ['--input', seam, '--output', output, '--poles', 'both', '--radius', String(radius)];
    const end = await runStep(job, program, [script, ...words, '--backend', backend, '--strategy', 'structure']);
    if (end.code === 'late') throw new Error('本地 LaMa 修复超过 5 分钟');
    return end;
  };
  if (iopaintPython) {
    if (hasMade(output, await fill('torch'))) return { engine: 'local-lama-torch', warning: '' };
    // A file left by the failed attempt could otherwise pass for the result of the next one in
    // `hasMade`.
    await rm(output, { force: true });
    job.tell('fallback', FALLBACK);
  }
  const filled = await fill('onnx');
  if (!hasMade(output, filled)) throw new Error(filled.detail);
  // Without a finer interpreter this is its empty string, hence no warning.
  return { engine: 'local-lama-onnx', warning: iopaintPython && FALLBACK };
}

/**
 * Both are needed: a program can exit with 0 and write nothing, or leave a partial file and fail.
 */
function hasMade(file: string, { code }: StepEnd): boolean {
  return code === 0 && existsSync(file);
}

/** How large the part around a pole is that is filled in. */
function clampRadius(radius = 0): number {
  // Zero and a missing radius become 12 before the clamp, so 0 does not end up as 6.
  return clamp(radius || 12, 6, 24);
}
