import { chatPreviewDataURL } from '../../canvas/stage/media/outputs';
import { nodeById } from '../../canvas/stage/node-list';
import { request } from '../../desktop/seam';
import { askFor, registerWords, type WordsPlace } from '../../orders/answers-in-words';
import { type ChatPart, chat } from '../../providers/requests/chat';
import { loadVisionConfig } from '../../providers/vision';
import { lasting } from '../../shell/lasting-work';
import { joined, placeNumber } from '../../shell/texts';
import { type CopilotAttachment, contextPictures } from '../context/image-context';
import { currentSession, putAnswer, type Session } from '../conversation/sessions';
import { conversationsOf } from '../conversation/stored-conversations';
import { fallbackReply } from './fallback-reply';
import { plainWords } from './plain-words';

const SYSTEM =
  '你是岚筑 VIRDA Studio 的“vizu”画布助手，服务室内设计师。回答要简洁、明确、专业。用户消息中的图片按附件编号顺序提供，分析图片时必须引用对应编号。你只能用文字建议，不能声称已经创建节点、运行生成、修改画布或完成任务。当前可规划多机位渲染、软装提取、高清放大、方案排版和运行已选节点群组；标记与局部重绘必须等待人工操作。';

/** What a model thinks counts, too. */
const MOST_WORDS = 2400;
const MOST_BEFORE = 9;

const VISION_ATTACHMENT_EDGE = 640;
const VISION_ATTACHMENT_QUALITY = 0.84;
/** Read at the same time. */
const VISION_LOAD_CONCURRENCY = 2;

/** Where an answer belongs: below the question that was asked then. */
interface ReplyPlace extends WordsPlace {
  conversation: string;
  askedAt: number;
}

/** As it is called in questions that lie on the disk, and in the log of what was bought. */
const STEP = 'assistant-reply';
const JOB = 'vizu 对话';

/** An answer that was paid for gets to its question through a crash, too. */
export function startReplies(): void {
  registerWords<ReplyPlace, string>(STEP, {
    job: JOB,
    read: plainWords,
    put({ conversation: id, askedAt }, words) {
      const session = currentSession();
      const to = conversationsOf(session?.scope.project).find((each) => each.id === id);
      if (session && to) putAnswer(session, words, to, askedAt);
    },
  });
}

/**
 * Has a model answer what was said last, which orders nothing, and puts the answer below it. Without a model, there are fixed
 * words. Fails as the model's service does.
 */
export async function reply(session: Session, say: (words: string) => void): Promise<void> {
  const { scope, conversation } = session;
  const { text = '', at: askedAt = 0 } = conversation.messages.at(-1) ?? {};
  const before = conversation.messages.slice(-1 - MOST_BEFORE, -1);
  const target = loadVisionConfig();
  if (!target) {
    putAnswer(session, fallbackReply(text), conversation, askedAt);
    return;
  }
  const { engineId, model } = target;
  const pictures = contextPictures();
  const previews = await readPreviews(pictures, (done) => say(`正在读取画布图片 · ${done}/${pictures.length}`));
  const asked = `${contextText(pictures, previews)}\n\n用户要求：${text}`;
  say('正在理解图片与画布上下文…');
  const place: ReplyPlace = {
    step: STEP,
    conversation: conversation.id,
    askedAt,
    cost: { engineId, model, what: JOB },
  };
  let id = '';
  const asking = askFor<string>(scope, place, (delivery) => {
    id = delivery;
    return chat(engineId, {
      model,
      maxTokens: MOST_WORDS,
      delivery,
      messages: [
        { role: 'system', content: SYSTEM },
        ...before.map(({ role, text: content, pictures: then }) => ({
          role,
          // A number can be that of another picture by now.
          content: then ? `${content}\n（当时的图片：${then}）` : content,
        })),
        { role: 'user', content: [{ type: 'text', text: asked }, ...pictureParts(pictures, previews)] },
      ],
    });
  });
  const words = await lasting({ scope: null, running: 1, job: JOB }, asking);
  putAnswer(session, words, conversation, askedAt);
  // It is kept with its conversation, which no save of the canvas has to take along.
  await request('delivery:stored', id).catch((failure) => console.warn('[copilot] an answer is still kept', failure));
}

/** The pictures as small JPEGs in their order; empty for one that cannot be read. */
async function readPreviews(pictures: readonly CopilotAttachment[], tell: (done: number) => void): Promise<string[]> {
  const previews: string[] = pictures.map(() => '');
  const queue = pictures.entries();
  let done = 0;
  const work = async () => {
    for (const [index, { id, resultIndex }] of queue) {
      const node = nodeById(id);
      const preview = await chatPreviewDataURL(
        node,
        resultIndex,
        VISION_ATTACHMENT_EDGE,
        VISION_ATTACHMENT_QUALITY,
      ).catch(() => '');
      if (/^data:image\//i.test(preview)) previews[index] = preview;
      done += 1;
      tell(done);
    }
  };
  await Promise.all(Array.from({ length: VISION_LOAD_CONCURRENCY }, work));
  return previews;
}

/** The same numbers stand on the chips and before the pictures. */
function contextText(pictures: readonly CopilotAttachment[], previews: readonly string[]): string {
  if (!pictures.length) return '当前没有锁定图片。';
  const lines = pictures.map(({ label, room, resultIndex }, index) =>
    joined(
      `${placeNumber(index)}. ${label}`,
      room,
      `结果版本 ${resultIndex + 1}`,
      !previews[index] && '图片读取失败，未随消息提供',
    ),
  );
  return `当前已锁定图片（编号与后续图片顺序一致）：\n${lines.join('\n')}`;
}

function pictureParts(pictures: readonly CopilotAttachment[], previews: readonly string[]): ChatPart[] {
  return pictures.flatMap(({ label }, index): ChatPart[] => {
    const url = previews[index];
    if (!url) return [];
    return [
      { type: 'text', text: `附件 ${placeNumber(index)}：${label}` },
      { type: 'image_url', image_url: { url } },
    ];
  });
}
