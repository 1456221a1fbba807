/*
 * Builds the two tools whose cards hold words about a picture, both from one recipe: each
 * definition gives its texts and where it is offered, and the shared function adds layout,
 * storage, drawing and the run step. A press on the main button goes through beginOrCancel to
 * runInlineChat, and the face is drawn from the card's work state, its last failure and its last
 * answer.
 */
import { SMALL_TEXT } from '../../canvas/cards/pieces';
import { filled, text } from '../../canvas/cards/record-fields';
import { beginOrCancel, workOn } from '../../canvas/stage/node-work/node-work';
import { newCount, outcomeOf } from '../../canvas/stage/node-work/work-outcome';
import { cardButton } from '../card/buttons';
import { MARGIN, PICTURE_WIDTH } from '../card/measures';
import { BY_HAND, type Tool } from '../tools';
import type { AnswerFields } from './answer-node';
import { copyInlineResult } from './copying';
import { runInlineChat } from './run-inline-chat';

/** A model writes down how the picture could be asked for. */
export const reverseTool = answerTool({
  kind: 'reverse',
  label: '反推提示词',
  subtitle: '分析图片生成提示词',
  icon: 'reverse',
  offered: { island: { section: 'edit' }, next: { before: 'panorama' } },
  ask: '分析图片',
  invitation: '点「分析图片」反推提示词',
});

/** A model answers a question about the picture. */
export const chatTool = answerTool({
  kind: 'chat',
  label: '对话模式',
  subtitle: '围绕图片继续讨论',
  icon: 'chat',
  offered: { label: '对话' },
  ask: '快捷提问',
  invitation: '点「快捷提问」围绕这张图讨论',
});

interface Answering extends Pick<Tool, 'kind' | 'label' | 'subtitle' | 'icon' | 'offered'> {
  /** On the button that asks. */
  ask: string;
  /** In the place of the answer, until there is one. */
  invitation: string;
}

function answerTool({ ask, invitation, ...tool }: Answering): Tool<AnswerFields> {
  return {
    ...tool,
    layout: { top: 56, rows: 25, tail: 140 },
    read: ({ result }) => ({ vdToolResult: text(result) ?? '', vdFailedAnswer: '' }),
    write: ({ vdToolResult }) => filled({ result: vdToolResult }),
    saysOnFace: true,
    face(card, y) {
      const isBusy = !!workOn(card);
      const { vdToolResult, vdFailedAnswer } = card;
      // Work in progress hides a failure, and a failure hides the last answer without erasing it:
      // the words stay in vdToolResult.
      const said = isBusy ? '处理中…' : vdFailedAnswer ? `请求失败：${vdFailedAnswer}` : vdToolResult;
      const press = () => beginOrCancel(card, () => runInlineChat(card));
      // The buttons are 25 high, so 33 leaves a gap of 8 below them; the box ends one MARGIN above
      // the card's lower edge.
      const box = { x: MARGIN, y: y + 33, width: PICTURE_WIDTH, height: card.height() - MARGIN - y - 33 };
      return [
        ...cardButton({ x: MARGIN, y, width: 92, height: 25, text: isBusy ? '取消' : ask, isMain: !isBusy, press }),
        ...cardButton({ x: 112, y, width: 60, height: 25, text: '复制', press: () => copyInlineResult(card) }),
        { ...box, radius: 7, fill: 'raised', stroke: 'line' },
        {
          x: box.x + 8,
          y: box.y + 8,
          width: box.width - 16,
          height: box.height - 16,
          text: said || invitation,
          size: SMALL_TEXT,
          lineHeight: 1.45,
          tone: isBusy || !said ? 'faint' : vdFailedAnswer ? 'danger' : 'text',
        },
      ];
    },
    // An answer of nothing but blanks counts as none, so such a card still gives BY_HAND.
    awaits: ({ vdToolResult }) => (vdToolResult.trim() ? '' : BY_HAND),
    step: async ({ vdId }) => outcomeOf({ ...newCount(), made: [vdId] }, '工具结果已存在'),
  };
}
