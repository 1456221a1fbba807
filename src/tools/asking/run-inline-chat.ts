import { askCanvasText } from '../../canvas/editing/writing/ask-canvas-text';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { beginNodeWork, refuseIfBusy, workOn } from '../../canvas/stage/node-work/node-work';
import { newCount, outcomeOf, refuse, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { say } from '../../canvas/stage/say';
import { redrawAround } from '../../canvas/stage/scene/redrawing-nodes';
import { chat } from '../../providers/requests/chat';
import { loadVisionConfig } from '../../providers/vision';
import { lasting } from '../../shell/lasting-work';
import { saidOfSource, sourceOf } from '../tool-source';
import { type AnswerNode, isAnswerNode } from './answer-node';
import type { AnsweringTool } from './answer-places';
import { addTurn } from './conversation';
import { ASKING_JOB, askAbout } from './paid-answers';
import { NO_VISION_MODEL, pictureForQuestion, userMessage, whyUnanswered } from './vision-question';

const ASSISTANT = '你是岚筑 VIRDA Studio 的室内设计助理，回答简洁、具体。';

const DESCRIBE =
  '请分析这张室内效果图，输出一段可直接用于生图的中文提示词，包含空间、风格、材质、光影、色彩和镜头。不要解释。';

const ANSWERING = { busy: '正在分析这张图片' };

/** What is asked about a picture. */
interface PictureQuestion {
  tool: AnsweringTool;
  /** Who the model is to be. */
  system: string;
  text: string;
  picture: Promise<string>;
}

/** Has a model answer on a card: what its picture could be asked for, or what the user wants to know of it. */
export async function runInlineChat(card: AnswerNode): Promise<WorkOutcome> {
  const source = sourceOf(card);
  if (!source) return refuse(saidOfSource(card) || '找不到来源图片');
  if (!loadVisionConfig()) return refuse(NO_VISION_MODEL);
  const refusal = refuseIfBusy(card);
  if (refusal) return refusal;
  // It is about what the user sees now.
  const picture = pictureForQuestion(source);
  const isReverse = card.vdToolKind === 'reverse';
  const text = isReverse ? DESCRIBE : await askCanvasText('围绕这张图提问', '', '输入你想了解或继续修改的内容');
  if (!text) return outcomeOf(newCount(), '', true);
  return answerOn(card, { tool: isReverse ? 'reverse' : 'chat', system: ASSISTANT, text, picture });
}

/** Has the vision model answer a question about a picture, for a card or, in a note, for the picture's own node. */
export async function answerOn(
  node: CanvasNode,
  { tool, system, text, picture }: PictureQuestion,
): Promise<WorkOutcome> {
  const target = loadVisionConfig();
  if (!target) return refuse(NO_VISION_MODEL);
  const work = beginNodeWork(node, ANSWERING);
  if ('ending' in work) return work;
  const { scope, signal, nodeId } = work;
  tellOnCard(node, '');
  const ask = async (delivery: string) =>
    chat(target.engineId, {
      model: target.model,
      messages: [{ role: 'system', content: system }, userMessage(text, await picture)],
      signal,
      delivery,
    });
  try {
    const asking = askAbout(scope, { tool, nodeId, isCard: isAnswerNode(node) }, target, ask);
    const answer = await lasting({ scope, running: 1, job: ASKING_JOB }, asking);
    if (tool === 'chat') addTurn(scope, { question: text, answer });
    return outcomeOf({ ...newCount(), made: [nodeId] }, tool === 'reverse' ? '提示词已生成' : '已回答');
  } catch (failure) {
    if (signal.aborted) return outcomeOf(newCount(), '已取消', true);
    const reason = whyUnanswered(failure);
    tellOnCard(work.node(), reason);
    say(`请求失败：${reason}`, true);
    return outcomeOf({ ...newCount(), failed: 1 }, reason);
  } finally {
    work.end();
  }
}

/** Whether a model is being asked something for a node. */
export function isAnswering(node: CanvasNode): boolean {
  return workOn(node)?.job === ANSWERING;
}

/** Why there is no answer, in the place of the answer; the earlier one stays on the card. */
function tellOnCard(card: CanvasNode | undefined, reason: string): void {
  if (!isAnswerNode(card)) return;
  redrawAround([card], () => {
    card.vdFailedAnswer = reason;
  });
}
