import { cardWidth } from '../../canvas/kinds/image/image-node';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { NODE_CARD_H } from '../../canvas/stage/constants';
import { mediaNodeSizeForOutput } from '../../canvas/stage/media/outputs';
import { refuse, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { say } from '../../canvas/stage/say';
import { type Box, fastVisualNodeRect } from '../../canvas/stage/view/boxes';
import { findFreeNodePlacement } from '../../canvas/stage/view/free-place';
import type { ErrorNode } from '../../orders/failed/error-node';
import type { Placed } from '../../orders/order-record';
import { missingPictures } from '../../orders/retrying/asked-again';
import type { PictureTask } from '../../orders/runs/make-picture';
import { runOrders } from '../../orders/runs/run-orders';
import { missingWords, waitingWords } from '../../orders/runs/tally';
import { Undelivered } from '../../orders/undelivered';
import { readImageSize, uprightDataURL } from '../../providers/pictures/upload';
import { enlargedPictures } from '../../providers/requests/upscale';
import { joined } from '../../shell/texts';
import { hasKey } from '../controls/ask-for-key';
import { asEnlarged, isFailedEnlargement, takeSource, type UpscaleEngine, type WantedUpscale } from './enlarged';
import { hdEdgePixels, type Resolution } from './resolutions';

interface Options {
  engineId: UpscaleEngine;
  /** Asked before each picture. */
  shouldStop?: () => boolean;
  /** A picture has been enlarged, by its id, or at least paid for. */
  bought?: (id: string) => void;
  /** Cards of earlier tries, each in the place of the picture at the same place among the nodes. */
  again?: readonly ErrorNode[];
}

const SERVICES: Record<UpscaleEngine, string> = { topaz302: '302.AI', runninghub: 'RunningHub' };

const GAP = 60;

/** Has pictures enlarged, one after another; each comes beside its source, in the project in which this was begun. */
export async function runHdUpscale(
  nodes: readonly CanvasNode[],
  resolution: Resolution,
  status: (text: string) => void,
  { engineId, shouldStop = () => false, bought = () => {}, again = [] }: Options,
): Promise<WorkOutcome> {
  if (!hasKey(engineId)) return refuse(`请先在设置中填写 ${SERVICES[engineId]} API Key`);
  const stop = new AbortController();
  const wanted = { engineId, resolution };
  const places: Box[] = [];
  const tasks = nodes.map((node, index): PictureTask => {
    const task = taskFor(node, wanted, places);
    return {
      ...task,
      name: `第 ${index + 1} 张`,
      at: again[index]?.position() ?? task.at,
      again: missingPictures((card) => card.vdSourceId === node.vdId && isFailedEnlargement(card)),
      async prepare(work) {
        if (shouldStop()) stop.abort();
        if (stop.signal.aborted) return null;
        status(`正在放大 ${index + 1}/${nodes.length} · ${task.label}（短边 ${hdEdgePixels(resolution)}）`);
        return task.prepare(work);
      },
      arrived(placed) {
        bought(node.vdId);
        tellOfSmaller(placed, resolution);
      },
      failed: (failure) => failure instanceof Undelivered && bought(node.vdId),
    };
  });
  return runOrders({
    signal: stop.signal,
    job: { busy: '正在放大' },
    step: '高清放大',
    count: nodes.length,
    tasks,
    selects: 'first',
    words: {
      ended: (tally) =>
        joined(`完成 ${tally.made.length} 张`, tally.failed && `失败 ${tally.failed} 张`, ...missingWords(tally)),
      made: ({ made, waiting }) => joined(`高清放大完成 ${made.length} 张`, waitingWords({ waiting })),
      failed: '放大失败',
      tell: status,
    },
  });
}

/**
 * Takes a picture as it is now: the canvas can be another one when its turn comes. Its place is added to those that others of
 * the run have taken.
 */
function taskFor(node: CanvasNode, wanted: WantedUpscale, others: Box[]) {
  const { x, y, width, height } = fastVisualNodeRect(node);
  const { w, h } = mediaNodeSizeForOutput(node);
  // It comes as large as any new picture, however small its source has been made on the canvas.
  const size = { width: cardWidth(w || width, h || height), height: NODE_CARD_H };
  const at = findFreeNodePlacement({ x: x + width + GAP, y }, size.width, size.height, { others });
  others.push({ ...at, ...size });
  const source = takeSource(node);
  const { id, label, room } = source;
  const task: Omit<PictureTask, 'name'> = {
    size,
    at,
    from: node,
    verb: '放大中',
    madeFrom: [id],
    recipe: { enlarges: wanted.resolution },
    async prepare() {
      const original = await source.read().catch(() => '');
      const imageDataURL = original && (await uprightDataURL(original));
      const sent = imageDataURL && (await readImageSize(imageDataURL));
      if (!sent) throw new Error(`「${label}」的原文件读取失败，没有下单：请检查文件或磁盘是否还在`);
      const { engineId, resolution } = wanted;
      return {
        engineId,
        pictures: asEnlarged(source, wanted, { input: { width: sent.w, height: sent.h }, at }),
        request: (waiting) => enlargedPictures(engineId, { imageDataURL, resolution, ...waiting }),
      };
    },
    describe: () => ({ label: `高清放大 · ${label}`, room, source: id }),
  };
  return { ...task, label };
}

/** With less of the shorter side that was ordered, the user learns of it: a print would show it. */
const MUCH_SMALLER = 0.7;

function tellOfSmaller({ w, h }: Placed, resolution: Resolution): void {
  const ordered = hdEdgePixels(resolution);
  if (!w || !h || Math.min(w, h) >= ordered * MUCH_SMALLER) return;
  say(`服务商返回的图片只有 ${w}×${h}，小于下单的短边 ${ordered}。图片已保留，没有重复下单`, true);
}
