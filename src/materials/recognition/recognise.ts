import { invalidatePersistentPanels } from '../../canvas/editing/panels/panels';
import { mediaOutputDataURL } from '../../canvas/stage/media/outputs';
import type { CanvasNode } from '../../canvas/stage/node-kinds';
import { nodeById } from '../../canvas/stage/node-list';
import { beginNodeWork, type OngoingWork, workOn } from '../../canvas/stage/node-work/node-work';
import { newCount, outcomeOf, refuse, refused, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { backOnCanvas, projectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { failureText } from '../../contract/plain';
import { addCost } from '../../orders/log/generation-log';
import { aside } from '../../providers/aside/aside';
import { EngineError } from '../../providers/engine-error';
import { chat } from '../../providers/requests/chat';
import { loadVisionConfig, type VisionTarget } from '../../providers/vision';
import { guarded } from '../../shell/guarded';
import { lasting } from '../../shell/lasting-work';
import { isMaterialNode, type MaterialNode, materialReferenceNodes, roomOf } from '../panel/material-node';
import { type MaterialSet, materialSlotLabel } from '../store/entries';
import { MATERIAL_SLOTS } from '../store/slots';
import { changeMaterials, materialsForRoom } from '../store/store';
import { foundMaterials } from './answer';
import { cropMaterialReference } from './crop';
import { filledMaterials, isAsBefore, isEmptySlot, type MayFill, type ReadyMaterial } from './filling';
import { materialQuestion } from './question';

const RECOGNISING = { busy: '正在识别空间材质…' };

/** The most pixels on the longer side: of what a model looks at, and of what is cut out for a reference. */
const SENT_EDGE = 1536;
const CROPPED_EDGE = 3072;

/** The surfaces that can be recognised. */
const KNOWN = MATERIAL_SLOTS.filter(({ key }) => key !== 'custom');

/** How long after a picture has been connected nothing else is expected to be, in milliseconds. */
const SETTLED = 650;

/** What is about to be recognised, by the ids of the nodes. */
const due = new Map<string, number>();

interface Wanted {
  target: VisionTarget;
  room: string;
  pictures: readonly CanvasNode[];
  before: MaterialSet;
  mayFill: MayFill;
}

/**
 * Has a model say what the surfaces are made of in the pictures that are connected, and fills them in as one undo step. When
 * the user has not asked for it, only those that say nothing yet.
 */
export async function analyzeMaterialReferences(node: MaterialNode, isAsked: boolean): Promise<WorkOutcome> {
  const pictures = materialReferenceNodes(node);
  if (pictures.length === 0) return refuse('先把空间参考图连到材质节点左侧');
  const target = loadVisionConfig();
  if (!target) {
    keepHint(node, '空间参考图已连接 · 配置视觉识别 API 后可自动识别');
    const message = '请先在 设置 → 引擎 配置dov、OpenAI 或 DeepSeek 的 API Key 和视觉模型';
    return isAsked ? refuse(message) : refused(message);
  }
  const room = roomOf(node);
  const before = materialsForRoom(room) ?? {};
  const mayFill = isAsked ? isAsBefore(before) : isEmptySlot;
  if (!KNOWN.some(({ key }) => mayFill(key, before[key]))) return refused('没有需要识别的材质');
  const work = beginNodeWork(node, RECOGNISING);
  if ('ending' in work) return work;
  const ended = recognise(work, { target, room, pictures, before, mayFill });
  try {
    const outcome = await lasting({ scope: work.scope, running: 1, job: '材质识别' }, ended);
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

/** What a panel says of the recognition from now on. */
function keepHint(node: MaterialNode, hint: string): void {
  node.vdMaterialHint = hint;
  invalidatePersistentPanels([node]);
}

async function recognise(
  { scope, signal, nodeId }: OngoingWork,
  { target, room, pictures, before, mayFill }: Wanted,
): Promise<WorkOutcome> {
  const read = await Promise.all(pictures.map((picture) => mediaOutputDataURL(picture, CROPPED_EDGE).catch(() => '')));
  const readable = read.filter(Boolean);
  if (readable.length === 0) throw new Error('参考图数据读取失败');
  if (readable.length < read.length) say(`${read.length - readable.length} 张空间参考图读取失败，按其余图片识别`, true);
  const sent = await Promise.all(readable.map(forModel));
  const found = foundMaterials(await ask(target, sent, signal), readable.length);
  if (found.length === 0) throw new Error('没有识别到置信度足够的材质');
  const ready: ReadyMaterial[] = [];
  for (const material of found) {
    const { slot, spot } = material;
    const picture = spot && !before[slot]?.ref && mayFill(slot, before[slot]) && readable[spot.picture];
    const label = materialSlotLabel(slot);
    const crop = picture
      ? await cropMaterialReference(scope.project, picture, spot.box, label).catch((failure) => {
          console.warn('[materials] a reference could not be cut out', failure);
          return undefined;
        })
      : undefined;
    ready.push({ ...material, crop });
  }
  // Paid for, and of use only in its project: the answer waits until that is on the canvas.
  await backOnCanvas(scope);
  const filled = filledMaterials(ready, materialsForRoom(room) ?? {}, mayFill);
  const count = Object.keys(filled).length;
  if (count === 0) return outcomeOf(newCount(), '识别完成 · 没有需要填写的材质');
  const crops = Object.values(filled).filter(({ ref }) => ref).length;
  const cut = crops ? `，自动裁出 ${crops} 张参考图` : '';
  changeMaterials(room, filled, `已识别 ${count} 项材质${cut}，可继续微调`);
  const now = materialsForRoom(room);
  const left = KNOWN.filter(({ key }) => !now?.[key]?.name).length;
  const rest = left ? `${left} 项未识别，可手动补充` : '点 ✦ 可重新识别';
  const message = [`自动识别完成：已填 ${count} 项`, crops && `自动裁图 ${crops} 张`, rest].filter(Boolean).join(' · ');
  return outcomeOf({ ...newCount(), made: [nodeId] }, message);
}

/** Small enough for a question. */
async function forModel(url: string): Promise<string> {
  return (await aside('shrunk', { url, maxSide: SENT_EDGE, type: 'image/jpeg' }).catch(() => null)) ?? url;
}

/** The model's words. A service that has only another model of the kind names it, and is asked once more for that one. */
async function ask({ engineId, model }: VisionTarget, pictures: readonly string[], signal: AbortSignal) {
  const messages = [{ role: 'user' as const, content: materialQuestion(pictures) }];
  const askFor = async (asked: string) => {
    const words = await chat(engineId, { messages, signal, model: asked });
    addCost(engineId, 0, asked, '材质识别');
    return words;
  };
  try {
    return await askFor(model);
  } catch (failure) {
    const other = engineId === 'deepseek' && otherModel(failureText(failure), model);
    if (!other || signal.aborted || (failure instanceof EngineError && failure.mayBeBilled)) throw failure;
    return askFor(other);
  }
}

function otherModel(message: string, model: string): string | undefined {
  const named = message.match(/deepseek-[a-z\d.-]*[a-z\d]/gi)?.filter((name) => name !== model) ?? [];
  return named.find((name) => /flash|vision|vl/i.test(name)) ?? named[0];
}
