/*
 * Builds the messages that ask a vision model for furnishing: a fixed system text with the JSON
 * fields, then one user message with the task and the pictures.
 */
import type { ChatMessage } from '../../../tools/asking/vision-question';

const SYSTEM = [
  '你是室内设计软装提取与选品助手。只提取清晰可见、可采购的软装。',
  '必须只返回 JSON 数组，每项字段为 name、category、qty、image、box、material、color、note；不要 Markdown，不要解释。',
  'image 是效果图序号（从 1 开始），box 是归一化坐标 [x1,y1,x2,y2]，取值 0 到 1。',
  '类别使用：家具、灯具、地毯、窗帘、装饰、其他。',
].join('');

const TASK = [
  '按空间整理软装清单。同一件物品在多张图中重复出现时只保留一项，数量取画面中可见的最大值；',
  '不同材质、颜色或明显不同款式的物品分别列出。不要臆造品牌、价格或链接。只返回 JSON 数组。',
  '每项额外返回 image（图片序号，从 1 开始）、box（该物品在图中的归一化框 [x1,y1,x2,y2]，取值 0 到 1）、',
  'material（主要材质）、color（主要颜色）和 note（可见款式或定制特点）。box 只框住单个物品，便于后续以图搜同款。',
].join('');

const SHORTER = '最多输出 30 项，优先主要家具、灯具、地毯、窗帘和装饰，名称尽量简短。';

/** Asks what can be bought of what is seen in renderings; `isShort` after an answer that was too long. */
export function furnishingQuestion(pictures: readonly string[], isShort = false): ChatMessage[] {
  const text = `共同分析以下 ${pictures.length} 张室内效果图，${TASK}${isShort ? SHORTER : ''}`;
  // Each picture follows a text with its number from 1, so that the `image` of an answer can be
  // traced back to its place in `pictures`.
  const shown = pictures.flatMap((url, place) => [
    { type: 'text' as const, text: `效果图 ${place + 1}` },
    { type: 'image_url' as const, image_url: { url } },
  ]);
  return [
    { role: 'system', content: SYSTEM },
    { role: 'user', content: [{ type: 'text', text }, ...shown] },
  ];
}
