/*
 * Offers a card whose two buttons enlarge the picture that it works on, by two or by four. Buttons
 * and `step` alike hand over to `runInlineUpscale`, which finds that picture, refuses what would
 * be too large and puts the result on the canvas as a node of its own.
 */
import { workOn } from '../../canvas/stage/node-work/node-work';
import { cardButton } from '../card/buttons';
import { MARGIN, PICTURE_WIDTH } from '../card/measures';
import type { Tool } from '../tools';
import { type Factor, runInlineUpscale } from './run-enlarging';

/** Makes pictures larger on this computer. Its cards come from stored projects and templates. */
export const enlargingTool: Tool = {
  kind: 'upscale-local',
  withoutMarks: true,
  label: '工作台工具',
  subtitle: '直接在节点上操作',
  icon: 'upscale',
  layout: { top: 56, rows: 25, tail: 64 },
  read: () => ({}),
  write: () => ({}),
  face(card, y) {
    const button = (factor: Factor, x: number) =>
      cardButton({
        x,
        y,
        width: 92,
        height: 27,
        text: `放大 ${factor}×`,
        isMain: factor === 2,
        isOff: !!workOn(card),
        press: () => runInlineUpscale(card, factor),
      });
    return [
      ...button(2, MARGIN),
      ...button(4, 112),
      { x: 216, y: y + 8, width: PICTURE_WIDTH - 204, height: 13, text: '结果另存节点', tone: 'faint' },
    ];
  },
  // Run without a button, it doubles, as the main button does.
  step: (card) => runInlineUpscale(card, 2),
  makes: 1,
};
