/*
 * Builds the canvas node of a card from its record and turns it back into a record. With one
 * result the picture fills the card; with several it leaves room below for a row of thumbnails and
 * a label. The frames of that row are pieces that take presses, while the thumbnails are painted
 * by a shape of their own, and frameAt gives both the same place.
 */
import Konva from 'konva';
import { buildCard, cardRecord } from '../../canvas/cards/card';
import { coverPicture } from '../../canvas/cards/cover-picture';
import type { Piece } from '../../canvas/cards/pieces';
import { filled } from '../../canvas/cards/record-fields';
import { smallPicture } from '../../canvas/cards/small-pictures';
import { keepStored } from '../../canvas/cards/stored-record';
import { NODE_CARD_H } from '../../canvas/stage/constants';
import { pictureSize } from '../../canvas/stage/media/pictures';
import type { NodeRecord } from '../../contract/canvas-state';
import { showResult } from './show-result';
import { type VariantNode, variantFields, variantWidth } from './variant-node';

const FRAME = { width: 44, height: 30 };
/**
 * A frame's width of 44 and a gap of 8.
 */
const STEP = 52;

/** Makes the card of some results, and puts it on the canvas. */
export function rebuildVariant(record: NodeRecord): VariantNode {
  const card = buildCard(record, {
    width: variantWidth(record),
    height: NODE_CARD_H,
    fields: variantFields(record),
    face,
  });
  const { width, height } = card.size();
  const isRow = card.vdResults.length > 1;
  const whole = { x: 0, y: 0, width, height, cornerRadius: 11 };
  // At a height of 408 the picture ends at 344, the frames reach from 350 to 380, and the label
  // starts at 386. A change to one of these offsets has to fit the others.
  coverPicture(card, isRow ? { x: 10, y: 10, width: width - 20, height: height - 74, cornerRadius: 6 } : whole);
  // Does not listen, so that presses reach the frames. It reads the results at each drawing, not
  // once when the card is built.
  if (isRow) card.add(new Konva.Shape({ listening: false, sceneFunc: (context) => drawRow(context._context, card) }));
  keepStored(card, record, describeVariant(card));
  return card;
}

/**
 * The keys must be those that variantFields reads, or a value is lost on the next load. Both
 * keepStored and the kind's `write` get this description.
 */
export function describeVariant(card: VariantNode): NodeRecord {
  return {
    ...cardRecord(card),
    vdW: card.width(),
    vdH: NODE_CARD_H,
    results: card.vdResults,
    cur: card.vdCur,
    recipe: card.vdRecipe,
    engine: card.vdEngine,
    styleName: card.vdStyleName,
    time: card.vdTime,
    source: card.vdSourceId,
    ...filled({
      runId: card.vdRunId,
      favorite: card.vdFavorite,
      room: card.vdRoom,
      refVersion: card.vdRefVersion,
      refId: card.vdRefId,
      lineHidden: card.vdLineHidden,
    }),
  };
}

/** With several results, a row of them below the one that is shown. */
function face(card: VariantNode): Piece[] {
  const { vdResults, vdCur, vdStyleName } = card;
  if (vdResults.length < 2) return [];
  const { width, height } = card.size();
  const frames = vdResults.map(
    (_, place): Piece => ({
      ...frameAt(card, place),
      radius: 4,
      stroke: place === vdCur ? 'accent' : 'line',
      strokeWidth: place === vdCur ? 1.5 : 1,
      press: () => showResult(card, place),
    }),
  );
  const label = `${vdStyleName} · ${vdResults.length} 张 · 点击缩略图切换 / 双击查看大图`;
  return [...frames, { x: 12, y: height - 22, width: width - 24, height: 13, text: label, tone: 'faint' }];
}

function frameAt(card: VariantNode, place: number) {
  return { x: 12 + place * STEP, y: card.height() - 58, ...FRAME };
}

function drawRow(pen: CanvasRenderingContext2D, card: VariantNode): void {
  for (const [place, src] of card.vdResults.entries()) {
    // A thumbnail that is not there yet leaves its frame empty, and the others keep their places.
    const picture = smallPicture(card, src);
    if (!picture) continue;
    const frame = frameAt(card, place);
    const size = pictureSize(picture);
    // Fits the whole picture with at least 2 pixels to spare on each side. One of 60×40 gets
    // min(40/60, 26/40) = 0.65, so it is drawn 39×26.
    const scale = Math.min((FRAME.width - 4) / size.width, (FRAME.height - 4) / size.height);
    const [width, height] = [size.width * scale, size.height * scale];
    const [x, y] = [frame.x + (FRAME.width - width) / 2, frame.y + (FRAME.height - height) / 2];
    pen.drawImage(picture, x, y, width, height);
  }
}
