/*
 * Describes the card that repaints areas of a picture: its buttons, how its fields are stored and
 * how its strokes are kept. Strokes go through `drawing`, which reads those of the picture that is
 * shown and gives back changed fields, with the strokes of other pictures still in them. The
 * buttons are built from the card's present state, and the run itself is left to
 * `runInlineInpaint`.
 */
import type { Piece } from '../../canvas/cards/pieces';
import { filled } from '../../canvas/cards/record-fields';
import { beginOrCancel, workOn } from '../../canvas/stage/node-work/node-work';
import { redrawAround } from '../../canvas/stage/scene/redrawing-nodes';
import { isRecord } from '../../contract/plain';
import { buttonRow, cardButton } from '../card/buttons';
import { CARD_WIDTH, MARGIN, PICTURE_WIDTH } from '../card/measures';
import { clearDrawing, dropLastStroke } from '../drawing/drawing';
import type { DrawOp } from '../drawing/shapes';
import { sourceOf } from '../tool-source';
import type { Drawing, Tool } from '../tools';
import {
  areasOf,
  type Inpainting,
  type InpaintNode,
  inpaintModelOf,
  isBeneathMarks,
  storedInpainting,
} from './inpaint-card';
import { showInlineInpaintFeatherMenu, showInlineInpaintModelMenu } from './menus';
import { runInlineInpaint } from './run-inpaint';

/**
 * The first one is what `penOf` falls back to when the card names none of these.
 */
const PENS = [
  ['rect', '框选'],
  ['lasso', '圈选'],
] as const satisfies readonly (readonly [DrawOp['type'], string])[];

const MODEL = { x: CARD_WIDTH - 164, y: 10, width: 152, height: 27 };
const FEATHER = { width: 76, height: 21 };

const drawing: Drawing<Inpainting> = {
  pens: PENS.map(([pen]) => pen),
  isArea: true,
  read: (card) => areasOf(card),
  // When no picture is noted in `vdDrawnOnId`, the one that is shown takes its place. The changed
  // fields are returned, and not written to the card here.
  change(card, change, on = card.vdDrawnOnId || (sourceOf(card)?.vdId ?? card.vdSourceId)) {
    // The `includes` below goes by identity, which works because `areasOf` filters the stored ops
    // without copying them.
    const own = areasOf(card, on);
    // From now on, those of earlier versions need to say themselves of which picture they are.
    const others = card.vdInlineOps.flatMap((op) => (own.includes(op) ? [] : { ...op, of: op.of || card.vdDrawnOnId }));
    const ops = change(own, on);
    // Beneath marks, a change on 'hall' leaves the ops of 'room' among `others` and stamps its own
    // with 'hall'. Elsewhere they stay as `change` gives them.
    const drawn = isBeneathMarks(card, on) ? ops.map((op) => ({ ...op, of: on })) : ops;
    return { vdInlineOps: [...others, ...drawn], vdDrawnOnId: ops.length > 0 ? on : '' };
  },
};

/** The user draws around what is to be repainted in a picture, and says what it is to become. */
export const inpaintTool: Tool<Inpainting> = {
  kind: 'inpaint',
  label: '局部重绘',
  subtitle: '框选 / 圈选 / 魔术棒',
  icon: 'inpaint',
  offered: { island: { section: 'edit', before: 'mark' }, next: { before: 'mark' } },
  layout: { top: 56, rows: 25, tail: 47 },
  withoutMarks: true,
  read: storedInpainting,
  // The feather is written outright, even when it is 0, because a record without one is read back
  // as 5.
  write: ({ vdInlineOps, vdInpaintEngine, vdInpaintModel, vdInpaintFeather }) => ({
    inlineOps: vdInlineOps,
    ...filled({ inpaintEngine: vdInpaintEngine, model: vdInpaintModel }),
    feather: vdInpaintFeather,
  }),
  // Works on the stored record, whose fields can have any shape, hence the checks. `of` names a
  // picture node: with the old id, `areasOf` would not find the areas on the copied picture.
  remapIds: ({ inlineOps }, newId) =>
    filled({
      inlineOps:
        Array.isArray(inlineOps) && inlineOps.map((op) => (isRecord(op) && op.of ? { ...op, of: newId(op.of) } : op)),
    }),
  headWidth: CARD_WIDTH - 220,
  face: (card, y) => [...modelButton(card), ...areaButtons(card, y), ...featherButton(card)],
  footerWidth: PICTURE_WIDTH - FEATHER.width - 8,
  footer: (card) => `当前：${PENS.find(([pen]) => pen === penOf(card))?.[1]} · 魔术棒请双击放大`,
  drawing,
  engine: (card) => inpaintModelOf(card)?.engineId ?? '',
  awaits: () => '请先完成局部选区',
};

function penOf({ vdInlineTool }: InpaintNode): DrawOp['type'] {
  return PENS.find(([pen]) => pen === vdInlineTool)?.[0] ?? PENS[0][0];
}

function modelButton(card: InpaintNode): Piece[] {
  // The menu opens 4 below the button, at 10 + 27 + 4 = 41.
  const press = () => showInlineInpaintModelMenu(card, { x: MODEL.x, y: MODEL.y + MODEL.height + 4 });
  return cardButton({ ...MODEL, text: `${inpaintModelOf(card)?.alias ?? '选择模型'} ▾`, press });
}

function featherButton(card: InpaintNode): Piece[] {
  const at = { x: CARD_WIDTH - MARGIN - FEATHER.width, y: card.height() - 28 };
  const press = () => showInlineInpaintFeatherMenu(card, { x: at.x, y: at.y + FEATHER.height + 4 });
  return cardButton({ ...at, ...FEATHER, text: `边缘 ${card.vdInpaintFeather} ▾`, press });
}

/**
 * While the card is at work its main button cancels, and stays usable even if the source has gone;
 * otherwise it needs a source. Undo and clear go by the areas of the picture that is shown, so
 * they can be off while another picture still has some.
 */
function areaButtons(card: InpaintNode, y: number): Piece[] {
  const isEmpty = areasOf(card).length === 0;
  const isBusy = !!workOn(card);
  const pens = PENS.map(([pen, text]) => ({
    text,
    isOn: pen === penOf(card),
    press: () =>
      redrawAround([card], () => {
        card.vdInlineTool = pen;
        card.vdModeText = '';
      }),
  }));
  return [
    ...buttonRow({ x: MARGIN, y, width: 61, height: 25, gap: 8 }, [
      ...pens,
      { text: '撤销', isOff: isEmpty, press: () => dropLastStroke(card, drawing as Drawing) },
      { text: '清空', isOff: isEmpty, press: () => clearDrawing(card, drawing as Drawing) },
    ]),
    ...cardButton({
      x: 288,
      y,
      width: 130,
      height: 25,
      text: isBusy ? '取消重绘' : '生成重绘',
      isMain: !isBusy,
      isOff: !isBusy && !sourceOf(card),
      press: () => beginOrCancel(card, () => runInlineInpaint(card)),
    }),
  ];
}
