import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { mediaOutputCacheKey, mediaOutputDataURL, takeOriginal } from '../../canvas/stage/media/outputs';
import { failureText } from '../../contract/plain';
import { EngineError } from '../../providers/engine-error';
import { shrinkDataUrlForUpload } from '../../providers/pictures/upload';
import type { chat } from '../../providers/requests/chat';
import { SET_UP_VISION } from '../../providers/vision';

export type ChatMessage = Parameters<typeof chat>[1]['messages'][number];

/** The most pixels on the longer side of a picture that is asked about. */
const EDGE = 1536;

export const NO_VISION_MODEL = `请先在 设置 → 引擎 ${SET_UP_VISION} 的视觉模型与 API Key`;

/** A node's picture as the user sees it now, small enough for a question. Fails when it cannot be read. */
export function pictureForQuestion(node: CanvasNode): Promise<string> {
  const reading = readPicture(node);
  // Whoever sends it hears of a failure, and it may never be sent.
  reading.catch(() => {});
  return reading;
}

async function readPicture(node: CanvasNode, original = async () => ''): Promise<string> {
  const picture = (await original().catch(() => '')) || (await mediaOutputDataURL(node, EDGE).catch(() => ''));
  if (!picture) throw new Error('来源图片不可用');
  return shrinkDataUrlForUpload(picture, EDGE);
}

/** A picture that the user talks about. */
export interface TalkedAbout {
  nodeId: string;
  /** What it is known by. */
  key: string;
  /** As for any question. */
  read(): Promise<string>;
}

/** Takes a node's picture as the user sees it now: it is read with the first question, which can be long in coming. */
export function takeToTalkAbout(node: CanvasNode): TalkedAbout {
  const original = takeOriginal(node, EDGE);
  return { nodeId: node.vdId, key: mediaOutputCacheKey(node), read: () => readPicture(node, original) };
}

/** What the user says, with the picture that it is about, if there is one. */
export function userMessage(text: string, picture?: string): ChatMessage {
  if (!picture) return { role: 'user', content: text };
  return {
    role: 'user',
    content: [
      { type: 'text', text },
      { type: 'image_url', image_url: { url: picture } },
    ],
  };
}

/** Why there is no answer, for the user. */
export function whyUnanswered(failure: unknown): string {
  const kind = failure instanceof EngineError && failure.failure;
  if (kind === 'unreachable') return '无法连接视觉模型接口，请检查 Base URL、网络/代理和 API Key';
  // The model goes on with its answer, which nobody gets.
  if (kind === 'time-out') return `${failureText(failure)}。问题已经送到，可能已计费；可以稍后再问，或换一个更快的模型`;
  return failureText(failure);
}
