import type Konva from 'konva';
import { transformer } from '../../stage/stage';
import { zoom } from '../../stage/view/view';

/** A handle is small to see and easy to catch: from its middle so far outwards, and so far over the selection. */
const OUTWARDS = 12;
const INWARDS = 5;

/**
 * A selection that is seen smaller has one handle, so far outside: more would cover it, and nobody could drag it any more.
 */
const SMALL = 32;
const OUTSIDE = 6;

/** No picture is made smaller than this, in world units. */
const SMALLEST = 24;

/** Makes the selection's corner handles easy to catch, and never in the way. */
export function startHandles(): void {
  const handles = transformer();
  for (const handle of handles.find<Konva.Rect>('._anchor')) {
    const left = handle.hasName('top-left') || handle.hasName('bottom-left') ? OUTWARDS : INWARDS;
    const top = handle.hasName('top-left') || handle.hasName('top-right') ? OUTWARDS : INWARDS;
    handle.hitFunc((context) => {
      context.beginPath();
      context.rect(handle.width() / 2 - left, handle.height() / 2 - top, OUTWARDS + INWARDS, OUTWARDS + INWARDS);
      context.fillShape(handle);
    });
  }
  handles.anchorStyleFunc((handle: Konva.Rect) => {
    if (Math.min(handles.width(), handles.height()) >= SMALL) return;
    if (handle.hasName('bottom-right')) handle.offset({ x: handle.offsetX() - OUTSIDE, y: handle.offsetY() - OUTSIDE });
    else handle.hide();
  });
  handles.boundBoxFunc((before, wanted) => {
    const isSmaller = Math.abs(wanted.width) < Math.abs(before.width);
    const shorter = Math.min(Math.abs(wanted.width), Math.abs(wanted.height));
    return isSmaller && shorter < SMALLEST * zoom() ? before : wanted;
  });
}
