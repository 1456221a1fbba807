/*
 * Plans and carries out the enlarging of pictures by an online service. `upscalePlan` measures
 * each picture and makes a job for those that can still grow; `enlarge` then orders them, one call
 * per target size. Both share the same job objects, whose `isDone` marks let a repeated run order
 * only what is left and let `toBuy` shrink accordingly.
 */
import { readMediaNodeSize } from '../../canvas/stage/media/outputs';
import { nodeById } from '../../canvas/stage/node-list';
import { hasKey } from '../../generation/controls/ask-for-key';
import type { UpscaleEngine } from '../../generation/upscaling/enlarged';
import { runHdUpscale } from '../../generation/upscaling/run-upscale';
import { preferredUpscaleEngine } from '../../providers/registry/upscale-engine';
import { joined } from '../../shell/texts';
import { type Enlarged, enlargedFrom, enlargementIn } from '../intents/enlargement';
import type { Unclear } from '../intents/order-for';
import { newPlan } from './new-plan';
import type { Plan, PlanEnding, PlannedPicture, PlanRun } from './plan';

interface Job {
  id: string;
  resolution: Enlarged;
  /** It has been bought. */
  isDone: boolean;
}

const SIZES: Record<Enlarged, string> = { '2k': '短边2048', '4k': '短边4096' };
const SERVICES: Record<UpscaleEngine, string> = { runninghub: 'RunningHub', topaz302: '302.AI' };

/** Pictures made larger by a service. What is as large already is left out. */
export async function upscalePlan(request: string, pictures: readonly PlannedPicture[]): Promise<Plan | Unclear> {
  const wanted = enlargementIn(request);
  const jobs: Job[] = [];
  for (const { id } of pictures) {
    const node = nodeById(id);
    const { w, h } = node ? await readMediaNodeSize(node) : { w: 0, h: 0 };
    // The shorter side decides: a picture of 3000 by 1500 is judged by 1500. No resolution means
    // no job.
    const resolution = enlargedFrom(Math.min(w, h), wanted);
    if (resolution) jobs.push({ id, resolution, isDone: false });
  }
  const left = pictures.length - jobs.length;
  if (!jobs.length) return { error: '无需放大', text: '这些图片已经达到可放大的最大尺寸，没有需要放大的。' };
  const planned = pictures.filter(({ id }) => jobs.some((job) => job.id === id));
  const sizes = (Object.keys(SIZES) as Enlarged[]).flatMap((size) => {
    const count = jobs.filter(({ resolution }) => resolution === size).length;
    // The count is added only when sizes are mixed: five jobs of 2k give 短边2048, but three of 2k
    // and two of 4k give 短边2048 × 3 张 and 短边4096 × 2 张.
    return count ? `${SIZES[size]}${count < jobs.length ? ` × ${count} 张` : ''}` : [];
  });
  return newPlan('upscale', planned, {
    details: () => [
      ['上下文图片', `${pictures.length} 张`],
      ['放大数量', `${jobs.length} 张`],
      ['放大档位', sizes.join('，')],
      ['处理方式', `线上 ${SERVICES[preferredUpscaleEngine()]}`],
      ['账号状态', hasKey(preferredUpscaleEngine()) ? '已配置' : '未配置 API Key'],
    ],
    notes: () => (left ? [`${left} 张已经足够大，不再放大。`] : []),
    missing: () => (hasKey(preferredUpscaleEngine()) ? null : preferredUpscaleEngine()),
    toBuy: () => jobs.filter(({ isDone }) => !isDone).length,
    carryOut: (run) => enlarge(jobs, run),
  });
}

async function enlarge(jobs: readonly Job[], { signal, say }: PlanRun): Promise<PlanEnding> {
  say('正在执行高清放大…');
  const madeIds: string[] = [];
  let [failed, waiting] = [0, 0];
  // Taken before ordering, so that the ending counts this run's pictures and not those of an
  // earlier one.
  const before = jobs.filter(({ isDone }) => isDone).length;
  for (const resolution of new Set(jobs.map((job) => job.resolution))) {
    const due = jobs.filter((job) => job.resolution === resolution && !job.isDone);
    const nodes = due.flatMap(({ id }) => nodeById(id) ?? []);
    // Jobs whose nodes have left the canvas are not ordered; they stay undone and keep the ending
    // unfinished.
    if (!nodes.length || signal.aborted) continue;
    const outcome = await runHdUpscale(nodes, resolution, say, {
      engineId: preferredUpscaleEngine(),
      shouldStop: () => signal.aborted,
      bought: (id) => {
        // Marked as soon as the purchase is reported, so a later error or cancel cannot lead to
        // buying it twice.
        for (const job of due) if (job.id === id) job.isDone = true;
      },
    });
    // Ends the whole run, but marks set for an earlier size remain.
    if (outcome.ending === 'refused') throw new Error(outcome.message);
    if (outcome.ending === 'waiting') waiting += outcome.ids.length;
    else madeIds.push(...outcome.ids);
    failed += outcome.failed;
  }
  // Bought but undelivered pictures are taken off: with 5 jobs done, 1 of them before and 1
  // waiting, 3 were made.
  const made = jobs.filter(({ isDone }) => isDone).length - before - waiting;
  const isUnfinished = jobs.some(({ isDone }) => !isDone);
  const ending = { isUnfinished, madeIds, waitingIds: [], hasFailed: !signal.aborted && failed > 0 };
  if (signal.aborted) {
    return {
      ...ending,
      words: `高清放大已取消 · 已保留完成的 ${made} 张`,
      message: `高清放大已取消，取消前完成的 ${made} 张结果仍保留在画布中。`,
    };
  }
  const rest = waiting ? `，${waiting} 张已付费、等待取回` : '';
  return {
    ...ending,
    words: joined('高清放大完成', `${failed || waiting ? '成功 ' : ''}${made} 张`, failed > 0 && `失败 ${failed} 张`),
    message: `高清放大结束：成功 ${made} 张${failed ? `，失败 ${failed} 张` : ''}${rest}。`,
  };
}
