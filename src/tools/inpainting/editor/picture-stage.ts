import type { Point } from '../../../canvas/stage/view/view';
import { clamp } from '../../../contract/numbers';
import { MARK_RED } from '../../drawing/painting';
import { type Area, type Selected, selectionOf, tintOf } from './areas';
import { sameColourAround } from './wand';

/** What the pointer selects with. */
export type AreaTool = 'rect' | 'lasso' | 'wand';

interface PictureStage {
  show(selected: Selected): void;
}

interface Hand {
  tool(): AreaTool;
  /** Of the wand, from 0 to 100. */
  tolerance(): number;
  /** Something has been selected. */
  take(area: Area): void;
}

const TINT = 0.48;
const DRAFT = 0.28;

/** A press that has moved no further, in pixels of the picture, is none. */
const LEAST = 2;

/** Shows a picture in which the pointer selects areas. */
export function openPictureStage(stage: HTMLElement, picture: HTMLCanvasElement, hand: Hand): PictureStage {
  const { width, height } = picture;
  const cover = Object.assign(document.createElement('canvas'), { width, height, className: 'inpaint-cover' });
  const pen = cover.getContext('2d');
  const pixels = picture.getContext('2d')?.getImageData(0, 0, width, height);
  if (!pen || !pixels) throw new Error('图片解码失败');
  stage.append(picture, cover);
  let tint: OffscreenCanvas | null = null;
  let draft: Point[] = [];

  const draw = () => {
    pen.clearRect(0, 0, width, height);
    if (tint) {
      pen.globalAlpha = TINT;
      pen.drawImage(tint, 0, 0);
    }
    if (!draft.length) return;
    Object.assign(pen, { fillStyle: MARK_RED, strokeStyle: MARK_RED, lineWidth: Math.max(2, width / 600) });
    pen.beginPath();
    for (const { x, y } of draft) pen.lineTo(x, y);
    if (hand.tool() === 'rect') pen.closePath();
    pen.globalAlpha = DRAFT;
    pen.fill();
    pen.globalAlpha = 1;
    pen.stroke();
  };

  const pointOf = ({ clientX, clientY }: PointerEvent): Point => {
    const box = cover.getBoundingClientRect();
    return {
      x: clamp(((clientX - box.left) * width) / box.width, 0, width),
      y: clamp(((clientY - box.top) * height) / box.height, 0, height),
    };
  };

  cover.addEventListener('pointerdown', (press) => {
    if (press.button !== 0) return;
    const start = pointOf(press);
    const tool = hand.tool();
    if (tool === 'wand') {
      const runs = sameColourAround(pixels, start, hand.tolerance());
      if (runs.length) hand.take(runs);
      return;
    }
    const path = [start];
    cover.setPointerCapture(press.pointerId);
    const here = new AbortController();
    cover.addEventListener(
      'pointermove',
      (event) => {
        for (const each of event.getCoalescedEvents()) path.push(pointOf(each));
        const end = pointOf(event);
        draft = tool === 'rect' ? [start, { x: end.x, y: start.y }, end, { x: start.x, y: end.y }] : path;
        draw();
      },
      here,
    );
    const finish = () => {
      here.abort();
      const area = draft;
      draft = [];
      const hasMoved = area.some(({ x, y }) => Math.abs(x - start.x) + Math.abs(y - start.y) > LEAST);
      if (hasMoved) hand.take(area);
      else draw();
    };
    for (const end of ['pointerup', 'pointercancel'] as const) cover.addEventListener(end, finish, here);
  });

  return {
    show(selected) {
      tint = selected.areas.length ? tintOf(selectionOf(selected, picture)) : null;
      draw();
    },
  };
}
