import { drawTurned, turnedSize } from '../../canvas/stage/media/decoding/baking';
import { decodeAtLeast } from '../../canvas/stage/media/decoding/decode';
import type { MediaTransform } from '../../canvas/stage/media/pictures';
import type { Box } from '../../canvas/stage/view/box';
import { asDataURL, emptyCanvas } from '../../shell/workers/off-screen';
import { serveJobs } from '../../shell/workers/serve-jobs';
import { changedPart, repaintedBox, softArea, stretchEdges } from './area';
import { type Frame, pictureWithin } from './frame';

/** A picture as the user sees it, with the area in it that is to be repainted. */
interface Marked {
  /** Of its original. */
  address: string;
  turned: MediaTransform;
  mask: string;
  frame: Frame;
}

/** What an engine is sent, as data URLs of one size. */
interface SentEdit {
  picture: string;
  /** Opaque where the picture stays, or empty. */
  mask: string;
  /** The picture with the area in red, or empty. */
  marked: string;
}

const RED = '#ff3b30';
const TINT = 0.42;

const jobs = {
  /** Null when nothing is to be repainted. */
  async frame({ address, turned, mask, frame, hasMask }: Marked & { hasMask: boolean }): Promise<SentEdit | null> {
    const area = await decode(mask);
    if (!repaintedBox(area)) return null;
    const { drawable, full } = await decodeAtLeast(address, Math.max(frame.picture.width, frame.picture.height));
    const { canvas, context } = emptyCanvas(frame);
    context.fillStyle = '#ffffff';
    context.fillRect(0, 0, frame.width, frame.height);
    drawTurned(context, drawable, full, turned, frame.picture);
    drawable.close();
    mirrorAround(context, frame.picture);

    const kept = emptyCanvas(frame);
    const { x, y, width, height } = frame.picture;
    kept.context.drawImage(area, x, y, width, height);
    area.close();
    stretchEdges(kept.context, frame.picture);
    // The service wants both in one format.
    if (hasMask) return { picture: await encode(canvas, 'png'), mask: await encode(kept.canvas, 'png'), marked: '' };

    const picture = await encode(canvas, 'jpeg');
    const tint = emptyCanvas(frame);
    tint.context.fillStyle = RED;
    tint.context.fillRect(0, 0, frame.width, frame.height);
    tint.context.globalCompositeOperation = 'destination-out';
    tint.context.drawImage(kept.canvas, 0, 0);
    context.globalAlpha = TINT;
    context.drawImage(tint.canvas, 0, 0);
    return { picture, mask: '', marked: await encode(canvas, 'jpeg') };
  },

  /** The picture with the area from what an engine has made of it. No other pixel changes. */
  async composite({
    address,
    turned,
    mask,
    frame,
    made,
    feather,
  }: Marked & { made: string; feather: number }): Promise<Blob> {
    const [{ drawable, full }, answer, area] = await Promise.all([
      decodeAtLeast(address, Number.POSITIVE_INFINITY),
      decode(made),
      decode(mask),
    ]);
    const seen = turnedSize(full, turned.rotation);
    const picture = { width: Math.round(seen.width), height: Math.round(seen.height) };
    const { canvas, context } = emptyCanvas(picture);
    drawTurned(context, drawable, full, turned, { x: 0, y: 0, ...picture });
    drawable.close();
    const part = changedPart(area, picture, feather);
    if (part) {
      const patch = emptyCanvas(part);
      const { x, y, width, height } = pictureWithin(answer, frame);
      patch.context.drawImage(answer, x, y, width, height, -part.x, -part.y, picture.width, picture.height);
      patch.context.globalCompositeOperation = 'destination-in';
      patch.context.drawImage(softArea(area, picture, part, feather), 0, 0);
      context.drawImage(patch.canvas, part.x, part.y);
    }
    answer.close();
    area.close();
    return canvas.convertToBlob({ type: 'image/png' });
  },
};

export type MaskedEditJobs = typeof jobs;

async function decode(address: string): Promise<ImageBitmap> {
  return (await decodeAtLeast(address, Number.POSITIVE_INFINITY)).drawable;
}

async function encode(canvas: OffscreenCanvas, type: 'png' | 'jpeg'): Promise<string> {
  return asDataURL(await canvas.convertToBlob({ type: `image/${type}`, quality: 0.92 }));
}

/** What surrounds a picture looks like more of it, so that an engine does not take it for a frame. */
function mirrorAround(context: OffscreenCanvasRenderingContext2D, { x, y, width, height }: Box): void {
  const { canvas } = context;
  const [across, down] = [canvas.width - x - width, canvas.height - y - height];
  const copies = Math.ceil(Math.max(across / width, down / height));
  const copy = (place: number, isBeside: boolean) => {
    const turn = place % 2 ? -1 : 1;
    context.save();
    context.translate(x + width / 2, y + height / 2);
    context.translate(isBeside ? place * width : 0, isBeside ? 0 : place * height);
    context.scale(isBeside ? turn : 1, isBeside ? 1 : turn);
    context.drawImage(canvas, x, y, width, height, -width / 2, -height / 2, width, height);
    context.restore();
  };
  for (let place = 1; place <= copies; place++) {
    for (const side of [-place, place]) {
      if (across > 0) copy(side, true);
      if (down > 0) copy(side, false);
    }
  }
}

serveJobs(jobs);
