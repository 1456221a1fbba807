/*
 * Turns what the pointer does on a picture into areas, and shows a selection in red above it. A
 * drag is drawn as a draft and handed to `hand.take` at its end; the wand hands over its area at
 * the press. No selection is stored here: the caller has to answer with `show`, or the red stays
 * as it was.
 */
import type { Point } from '../../../canvas/stage/view/view';
import { followHand, hasMoved } from '../../workbench/hand';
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

/** Shows a picture in which the pointer selects areas. */
export function openPictureStage(stage: HTMLElement, picture: HTMLCanvasElement, hand: Hand): PictureStage {
  const { width, height } = picture;
  const cover = Object.assign(document.createElement('canvas'), { width, height });
  const pen = cover.getContext('2d');
  // Read once, when the stage opens: from then on the wand compares colours with these pixels.
  const pixels = picture.getContext('2d')?.getImageData(0, 0, width, height);
  if (!pen || !pixels) throw new Error('图片解码失败');
  picture.className = 'editor-sheet';
  cover.className = 'editor-sheet inpaint-selected';
  stage.append(picture, cover);
  const draft = openDraft(stage, cover);

  // For a rectangle only the first and the last point count: (10, 20) and (50, 60) give (10, 20),
  // (50, 20), (50, 60) and (10, 60).
  const areaOf = (path: readonly Point[]): Point[] => {
    const [start, end] = [path[0], path.at(-1)];
    if (hand.tool() !== 'rect' || !start || !end) return [...path];
    return [start, { x: end.x, y: start.y }, end, { x: start.x, y: end.y }];
  };
  followHand(cover, {
    begin(at) {
      if (hand.tool() !== 'wand') return true;
      const runs = sameColourAround(pixels, at, hand.tolerance());
      // No runs come back when the press lies outside the pixels; taking them would add an empty
      // step to the caller's history.
      if (runs.length) hand.take(runs);
      return false;
    },
    move: (path) => draft.show(areaOf(path)),
    end(path) {
      draft.show([]);
      const area = areaOf(path);
      if (hasMoved(area)) hand.take(area);
    },
  });

  return {
    show(selected) {
      pen.clearRect(0, 0, width, height);
      // Without areas, an inverted selection would turn the whole picture red.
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
      // Measured at each call, as the size on the screen can change. The view box scales pixels of
      // the picture to it.
      const { offsetLeft: left, offsetTop: top, offsetWidth: width, offsetHeight: height } = sheet;
      Object.assign(draft.style, { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` });
      path.setAttribute('d', outline.length ? `M${outline.map(({ x, y }) => `${x} ${y}`).join('L')}Z` : '');
    },
  };
}
