import { addToCapture } from '../../canvas/editing/history/creation';
import { select } from '../../canvas/editing/selection/selection';
import { isUntouchedSince, selectionMoment } from '../../canvas/editing/selection/untouched';
import { isOnCanvas } from '../../canvas/kinds/groups/group-node';
import { cardWidth } from '../../canvas/kinds/image/image-node';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { NODE_CARD_H } from '../../canvas/stage/constants';
import { mediaNodeSizeForOutput } from '../../canvas/stage/media/outputs';
import type { Size } from '../../canvas/stage/media/pictures';
import type { CanvasNode } from '../../canvas/stage/node-kinds';
import { nodeById } from '../../canvas/stage/node-list';
import { newCount, outcomeOf, refuse, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { type ProjectScope, projectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { fastVisualNodeRect } from '../../canvas/stage/view/boxes';
import { findFreeNodePlacement } from '../../canvas/stage/view/free-place';
import { failureText } from '../../contract/plain';
import { placeBeside, placeErrorCard, removeErrorCards } from '../../orders/failed/error-cards';
import type { NamedPictures } from '../../orders/kept-answers';
import type { Placed } from '../../orders/order';
import { orderPictures } from '../../orders/orders';
import { type PendingVisual, startPendingVisual } from '../../orders/pending/pending-visuals';
import { Undelivered } from '../../orders/undelivered';
import { beginRunStep, commitRunStep } from '../../orders/undone/run-step';
import { loadConfigs } from '../../providers/engine-configs';
import { EngineError } from '../../providers/engine-error';
import { readImageSize, uprightDataURL } from '../../providers/pictures/upload';
import { upscale } from '../../providers/requests/upscale';
import { lastingJobs } from '../../shell/lasting-work';
import { joined } from '../../shell/texts';
import { countFailure, waitingWords } from '../runs/making';
import {
  asEnlarged,
  isFailedEnlargement,
  takeSource,
  type UpscaleEngine,
  type UpscaleSource,
  type WantedUpscale,
} from './enlarged';
import { hdEdgePixels, type Resolution } from './resolutions';

interface Options {
  engineId: UpscaleEngine;
  /** Asked before each picture. */
  shouldStop?: () => boolean;
  /** A picture has been enlarged, by its id, or at least paid for. */
  bought?: (id: string) => void;
}

const SERVICES: Record<UpscaleEngine, string> = { topaz302: '302.AI', runninghub: 'RunningHub' };

const GAP = 60;

/** One picture to be enlarged, with the place that is kept for the result. */
interface Enlargement {
  scope: ProjectScope;
  source: UpscaleSource;
  size: Size;
  place: PendingVisual;
}

/** Has pictures enlarged, one after another; each comes beside its source, in the project in which this was begun. */
export async function runHdUpscale(
  nodes: readonly CanvasNode[],
  resolution: Resolution,
  status: (text: string) => void,
  { engineId, shouldStop = () => false, bought = () => {} }: Options,
): Promise<WorkOutcome> {
  const scope = projectScope();
  if (!scope) return refuse('请先打开项目');
  if (!loadConfigs()[engineId]?.apiKey?.trim()) return refuse(`请先在设置中填写 ${SERVICES[engineId]} API Key`);
  clearFailed(nodes);
  const capture = beginRunStep();
  const begun = selectionMoment();
  const jobs = nodes.map((node, index) => jobFor(scope, node, index, nodes.length));
  const count = newCount();
  const take = ({ id, node }: Placed) => {
    if (node) addToCapture(capture, node);
    count.made.push(id);
  };

  let left = jobs.length;
  let dropped = 0;
  let isCancelled = false;
  const carryOut = async () => {
    for (const [index, job] of jobs.entries()) {
      if (shouldStop()) {
        isCancelled = true;
        for (const { place } of jobs) place.cancel();
        break;
      }
      // Nobody wants a larger copy of what has been deleted meanwhile.
      if (scope.isOpen() && !isOnCanvas(job.source.id)) {
        job.place.cancel();
        dropped += 1;
        left -= 1;
        continue;
      }
      job.place.activate();
      const edge = hdEdgePixels(resolution);
      status(`正在放大 ${index + 1}/${jobs.length} · ${job.source.label}（短边 ${edge}）`);
      try {
        await enlarge(job, { engineId, resolution }, take);
        bought(job.source.id);
      } catch (failure) {
        countFailure(count, failure);
        if (failure instanceof Undelivered) bought(job.source.id);
        say(`第 ${index + 1} 张放大失败：${failureText(failure)}`, true);
        await job.place.fail(failure);
      }
      left -= 1;
    }
  };
  await lastingJobs(scope, () => left, carryOut());

  const { made, failed } = count;
  const gone = dropped && `来源已删除，${dropped} 张没有下单`;
  const summary = joined(`完成 ${made.length} 张`, failed && `失败 ${failed} 张`, waitingWords(count), gone);
  status(summary);
  commitRunStep(capture, '高清放大');
  if (!made.length) return outcomeOf(count, summary, isCancelled);
  const message = `高清放大完成 ${made.length} 张`;
  const outcome = outcomeOf(count, message, isCancelled);
  if (!scope.isOpen()) {
    say(`「${scope.project.name}」${message}`);
    return outcome;
  }
  afterMutation(message);
  const result = nodeById(made[0]);
  if (result && isUntouchedSince(begun)) select(result);
  return outcome;
}

/** What has failed is asked for again: its cards would have it bought once more. */
function clearFailed(sources: readonly CanvasNode[]): void {
  const ids = new Set(sources.map(({ vdId }) => vdId));
  removeErrorCards((card) => ids.has(card.vdSourceId) && isFailedEnlargement(card));
}

function jobFor(scope: ProjectScope, node: CanvasNode, index: number, total: number): Enlargement {
  const { x, y, width, height } = fastVisualNodeRect(node);
  const { w, h } = mediaNodeSizeForOutput(node);
  // It comes as large as any new picture, however small its source has been made on the canvas.
  const size = { width: cardWidth(w || width, h || height), height: NODE_CARD_H };
  const placement = findFreeNodePlacement({ x: x + width + GAP, y }, size.width, size.height);
  const place = startPendingVisual(node, index, total, index === 0, { scope, verb: '放大中', ...size, placement });
  return { scope, source: takeSource(node), size, place };
}

/** `take` is told of each picture that comes: the enlarged one, and the sharpened one that a service may send along. */
async function enlarge(job: Enlargement, wanted: WantedUpscale, take: (added: Placed) => void): Promise<void> {
  const { scope, source, size: card, place } = job;
  const original = await source.read().catch(() => '');
  const picture = original && (await uprightDataURL(original));
  const sent = picture && (await readImageSize(picture));
  if (!sent) throw new Error(`「${source.label}」的原文件读取失败，没有下单：请检查文件或磁盘是否还在`);
  const input = { width: sent.w, height: sent.h };
  const ordered = {
    ...asEnlarged(source, wanted, { input, at: place.position() }),
    card,
    at: place.position,
    take,
    cost: { engineId: wanted.engineId },
  };
  const { failure } = await orderPictures(scope, ordered, (id) => askFor(picture, wanted, id));
  place.stop();
  if (!failure) return;
  say(`另一张图片没有送到画布：${failureText(failure)}`, true);
  const box = () => placeBeside(scope, { ...place.position(), ...card });
  await placeErrorCard(scope, { box, failure, sourceId: source.id });
}

/** All that the service has made. */
async function askFor(
  imageDataURL: string,
  { engineId, resolution }: WantedUpscale,
  delivery: string,
): Promise<NamedPictures> {
  const answer = await upscale(engineId, { imageDataURL, resolution, delivery });
  const addresses = 'urls' in answer ? answer.urls : [answer.dataURL];
  if (!addresses[0]) throw new EngineError('no-picture', '放大服务没有返回图片', true);
  return { pictures: addresses.map((address, place) => ({ place, address })), missing: 0 };
}
