import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { mediaOutputDataURL, type ShownPicture, shownPicture } from '../../canvas/stage/media/outputs';
import { picturesOf } from '../../canvas/stage/node-kinds';
import { nodeById } from '../../canvas/stage/node-list';
import { beginNodeWork, type OngoingWork, workOn } from '../../canvas/stage/node-work/node-work';
import { newCount, outcomeOf, refuse, refused, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { projectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { failureText } from '../../contract/plain';
import { askFor } from '../../orders/answers-in-words';
import { aside } from '../../providers/aside/provider-worker';
import { EngineError } from '../../providers/engine-error';
import { chat } from '../../providers/requests/chat';
import { loadVisionConfig, SET_UP_VISION, type VisionTarget } from '../../providers/vision';
import { guarded } from '../../shell/guarded';
import { lasting } from '../../shell/lasting-work';
import { isMaterialNode, type MaterialNode, materialReferenceNodes, roomOf } from '../panel/material-node';
import { materialsForRoom } from '../store/store';
import { materialQuestion } from './question';
import {
  CROPPED_EDGE,
  canFill,
  type Filling,
  keepHint,
  keepPictures,
  RECOGNITION_JOB,
  RECOGNITION_STEP,
  type RoomAnswer,
  type RoomQuestion,
} from './room-answer';

const RECOGNISING = { busy: '正在识别空间材质…' };

/** The most pixels on the longer side of what a model looks at. */
const SENT_EDGE = 1536;

/** How long after a picture has been connected nothing else is expected to be, in milliseconds. */
const SETTLED = 650;

/** What is about to be recognised, by the ids of the nodes. */
const due = new Map<string, number>();

interface Wanted extends Filling {
  target: VisionTarget;
  sources: readonly CanvasNode[];
}

/**
 * Has a model say what the surfaces are made of in the pictures that are connected, and fills them in as one undo step. When
 * the user has not asked for it, only those that say nothing yet.
 */
export async function analyzeMaterialReferences(node: MaterialNode, isAsked: boolean): Promise<WorkOutcome> {
  const sources = materialReferenceNodes(node);
  if (sources.length === 0) return refuse('先把空间参考图连到材质节点左侧');
  const target = loadVisionConfig();
  if (!target) {
    keepHint(node, '空间参考图已连接 · 配置视觉识别 API 后可自动识别');
    const message = `请先在 设置 → 引擎 ${SET_UP_VISION} 的 API Key 和视觉模型`;
    return isAsked ? refuse(message) : refused(message);
  }
  const room = roomOf(node);
  const filling = { room, before: materialsForRoom(room) ?? {}, isAsked };
  if (!canFill(filling)) return (isAsked ? refuse : refused)('没有需要识别的材质');
  const work = beginNodeWork(node, RECOGNISING);
  if ('ending' in work) return work;
  const ended = recognise(work, { ...filling, target, sources });
  try {
    const outcome = await lasting({ scope: work.scope, running: 1, job: RECOGNITION_JOB }, ended);
    work.end(outcome.message);
    return outcome;
  } catch (failure) {
    if (work.signal.aborted) {
      work.end('已取消识别');
      return outcomeOf(newCount(), '已取消识别', true);
    }
    const reason = failureText(failure);
    work.end(`识别失败 · ${reason.slice(0, 60)}`);
    say(`材质识别失败：${reason}`, true);
    return outcomeOf({ ...newCount(), failed: 1 }, reason);
  }
}

/** A picture has been connected: what is seen in it is recognised, unless others follow at once or it is taken away again. */
export function recogniseSoon(node: MaterialNode): void {
  const { vdId } = node;
  const showing = projectScope()?.showing;
  node.vdMaterialHint = undefined;
  window.clearTimeout(due.get(vdId));
  const begin = () => {
    due.delete(vdId);
    const now = nodeById(vdId);
    if (showing?.aborted || !isMaterialNode(now) || !materialReferenceNodes(now).length) return;
    // What is being recognised was asked for without it.
    if (workOn(now)) recogniseSoon(now);
    else void guarded(() => analyzeMaterialReferences(now, false));
  };
  due.set(vdId, window.setTimeout(begin, SETTLED));
}

async function recognise(work: OngoingWork, { target, sources, ...filling }: Wanted): Promise<WorkOutcome> {
  const looked = await Promise.all(sources.map(lookAt));
  const readable = looked.filter(({ url }) => url);
  if (readable.length === 0) throw new Error('参考图数据读取失败');
  const unread = looked.length - readable.length;
  if (unread > 0) say(`${unread} 张空间参考图读取失败，按其余图片识别`, true);
  const urls = readable.map(({ url }) => url);
  const sent = await Promise.all(urls.map(forModel));
  const pictures = readable.map(({ shown }) => shown);
  const place = { ...filling, step: RECOGNITION_STEP, nodeId: work.nodeId, pictures };
  const { outcome } = await ask(work, target, sent, (model) => {
    const question = { ...place, cost: { engineId: target.engineId, model, what: RECOGNITION_JOB } };
    keepPictures(question, urls);
    return question;
  });
  return outcome ?? outcomeOf({ ...newCount(), made: [work.nodeId] }, '材质已识别，打开项目后填入');
}

/** A picture as the user sees it now. */
async function lookAt(node: CanvasNode): Promise<{ url: string; shown: ShownPicture | null }> {
  const isMade = !!picturesOf(node)?.handedOn?.(node);
  const shown = isMade ? null : shownPicture(node);
  return { url: await mediaOutputDataURL(node, CROPPED_EDGE).catch(() => ''), shown };
}

/** Small enough for a question. */
async function forModel(url: string): Promise<string> {
  return (await aside('shrunk', { url, maxSide: SENT_EDGE, type: 'image/jpeg' }).catch(() => null)) ?? url;
}

/** A service that has only another model of the kind names it, and is asked once more for that one. */
async function ask(
  { scope, signal }: OngoingWork,
  { engineId, model }: VisionTarget,
  pictures: readonly string[],
  questionFor: (model: string) => RoomQuestion,
): Promise<RoomAnswer> {
  const messages = [{ role: 'user' as const, content: materialQuestion(pictures) }];
  const askModel = (asked: string) =>
    askFor<RoomAnswer>(scope, questionFor(asked), (delivery) =>
      chat(engineId, { messages, signal, model: asked, delivery }),
    );
  try {
    return await askModel(model);
  } catch (failure) {
    const other = engineId === 'deepseek' && otherModel(failureText(failure), model);
    if (!other || signal.aborted || (failure instanceof EngineError && failure.endsOrder)) throw failure;
    return askModel(other);
  }
}

function otherModel(message: string, model: string): string | undefined {
  const named = message.match(/deepseek-[a-z\d.-]*[a-z\d]/gi)?.filter((name) => name !== model) ?? [];
  return named.find((name) => /flash|vision|vl/i.test(name)) ?? named[0];
}
