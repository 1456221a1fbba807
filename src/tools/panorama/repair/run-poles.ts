/*
 * Runs the repair of a panorama's poles as an order with a single task. `repairPoles` checks the
 * picture and the workflow, then leaves the rest to `runOrders`, whose task prepares one of two
 * ways: `askHere` has the whole panorama repaired locally, `askService` projects the poles into a
 * sheet and sends only that. A service's answer is therefore not yet a panorama, and its order
 * carries the finish 'put-poles-back'. `startPoleRepairs` registers the handler of that finish, so
 * it has to run before such an order can be finished.
 */
import { cardWidth } from '../../../canvas/kinds/image/image-node';
import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import { NODE_CARD_H } from '../../../canvas/stage/constants';
import { readShownPicture, type ShownPicture } from '../../../canvas/stage/media/outputs';
import type { Size } from '../../../canvas/stage/media/pictures';
import { newCount, outcomeOf, refuse, type WorkOutcome } from '../../../canvas/stage/node-work/work-outcome';
import { say } from '../../../canvas/stage/say';
import type { TaskProgressEvent } from '../../../contract/image-services';
import { asRecord } from '../../../contract/plain';
import { request } from '../../../desktop/seam';
import { hasKey } from '../../../generation/controls/ask-for-key';
import type { ErrorNode } from '../../../orders/failed/error-node';
import { registerFinish } from '../../../orders/finishing';
import type { Step } from '../../../orders/order-steps';
import { missingPictures } from '../../../orders/retrying/asked-again';
import type { Asked } from '../../../orders/runs/make-picture';
import { runOrders } from '../../../orders/runs/run-orders';
import { failureWords, missingWords } from '../../../orders/runs/tally';
import { EngineError } from '../../../providers/engine-error';
import { pngDataURL, readImageSize } from '../../../providers/pictures/upload';
import { joined } from '../../../shell/texts';
import { absolute } from '../../../shell/workers/job-worker';
import type { ToolNode } from '../../tool-node';
import type { PanoramaRepairOption } from './options';
import { inPanoramaWorker } from './panorama-worker';
import type { SentPoles } from './repair-worker';
import { describeRepaired, placeOfRepaired } from './results';
import { roadOf } from './roads';
import { readPanoramaRunningHubConfig } from './workflow';
import { openPanoramaRunningHubConfig } from './workflow-dialog';

/** A panorama as it was when its repair began. */
export interface Panorama {
  /** The node that has shown it. */
  from: CanvasNode;
  /** Null where there is no file of it. */
  picture: ShownPicture | null;
  address: string;
  /**
   * The local way refuses a result that measures anything else.
   */
  size: Size;
}

/** The last step of an order: the repaired views go back to where they come from. */
interface PutPolesBack extends SentPoles, Step {
  /**
   * Must be the name under which `startPoleRepairs` registers the handler.
   */
  step: 'put-poles-back';
  /**
   * Never null here, unlike in `Panorama`: `askService` fails before it builds this step if there
   * is no file to read the panorama from again.
   */
  picture: ShownPicture;
}

const LABEL = '全景修复 · 智能极点';
const RADIUS = 12;

/**
 * The keys are the words with which the worker's `putBack` answers when it gives no picture.
 */
const REFUSALS = {
  shape: '模型返回的极点修复图不是 2:1，已停止回投以避免压缩变形',
  marks: '模型把红色遮罩画进了修复结果，已拦截这张异常图片；请重试或改用图像擦除补全',
};

/** Whether a panorama shows all of the sphere. */
export function isExactPanorama({ width, height }: Size): boolean {
  // Two pixels of rounding are let through: 4096 × 2047 is off by 2 and passes, 4096 × 2046 is off
  // by 4 and does not.
  return Math.abs(width - 2 * height) <= 2;
}

/** Views that engines have repaired come back into their panoramas, whenever that is. */
export function startPoleRepairs(): void {
  registerFinish<PutPolesBack>('put-poles-back', async ({ picture, size, frame }, { scope, address: made }) => {
    // The original is read again from its file, since the order keeps only a reference to it and
    // not its pixels.
    const address = await readShownPicture(scope, picture);
    if (!address) throw new Error('全景原图读取失败，暂时不能把修复的极点放回去');
    // Checked before the worker starts, so that an unreadable answer counts as a missing picture
    // of the service.
    if (!(await readImageSize(absolute(made)))) throw new EngineError('no-picture', '服务返回的图片无法打开', true);
    // `size` and `frame` have to be those with which the sheet was made, or the views would be
    // looked for in the wrong places. That is why the step carries them.
    const result = await inPanoramaWorker('putBack', { address, made: absolute(made), size, frame });
    // A string is a key of `REFUSALS`; anything else is the finished picture.
    if (typeof result === 'string') throw new EngineError('no-picture', REFUSALS[result], true);
    return new File([result], 'panorama.png', { type: result.type });
  });
}

/**
 * Has the poles of a panorama repaired, and puts it beside its tool. The work's words tell how it goes. `again` is the card of
 * an earlier try.
 */
export async function repairPoles(
  card: ToolNode,
  panorama: Panorama,
  option: PanoramaRepairOption,
  again?: ErrorNode,
): Promise<WorkOutcome> {
  const { size } = panorama;
  const { engineId, model } = option;
  if (!isExactPanorama(size)) return refuse('智能极点修复需要完整的 2:1 等距柱状全景图');
  // Asked before the order starts, because `roadOf` reads the stored workflow later. The dialog
  // saves nothing without an ID, so one is there once it answers with a workflow; null ends the
  // work as cancelled, with nothing counted.
  if (engineId === 'runninghub-workflow' && !readPanoramaRunningHubConfig().appId) {
    if (!(await openPanoramaRunningHubConfig())) return outcomeOf(newCount(), '已取消全景 AI 修复', true);
  }
  // The measures of the card on the canvas, not of the picture. They serve both to find a free
  // place and as the task's size.
  const shape = { width: cardWidth(size.width, size.height), height: NODE_CARD_H };
  const recipe: PoleRecipe = { repairsPoles: true, engineId, model };
  // Shared by `prepare`, which changes them through `stages`, and by the words below, which read
  // them whenever they are asked for.
  let [by, stage] = ['', ''];
  // After 12.7 seconds of an upload to Replicate this reads "12s · Replicate LaMa · 上传极点小块".
  const progress = (seconds: number) => `${Math.floor(seconds)}s · ${by} · ${stage}`;
  return runOrders({
    node: card,
    job: { busy: '正在修复这张全景' },
    kind: '全景修复',
    step: '全景修复',
    count: 1,
    tasks: [
      {
        size: shape,
        at: again?.position() ?? placeOfRepaired(card, shape),
        verb: '全景修复中',
        recipe,
        again: missingPictures((failed) => failed.vdSourceId === card.vdId && isFailedRepair(failed)),
        prepare({ say: tell, began }) {
          // Without a label the last one stays, so only the first call of each way has to name who
          // is at work.
          const stages: Stages = (next, label = by) => {
            [by, stage] = [label, next];
            // Told at once, so that a new stage does not wait for the next call of `going`.
            tell(progress((performance.now() - began) / 1000));
          };
          return engineId === 'local-lama' ? askHere(panorama, stages) : askService(panorama, option, stages);
        },
        describe: () => describeRepaired(card, panorama.from, LABEL),
      },
    ],
    words: {
      going: (_, seconds) => progress(seconds),
      ended(tally, isCancelled) {
        // Cancelling comes first, so a cancelled order is not reported as done even if something
        // was made.
        if (isCancelled) return joined('已取消全景 AI 修复', ...missingWords(tally));
        if (tally.made.length) return `${LABEL}已生成`;
        // With something in `waiting`, the repair itself is done and only its way to the canvas is
        // open, which must not read as a failed repair.
        return failureWords(tally, tally.waiting.length ? '修复已完成，还没有送到画布' : '全景 AI 修复失败');
      },
      failed: '全景 AI 修复失败',
    },
  });
}

/** What a card keeps of a repair that has failed. */
interface PoleRecipe extends Pick<PanoramaRepairOption, 'engineId' | 'model'> {
  repairsPoles: true;
}

/**
 * Only the exact mark that `repairPoles` writes into its recipe counts. Both the search for an
 * earlier failed card and the retry of panoramas rely on it.
 */
export function isFailedRepair({ vdRecipe }: ErrorNode): boolean {
  return asRecord(vdRecipe).repairsPoles === true;
}

/** Tells what is being done now, and by whom from now on. */
type Stages = (stage: string, by?: string) => void;

/** On this computer, all of the panorama is repaired at once, and nobody is paid. */
async function askHere({ address, size }: Panorama, stages: Stages): Promise<Asked> {
  stages('生成遮罩', '本地 LaMa');
  // PNG, JPEG and WebP data go as they are. Any other address, such as that of a file or GIF data,
  // is turned into PNG first.
  const imageDataURL = /^data:image\/(png|jpe?g|webp)/i.test(address) ? address : await pngDataURL(address);
  // There is no `finish`, because the answer is already a whole panorama.
  return {
    engineId: 'local-lama',
    isFree: true,
    async request({ signal }) {
      const progress = ({ message, phase }: TaskProgressEvent) => stages(message || phase || '本地 LaMa 运行中');
      const answer = await request(
        'local-lama:panorama-repair',
        { imageDataURL, radius: RADIUS },
        { signal, progress },
      );
      if (!answer.ok) throw new Error(answer.message || '本地 LaMa 修复失败');
      if (answer.warning) say(answer.warning, true);
      // An unreadable picture gives no measures and fails the same comparison as one of the wrong
      // size.
      const made = await readImageSize(absolute(answer.dataURL));
      if (made?.w !== size.width || made.h !== size.height) {
        throw new Error('本地 LaMa 返回尺寸与原全景不一致，已停止保存');
      }
      return answer.dataURL;
    },
  };
}

/** Services get nothing but the views of the poles. */
async function askService(
  { picture, address, size: full }: Panorama,
  option: PanoramaRepairOption,
  stages: Stages,
): Promise<Asked> {
  // Wider panoramas get larger views: 8192 pixels give 1024 for each pole, while 4096 still gives
  // 768.
  const size = full.width > 4096 ? 1024 : 768;
  const road = roadOf(option, size);
  const { engine, frame, forms } = road;
  // Key and file are checked before the projection, so a repair that cannot be sent or put back
  // costs no work and no upload.
  if (!hasKey(engine)) throw new Error(road.noKey);
  if (!picture) throw new Error('这张全景还不是画布上的图片，请先保存为图片');
  stages('校正接缝并投影上下极点', road.label);
  // The pictures come back in the order of `forms`, which is the order in which `road.ask` takes
  // them.
  const pictures = await inPanoramaWorker('polesOf', { address, size, frame, forms });
  stages('上传极点小块');
  const progress = ({ message, phase }: TaskProgressEvent) => stages(message || phase || '运行中');
  const finish: PutPolesBack = { step: 'put-poles-back', picture, size, frame };
  return {
    engineId: engine,
    model: option.model,
    finish,
    async request(waiting) {
      // This is still the address of the sheet. The finish receives it as `made` and turns it into
      // the panorama.
      const made = await road.ask(pictures, { ...waiting, progress });
      stages('模型已返回 · 回投极点');
      return made;
    },
  };
}
