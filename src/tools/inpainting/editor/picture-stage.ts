import type { Point } from '../../../canvas/stage/view/view';
import { clamp } from '../../../contract/numbers';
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

const SVG = 'http://www.w3.org/2000/svg';

/** A press that has moved no further, in pixels of the picture, is none. */
const LEAST = 2;

/** Shows a picture in which the pointer selects areas. */
export function openPictureStage(stage: HTMLElement, picture: HTMLCanvasElement, hand: Hand): PictureStage {
  const { width, height } = picture;
  const cover = Object.assign(document.createElement('canvas'), { width, height });
  const pen = cover.getContext('2d');
  const pixels = picture.getContext('2d')?.getImageData(0, 0, width, height);
  if (!pen || !pixels) throw new Error('图片解码失败');
  picture.className = 'inpaint-sheet';
  cover.className = 'inpaint-sheet selected';
  stage.append(picture, cover);
  const draft = openDraft(stage, cover);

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
    let area: Point[] = [];
    const here = new AbortController();
    // Wherever the pointer goes, it draws on.
    addEventListener(
      'pointermove',
      (event) => {
        const steps = event.getCoalescedEvents();
        for (const each of steps.length ? steps : [event]) path.push(pointOf(each));
        const end = pointOf(event);
        area = tool === 'rect' ? [start, { x: end.x, y: start.y }, end, { x: start.x, y: end.y }] : path;
        draft.show(area);
      },
      here,
    );
    const finish = () => {
      here.abort();
      draft.show([]);
      const hasMoved = area.some(({ x, y }) => Math.abs(x - start.x) + Math.abs(y - start.y) > LEAST);
      if (hasMoved) hand.take(area);
    };
    for (const end of ['pointerup', 'pointercancel'] as const) addEventListener(end, finish, here);
  });

  return {
    show(selected) {
      pen.clearRect(0, 0, width, height);
      if (selected.areas.length) pen.drawImage(tintOf(selectionOf(selected, picture)), 0, 0);
    },
  };
}

/** The outline that is being drawn lies over the picture by itself, which need not be painted anew with each move. */
function openDraft(stage: HTMLElement, sheet: HTMLCanvasElement): { show(outline: readonly Point[]): void } {
  const draft = document.createElementNS(SVG, 'svg');
  const path = document.createElementNS(SVG, 'path');
  draft.setAttribute('class', 'inpaint-draft');
  draft.setAttribute('viewBox', `0 0 ${sheet.width} ${sheet.height}`);
  draft.append(path);
  stage.append(draft);
  return {
    show(outline) {
      const { offsetLeft: left, offsetTop: top, offsetWidth: width, offsetHeight: height } = sheet;
      Object.assign(draft.style, { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` });
      path.setAttribute('d', outline.length ? `M${outline.map(({ x, y }) => `${x} ${y}`).join('L')}Z` : '');
    },
  };
}
