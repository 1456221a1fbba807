import { asDataURL, emptyCanvas, fittedSize } from '../../shell/workers/off-screen';
import { decodePicture, liesUpright } from './image-size';
import { normalizeImageDataURL } from './image-text';

interface Shrinking {
  url: string;
  maxSide: number;
  type: string;
  /** Also a picture that is small enough is drawn anew, for its type. */
  isRedrawn?: boolean;
}

/** A smaller and upright copy; null when the picture goes out as it is. For a worker. */
export async function shrunk({ url: text, maxSide, type, isRedrawn }: Shrinking): Promise<string | null> {
  const url = normalizeImageDataURL(text);
  // What moves or is made of lines would be lost.
  if (!/^data:image\/(?!gif|svg\+xml)[a-z\d.+-]+;base64,/i.test(url)) return null;
  const picture = await decodePicture(url);
  if (!picture) return null;
  try {
    // Services read no AVIF, and where it was taken is hidden deep in it.
    const isReadable = liesUpright(url) && !/^data:image\/avif/.test(url);
    const isFit = Math.max(picture.width, picture.height) <= maxSide && isReadable;
    if (isFit && !isRedrawn) return null;
    const { canvas, context } = emptyCanvas(fittedSize(picture, maxSide));
    const format = type === 'image/png' ? { type } : { type: 'image/jpeg', quality: 0.92 };
    if (format.type === 'image/jpeg') {
      // What is transparent would be black: a dark chair could not be told from it.
      context.fillStyle = '#ffffff';
      context.fillRect(0, 0, canvas.width, canvas.height);
    }
    context.drawImage(picture, 0, 0, canvas.width, canvas.height);
    return await asDataURL(await canvas.convertToBlob(format));
  } finally {
    picture.close();
  }
}
