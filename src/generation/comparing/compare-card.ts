import Konva from 'konva';
import { buildCard, cardRecord } from '../../canvas/cards/card';
import { paintPieces } from '../../canvas/cards/paint-pieces';
import { filled } from '../../canvas/cards/record-fields';
import { keepStored } from '../../canvas/cards/stored-record';
import { colorOf } from '../../canvas/cards/tones';
import { type PicturePlace, putPicture, shapeOnCard } from '../../canvas/stage/textures/card-pictures';
import type { NodeRecord } from '../../contract/canvas-state';
import { COMPARE_IMG_H, type CompareNode, comparedOf, compareFooterText, compareWidth } from './compare-node';

const HANDLE = 14;

/** Makes the card of a comparison, and puts it on the canvas. */
export function buildCompareGroup(record: NodeRecord): CompareNode {
  const card = buildCard(record, {
    width: compareWidth(record),
    height: COMPARE_IMG_H,
    fields: { vdCompare: comparedOf(record) },
    face: () => [],
  });
  // What the one shows goes on in the other where the line parts them.
  putPicture(card, { ...placeOf(card, 'ref'), cutTo: () => shapeOnCard(generated) });
  const generated = putPicture(card, placeOf(card, 'gen'));
  card.add(new Konva.Shape({ listening: false, sceneFunc: (context) => drawSplit(context._context, card) }));
  keepStored(card, record, describeCompare(card));
  return card;
}

export function describeCompare(card: CompareNode): NodeRecord {
  const { split, refLinkHidden, genLinkHidden, refTurned, genTurned, refBefore, genBefore, ...compared } =
    card.vdCompare;
  return {
    ...cardRecord(card),
    w: card.width(),
    h: COMPARE_IMG_H,
    split,
    ...compared,
    ...filled({ refLinkHidden, genLinkHidden, refTurned, genTurned, refBefore, genBefore }),
  };
}

/** Whether a point of the card, in its own units, lies on the line that parts the pictures, or on its handle. */
export function isOnSplit(card: CompareNode, { x, y }: { x: number; y: number }): boolean {
  const from = Math.abs(x - card.vdCompare.split * card.width());
  return from <= 5 || Math.hypot(from, y - COMPARE_IMG_H / 2) <= HANDLE;
}

/** Both pictures fill the card, and each is seen on its own side of the line. */
function placeOf(card: CompareNode, side: 'ref' | 'gen'): PicturePlace {
  const whole = { x: 0, y: 0, width: card.width(), height: COMPARE_IMG_H };
  const { vdCompare } = card;
  const at = () => vdCompare.split * whole.width;
  return {
    ...whole,
    fit: 'cover',
    cornerRadius: 12,
    shows: () => ({ nodeId: vdCompare[`${side}Id`], src: vdCompare[`${side}Src`], turned: vdCompare[`${side}Turned`] }),
    keep({ src, turned }) {
      vdCompare[`${side}Src`] = src;
      vdCompare[`${side}Turned`] = turned;
    },
    seen: () => (side === 'ref' ? { ...whole, width: at() } : { ...whole, x: at(), width: whole.width - at() }),
  };
}

function drawSplit(pen: CanvasRenderingContext2D, card: CompareNode): void {
  const box = { x: 0, y: 0, width: card.width(), height: COMPARE_IMG_H };
  const at = card.vdCompare.split * box.width;
  pen.save();
  pen.beginPath();
  pen.roundRect(0, 0, box.width, box.height, 12);
  pen.clip();
  // A light line is not seen on a light wall, nor a dark one on dark wood.
  Object.assign(pen, { fillStyle: colorOf('panel'), globalAlpha: 0.4 }).fillRect(at - 2, 0, 4, box.height);
  Object.assign(pen, { fillStyle: colorOf('accent'), globalAlpha: 1 }).fillRect(at - 1, 0, 2, box.height);
  pen.restore();
  drawHandle(pen, at, box.height / 2);
  const { a, b } = pen.getTransform();
  const footer = { x: 10, y: box.height - 27, width: box.width - 20, height: 17 };
  paintPieces(
    pen,
    [
      { ...footer, radius: 5, fill: 'rgba(0, 0, 0, 0.42)' },
      {
        ...footer,
        x: 16,
        y: footer.y + 3,
        width: box.width - 32,
        height: 12,
        text: compareFooterText(card.vdCompare),
        tone: '#ffffff',
        align: 'center',
      },
    ],
    Math.hypot(a, b),
  );
}

function drawHandle(pen: CanvasRenderingContext2D, x: number, y: number): void {
  pen.beginPath();
  pen.arc(x, y, HANDLE, 0, 2 * Math.PI);
  pen.fillStyle = colorOf('accent');
  pen.fill();
  Object.assign(pen, { strokeStyle: colorOf('panel'), lineWidth: 2 });
  pen.stroke();
  // Arrows to both sides, which need no typeface.
  Object.assign(pen, { strokeStyle: colorOf('accent-ink'), lineWidth: 1.6, lineCap: 'round', lineJoin: 'round' });
  pen.beginPath();
  for (const side of [-1, 1]) {
    pen.moveTo(x + side * 3.5, y - 3.5);
    pen.lineTo(x + side * 7, y);
    pen.lineTo(x + side * 3.5, y + 3.5);
  }
  pen.moveTo(x - 7, y);
  pen.lineTo(x + 7, y);
  pen.stroke();
}
