/*
 * Puts the state of a camera run into words for its three phases: preparing, under way and ended.
 * The functions only read the tally and the shape of the run and leave it to `joined` to put the
 * parts together.
 */
import { missingWords, type Tally } from '../../orders/runs/tally';
import { joined } from '../../shell/texts';

/** What a run makes that goes from camera to camera. */
export interface RunShape {
  cameras: number;
  /** Pictures for each camera. */
  batch: number;
  /** Cameras are floors. */
  isPlan: boolean;
  /** Cameras that could not be read. */
  skipped: number;
}

export function preparing({ cameras, batch, isPlan }: RunShape): string {
  return `正在准备 ${cameras * batch} 张参考图（${cameras} ${isPlan ? '层' : '个机位'} × ${batch} 张）…`;
}

/** `seconds` have passed since the first request. */
export function runUnderWay(tally: Tally, seconds: number): string {
  const { made, total, active, failed } = tally;
  const mean = meanSeconds(tally);
  // A mean that rounds to 0, as before the first picture or with very fast ones, gives way to the
  // time passed so far.
  const pace = mean >= 1 ? `${mean}s/张` : seconds >= 1 && `${Math.round(seconds)}s`;
  return joined(`已生成 ${made.length}/${total}`, active && `进行中 ${active}`, failed && `失败 ${failed}`, pace);
}

export function endedRun(tally: Tally, isCancelled: boolean, shape: RunShape): string {
  const { made, total, waiting, failed, sizes, times } = tally;
  const all = `${shape.cameras} ${shape.isPlan ? '层' : '机位'} × ${shape.batch} 张`;
  if (isCancelled) return joined(`已取消 · 已完成 ${made.length}/${total}`, ...missingWords(tally), all);
  // Only a run that has nothing to show is called failed. With a picture made or still waiting,
  // failures are one part of the longer line.
  if (!made.length && !waiting.length && failed) return `生成失败 · ${failed} 张`;
  return joined(
    `已生成 ${made.length}/${total}`,
    failed && `失败 ${failed}`,
    ...missingWords(tally),
    all,
    shape.skipped && `跳过 ${shape.skipped} 张`,
    times.length > 0 && `${meanSeconds(tally)}s/张`,
    sizes.size === 1 && `实际 ${[...sizes][0]}`,
  );
}

function meanSeconds({ times }: Tally): number {
  // `times` are milliseconds: 1500 and 2600 have a mean of 2050 and give 2 seconds. Without any, 0
  // avoids a division by zero.
  return times.length ? Math.round(times.reduce((sum, time) => sum + time, 0) / times.length / 1000) : 0;
}
