import { addImage } from '../../../canvas/kinds/image/add-image';
import { cardWidth } from '../../../canvas/kinds/image/image-node';
import { NODE_CARD_H } from '../../../canvas/stage/constants';
import { readShownPicture, type ShownPicture } from '../../../canvas/stage/media/outputs';
import type { Size } from '../../../canvas/stage/media/pictures';
import { beginNodeWork, type OngoingWork } from '../../../canvas/stage/node-work/node-work';
import { newCount, outcomeOf, refuse, type WorkOutcome } from '../../../canvas/stage/node-work/work-outcome';
import type { ProjectScope } from '../../../canvas/stage/project-scope';
import { say } from '../../../canvas/stage/say';
import type { TaskProgressEvent } from '../../../contract/image-services';
import { failureText } from '../../../contract/plain';
import { request } from '../../../desktop/seam';
import { hasKey } from '../../../generation/controls/ask-for-key';
import { placeBeside, placeErrorCard } from '../../../orders/failed/error-cards';
import { registerFinish } from '../../../orders/finishing';
import type { Placed } from '../../../orders/order';
import { orderPicture } from '../../../orders/orders';
import type { Step } from '../../../orders/steps';
import { Undelivered } from '../../../orders/undelivered';
import { EngineError } from '../../../providers/engine-error';
import { pngDataURL, readImageSize } from '../../../providers/pictures/upload';
import { lasting } from '../../../shell/lasting-work';
import { absolute } from '../../../shell/workers/job-worker';
import type { ToolNode } from '../../tool-node';
import { inPanoramaWorker } from './aside';
import type { PanoramaRepairOption } from './options';
import type { SentPoles } from './repair-worker';
import { describeRepaired, placeRepaired } from './results';
import { roadOf } from './roads';
import { readPanoramaRunningHubConfig } from './workflow';
import { openPanoramaRunningHubConfig } from './workflow-dialog';

/** A panorama as it was when its repair began. */
export interface Panorama {
  /** Null where there is no file of it. */
  picture: ShownPicture | null;
  address: string;
  size: Size;
}

/** The last step of an order: the repaired views go back to where they come from. */
interface PutPolesBack extends SentPoles, Step {
  step: 'put-poles-back';
  picture: ShownPicture;
}

const LABEL = '全景修复 · 智能极点';
const RADIUS = 12;

const REFUSALS = {
  shape: '模型返回的极点修复图不是 2:1，已停止回投以避免压缩变形',
  marks: '模型把红色遮罩画进了修复结果，已拦截这张异常图片；请重试或改用图像擦除补全',
};

/** Whether a panorama shows all of the sphere. */
export function isExactPanorama({ width, height }: Size): boolean {
  return Math.abs(width - 2 * height) <= 2;
}

/** Views that engines have repaired come back into their panoramas, whenever that is. */
export function startPoleRepairs(): void {
  registerFinish<PutPolesBack>('put-poles-back', async ({ picture, size, frame }, { scope, address: made }) => {
    const address = await readShownPicture(scope, picture);
    if (!address) throw new Error('全景原图读取失败，暂时不能把修复的极点放回去');
    if (!(await readImageSize(absolute(made)))) throw new EngineError('no-picture', '服务返回的图片无法打开', true);
    const result = await inPanoramaWorker('putBack', { address, made: absolute(made), size, frame });
    if (typeof result === 'string') throw new EngineError('no-picture', REFUSALS[result], true);
    return new File([result], 'panorama.png', { type: result.type });
  });
}

/** Has the poles of a panorama repaired, and puts it beside its tool. The work's words tell how it goes. */
export async function repairPoles(
  card: ToolNode,
  panorama: Panorama,
  option: PanoramaRepairOption,
): Promise<WorkOutcome> {
  if (!isExactPanorama(panorama.size)) return refuse('智能极点修复需要完整的 2:1 等距柱状全景图');
  if (option.engineId === 'runninghub-workflow' && !readPanoramaRunningHubConfig().appId) {
    if (!(await openPanoramaRunningHubConfig())) return outcomeOf(newCount(), '已取消全景 AI 修复', true);
  }
  const work = beginNodeWork(card, { busy: '正在修复这张全景' });
  if ('ending' in work) return work;
  const count = newCount();
  const stages = stagesOf(work);
  try {
    const repair = option.engineId === 'local-lama' ? repairHere : orderRepair;
    const running = { scope: work.scope, running: 1, job: '全景修复' };
    const carryOut = () => repair(card, panorama, option, { work, stages });
    const { id } = await lasting(running, placeRepaired(work.scope, LABEL, carryOut));
    count.made.push(id);
    return outcomeOf(count, `${LABEL}已生成`);
  } catch (failure) {
    if (failure instanceof Undelivered) count.waiting.push(failure.order);
    else if (work.signal.aborted) {
      say('已取消全景 AI 修复');
      return outcomeOf(count, '已取消全景 AI 修复', true);
    } else count.failed = 1;
    const state = count.failed ? '全景 AI 修复失败' : '修复已完成，还没有送到画布';
    const message = `${state}：${failureText(failure)}`;
    say(message, true);
    return outcomeOf(count, message);
  } finally {
    stages.end();
    work.end('');
  }
}

interface Running {
  work: OngoingWork;
  stages: ReturnType<typeof stagesOf>;
}

/** Tells with every second who works, and at what. */
function stagesOf(work: OngoingWork) {
  let [model, stage] = ['', ''];
  const tell = () => {
    const seconds = Math.floor((performance.now() - work.began) / 1000);
    work.say(`${seconds}s · ${model} · ${stage}`);
  };
  const timer = setInterval(tell, 250);
  return {
    /** `by` is who works from now on. */
    begin(next: string, by = model) {
      [model, stage] = [by, next];
      tell();
    },
    end: () => clearInterval(timer),
  };
}

/** On this computer, all of the panorama is repaired at once. */
async function repairHere(card: ToolNode, { address, size }: Panorama, _: unknown, running: Running): Promise<Placed> {
  const { work, stages } = running;
  stages.begin('生成遮罩', '本地 LaMa');
  const imageDataURL = /^data:image\/(png|jpe?g|webp)/i.test(address) ? address : await pngDataURL(address);
  const progress = ({ message, phase }: TaskProgressEvent) => stages.begin(message || phase || '本地 LaMa 运行中');
  const wanted = { imageDataURL, radius: RADIUS };
  const answer = await request('local-lama:panorama-repair', wanted, { signal: work.signal, progress });
  if (!answer.ok) throw new Error(answer.message || '本地 LaMa 修复失败');
  if (answer.warning) say(answer.warning, true);
  const made = await readImageSize(absolute(answer.dataURL));
  if (made?.w !== size.width || made.h !== size.height) {
    throw new Error('本地 LaMa 返回尺寸与原全景不一致，已停止保存');
  }
  return addImage(work.scope, answer.dataURL, () => describeRepaired(work.scope, card, LABEL));
}

/** Services get nothing but the views of the poles. */
async function orderRepair(
  card: ToolNode,
  { picture, address, size: full }: Panorama,
  option: PanoramaRepairOption,
  { work, stages }: Running,
): Promise<Placed> {
  const { scope, signal } = work;
  const size = full.width > 4096 ? 1024 : 768;
  const road = roadOf(option, size);
  if (!hasKey(road.engine)) throw new Error(road.noKey);
  if (!picture) throw new Error('这张全景还不是画布上的图片，请先保存为图片');
  stages.begin('校正接缝并投影上下极点', road.label);
  const { frame, forms } = road;
  const pictures = await inPanoramaWorker('polesOf', { address, size, frame, forms });
  signal.throwIfAborted();

  stages.begin('上传极点小块');
  const describe = () => describeRepaired(scope, card, LABEL);
  const shape = { width: cardWidth(full.width, full.height), height: NODE_CARD_H };
  const finish: PutPolesBack = { step: 'put-poles-back', picture, size, frame };
  const cost = { engineId: road.engine, model: option.model };
  const progress = ({ message, phase }: TaskProgressEvent) => stages.begin(message || phase || '运行中');
  const make = async (delivery: string) => {
    const made = await road.ask(pictures, { delivery, signal, progress });
    stages.begin('模型已返回 · 回投极点');
    return made;
  };
  try {
    return await orderPicture(scope, { describe, card: shape, recipe: cost, cost, finish }, make);
  } catch (failure) {
    if (failure instanceof Undelivered) await leaveWord(scope, card, shape, failure);
    throw failure;
  }
}

/** By a card, what has been paid for can still be had. */
async function leaveWord(scope: ProjectScope, card: ToolNode, shape: Size, failure: Undelivered): Promise<void> {
  const { x = 0, y = 0 } = describeRepaired(scope, card, LABEL);
  await placeErrorCard(scope, { box: () => placeBeside(scope, { x, y, ...shape }), failure, sourceId: card.vdId });
}
