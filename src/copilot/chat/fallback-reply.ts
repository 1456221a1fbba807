/*
 * Answers from fixed texts by the first group of keywords found in the question; only the last
 * group looks at the conversation's pictures.
 */
import { SET_UP_VISION } from '../../providers/vision';
import { numberedPictures } from '../context/image-context';

/** What is answered without a model. */
export function fallbackReply(text: string): string {
  if (/整理|排版/.test(text)) {
    return '我可以整理当前画布，但这一能力将在后续阶段接入。现在可先使用快捷键 F，或在画布中选中节点后使用自动整理。';
  }
  if (/检查|完整/.test(text)) {
    return '请先选中需要检查的工作流节点。当前可以运行多机位渲染、软装提取、高清放大、方案排版和已选节点群组，并会在人工确认节点前暂停。';
  }
  // The order decides: `检查节点` has matched `检查` above and does not get here.
  if (/节点|解释/.test(text)) {
    const names = numberedPictures();
    return names.length
      ? `当前上下文包含 ${names.length} 张图片：${names.join('、')}。`
      : '当前没有锁定图片。请在画布选中图片，或从“＋”菜单添加。';
  }
  return `还没有配置对话模型，这个问题我回答不了。请在 设置 → 引擎 ${SET_UP_VISION} 的视觉模型与 API Key。当前可以把选中图片规划为多机位渲染、软装提取、高清放大或方案排版工作流，也可以直接运行已选中的节点群组。`;
}
