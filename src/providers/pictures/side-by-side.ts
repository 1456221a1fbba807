/*
 * Decodes two pictures, scales both to a common height and draws them on one canvas, which is
 * returned as a JPEG data URL.
 */
import { asDataURL, emptyCanvas } from '../../shell/workers/off-screen';
import { decodePicture } from './image-size';

const HEIGHT = { least: 320, most: 640 };
const GAP = 16;

/** Two pictures of the same height beside each other, with a line between them, as JPEG. For a worker. */
export async function sideBySide(job: { left: string; right: string }): Promise<string> {
  const pictures = await Promise.all([decodePicture(job.left), decodePicture(job.right)]);
  try {
    const [left, right] = pictures;
    if (!left || !right) throw new Error('参考图解码失败');
    // The taller picture decides, within 320 to 640: heights of 200 and 500 give 500, and 100 and
    // 150 give 320. Each width follows its own ratio.
    const height = Math.min(HEIGHT.most, Math.max(HEIGHT.least, left.height, right.height));
    const [leftWidth, rightWidth] = [left, right].map((picture) =>
      Math.round((picture.width / picture.height) * height),
    ) as [number, number];
    const { canvas, context } = emptyCanvas({ width: leftWidth + GAP + rightWidth, height });
    context.drawImage(left, 0, 0, leftWidth, height);
    context.drawImage(right, leftWidth + GAP, 0, rightWidth, height);
    context.fillStyle = 'rgba(255, 255, 255, 0.7)';
    // Two pixels wide in the middle of the gap of 16, from 7 to 9 behind the left picture.
    context.fillRect(leftWidth + GAP / 2 - 1, 0, 2, height);
    return await asDataURL(await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.9 }));
  } finally {
    // Also reached when only one picture could be decoded, so that its bitmap is still released.
    for (const picture of pictures) picture?.close();
  }
}
