import { type Picture, pictureSize } from '../../canvas/stage/media/pictures';
import { getSourcePreviewImage } from '../../canvas/stage/media/runtimes';
import { summarizePixels } from '../../providers/colours/summary';
import { emptyCanvas, fittedSize } from '../../shell/workers/off-screen';

/** So many pixels on the longer side tell which colour a material has. */
const LOOK = 128;

/** A picture of the open project, or at an address, with at most `edge` pixels on its longer side. */
export async function readPixels(source: string, edge: number): Promise<ImageData> {
  const picture = await getSourcePreviewImage(source, edge);
  if (!picture) throw new Error('参考图加载失败');
  return pixelsOf(picture, edge);
}

/** The colour that a material has in a picture, as `#rrggbb`; empty when that cannot be told. */
export async function sampleMaterialReferenceColor(source: string): Promise<string> {
  try {
    return mainColour(await readPixels(source, LOOK));
  } catch {
    return '';
  }
}

/** The colour that a material has in a picture that is there already, as `#rrggbb`. */
export function colourOf(picture: Picture): string {
  return mainColour(pixelsOf(picture, LOOK));
}

function mainColour({ data, width, height }: ImageData): string {
  const { dominant, average } = summarizePixels(data, width, height);
  return dominant[0] ?? average;
}

function pixelsOf(picture: Picture, edge: number): ImageData {
  const { width, height } = fittedSize(pictureSize(picture), edge);
  const { context } = emptyCanvas({ width, height });
  context.drawImage(picture, 0, 0, width, height);
  return context.getImageData(0, 0, width, height);
}
