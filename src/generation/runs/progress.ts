/*
 * Keeps the numbers of a run over several cameras and words them as status lines for its stages.
 * `newProgress` lays the camera and batch numbers over a fresh tally, and the other functions only
 * read that record, so its counts must be kept up to date elsewhere. Three cameras with a batch of
 * 2 make a total of 6 throughout.
 */
import { joined } from '../../shell/texts';
import { droppedWords, newTally, sentWords, type Tally, waitingWords } from './making';

/** How far a run is that goes from camera to camera. */
export interface RunProgress extends Tally {
  cameras: number;
  /** Pictures for each camera. */
  batch: number;
  /** Cameras are floors. */
  isPlan: boolean;
  /** Cameras that could not be read. */
  skipped: number;
}

export function newProgress(cameras: number, batch: number, isPlan: boolean): RunProgress {
  return { ...newTally(), cameras, batch, isPlan, skipped: 0 };
}

export function preparing({ cameras, batch, isPlan }: RunProgress): string {
  return `正在准备 ${cameras * batch} 张参考图（${cameras} ${isPlan ? '层' : '个机位'} × ${batch} 张）…`;
}

/** `seconds` have passed since the first request. */
export function runUnderWay(progress: RunProgress, seconds: number): string {
  const { active, failed } = progress;
  const mean = meanSeconds(progress);
  // A mean below one second rounds to 0 or says nothing useful, so the time elapsed stands in for
  // it, and nothing at all during the first second.
  const pace = mean >= 1 ? `${mean}s/张` : seconds >= 1 && `${Math.round(seconds)}s`;
  return joined(
    `已生成 ${progress.made.length}/${total(progress)}`,
    active && `进行中 ${active}`,
    failed && `失败 ${failed}`,
    pace,
  );
}

export function cancelledRun(progress: RunProgress): string {
  return joined(`已取消 · 已完成 ${progress.made.length}/${total(progress)}`, sentWords(progress), shape(progress));
}

export function endedRun(progress: RunProgress): string {
  const { failed, skipped, sizes, times } = progress;
  const made = progress.made.length;
  // Failures stand alone only if nothing was made and nothing waits; otherwise they are one part
  // of the longer line.
  if (!made && !progress.waiting.length && failed) return `生成失败 · ${failed} 张`;
  return joined(
    `已生成 ${made}/${total(progress)}`,
    failed && `失败 ${failed}`,
    waitingWords(progress),
    droppedWords(progress),
    shape(progress),
    skipped && `跳过 ${skipped} 张`,
    times.length > 0 && `${meanSeconds(progress)}s/张`,
    sizes.size === 1 && `实际 ${[...sizes][0]}`,
  );
}

export function total({ cameras, batch }: RunProgress): number {
  return cameras * batch;
}

function shape({ cameras, batch, isPlan }: RunProgress): string {
  return `${cameras} ${isPlan ? '层' : '机位'} × ${batch} 张`;
}

function meanSeconds({ times }: RunProgress): number {
  // Times are in milliseconds: 12400 and 15000 give 14. Without any, 0 avoids a division by zero.
  return times.length ? Math.round(times.reduce((sum, time) => sum + time, 0) / times.length / 1000) : 0;
}
