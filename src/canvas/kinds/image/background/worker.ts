import { drawn, emptyCanvas, fileAt, fittedSize } from '../../../../shell/workers/off-screen';
import { serveJobs } from '../../../../shell/workers/serve-jobs';
import { groundOf } from './ground';

/** The subject is found in a smaller picture: its outline is as smooth, and the noise of the camera is gone. */
const EDGE = 1536;

/** A ground of less than this part of the picture is none, and neither is one that leaves less. */
const LEAST = 0.01;

const jobs = {
  /** The picture at an address without its ground, as a PNG; null where no ground can be told from a subject. */
  async cutOut({ address }: { address: string }): Promise<Blob | null> {
    const picture = await createImageBitmap(await fileAt(address));
    try {
      const subject = subjectOf(picture);
      if (!subject) return null;
      const { canvas, context } = emptyCanvas(picture);
      context.drawImage(picture, 0, 0);
      context.globalCompositeOperation = 'destination-in';
      context.drawImage(subject, 0, 0, canvas.width, canvas.height);
      return await canvas.convertToBlob({ type: 'image/png' });
    } finally {
      picture.close();
    }
  },
};

export type BackgroundJobs = typeof jobs;

/** Where the subject is, opaque on nothing, with a soft outline. */
function subjectOf(picture: ImageBitmap): OffscreenCanvas | null {
  const size = fittedSize(picture, EDGE);
  const pixels = drawn(picture, size).getContext('2d')?.getImageData(0, 0, size.width, size.height);
  if (!pixels) throw new Error('图片解码失败');
  const ground = groundOf(pixels);
  const share = ground.reduce((sum, one) => sum + one, 0) / ground.length;
  if (share < LEAST || share > 1 - LEAST) return null;
  for (const [place, isGround] of ground.entries()) pixels.data[4 * place + 3] = isGround ? 0 : 255;
  const sharp = emptyCanvas(size);
  sharp.context.putImageData(pixels, 0, 0);
  const soft = emptyCanvas(size);
  soft.context.filter = 'blur(0.7px)';
  soft.context.drawImage(sharp.canvas, 0, 0);
  return soft.canvas;
}

serveJobs(jobs);
