import { decodeAtLeast } from '../../../canvas/stage/media/decoding/decode';
import { asDataURL, drawn, emptyCanvas } from '../../../shell/workers/off-screen';
import { serveJobs } from '../../../shell/workers/serve-jobs';
import { type Frame, pictureWithin } from '../../masked-edit/frame';
import { repairPanoramaSeam, type SeamMode, withSeamInMiddle } from './even-seam';
import { pixelsOf } from './pixels';
import { compositePoleSheet, createPoleRepairSheet } from './poles';
import {
  clearedMaskDataURL,
  hasPanoramaRedArtifact,
  panoramaApiSheetDataURL,
  panoramaForegroundMaskDataURL,
} from './sheet-pictures';

/** How the poles of a panorama are sent. */
export interface SentPoles {
  /** How many pixels each view has on a side. */
  size: number;
  /** The sheet can lie in a picture of another shape, for models that make no other. */
  frame: Frame;
}

const FORMS = {
  /** The views as they are. */
  sheet: ({ sheet }: Sheet) => pngOf(sheet),
  /** The views as they are, in few letters. */
  short: ({ sheet }: Sheet) => panoramaApiSheetDataURL(sheet),
  /** With the part in red that is to be repaired. */
  marked: ({ overlay }: Sheet) => pngOf(overlay),
  /** White where it is to be repaired. */
  mask: ({ mask }: Sheet) => pngOf(mask),
  /** White where it stays. */
  kept: ({ mask }: Sheet) => panoramaForegroundMaskDataURL(mask),
  /** Transparent where it is to be repaired. */
  cleared: ({ mask }: Sheet) => clearedMaskDataURL(mask),
};

type Sheet = ReturnType<typeof createPoleRepairSheet>;
export type SheetForm = keyof typeof FORMS;

/** Why what has come back is not put into the panorama. */
type Refusal = 'shape' | 'marks';

const jobs = {
  /** With its seam in the middle, evened out where `mode` says how. */
  async preview({ address, mode, edge }: { address: string; mode?: SeamMode; edge: number }): Promise<ImageBitmap> {
    const panorama = await read(address, mode ? Number.POSITIVE_INFINITY : edge);
    if (mode) repairPanoramaSeam(panorama, mode);
    return withSeamInMiddle(panorama, edge).transferToImageBitmap();
  },

  async repairSeam({ address, mode }: { address: string; mode: SeamMode }): Promise<Blob> {
    const panorama = await read(address);
    repairPanoramaSeam(panorama, mode);
    return panorama.convertToBlob({ type: 'image/png' });
  },

  /** The poles in each of these forms, as data URLs. */
  async polesOf({
    address,
    size,
    frame,
    forms,
  }: SentPoles & { address: string; forms: readonly SheetForm[] }): Promise<string[]> {
    const panorama = await read(address);
    repairPanoramaSeam(panorama, 'advanced');
    const { sheet, mask, overlay } = createPoleRepairSheet(panorama, { size });
    const framed = { sheet: inFrame(sheet, frame), mask: inFrame(mask, frame, true), overlay: inFrame(overlay, frame) };
    return Promise.all(forms.map((form) => FORMS[form](framed)));
  },

  /** The panorama with the poles that a model has repaired. */
  async putBack({
    address,
    made,
    size,
    frame,
  }: SentPoles & { address: string; made: string }): Promise<Blob | Refusal> {
    const { drawable: answer } = await decodeAtLeast(made, Number.POSITIVE_INFINITY);
    const { width, height } = answer;
    // Within a fiftieth, in whole numbers.
    if (50 * Math.abs(width * frame.height - height * frame.width) > height * frame.width) return 'shape';
    const panorama = await read(address);
    repairPanoramaSeam(panorama, 'advanced');
    const { canvas: sheet, context } = emptyCanvas({ width: 2 * size, height: size });
    const part = pictureWithin(answer, frame);
    context.drawImage(answer, part.x, part.y, part.width, part.height, 0, 0, sheet.width, sheet.height);
    answer.close();
    const sent = createPoleRepairSheet(panorama, { size }).sheet;
    if (hasPanoramaRedArtifact(pixelsOf(sheet), pixelsOf(sent))) return 'marks';
    return compositePoleSheet(panorama, sheet, { size }).convertToBlob({ type: 'image/png' });
  },
};

export type PanoramaJobs = typeof jobs;

async function read(address: string, edge = Number.POSITIVE_INFINITY): Promise<OffscreenCanvas> {
  const { drawable } = await decodeAtLeast(address, edge);
  try {
    return drawn(drawable, drawable);
  } finally {
    drawable.close();
  }
}

const MIDDLE = [0, 0] as const;
const AROUND = [
  [-1, 0],
  [1, 0],
  [0, -1],
  [0, 1],
] as const;

/** What surrounds the sheet looks like more of it. A mask has nothing there. */
function inFrame(sheet: OffscreenCanvas, { width, height, picture }: Frame, isMask = false): OffscreenCanvas {
  if (width === sheet.width && height === sheet.height) return sheet;
  const { canvas, context } = emptyCanvas({ width, height });
  context.fillRect(0, 0, width, height);
  for (const [across, down] of isMask ? [MIDDLE] : [...AROUND, MIDDLE]) {
    context.save();
    context.translate(picture.x + picture.width * (0.5 + across), picture.y + picture.height * (0.5 + down));
    context.scale(across ? -1 : 1, down ? -1 : 1);
    context.drawImage(sheet, -picture.width / 2, -picture.height / 2, picture.width, picture.height);
    context.restore();
  }
  return canvas;
}

async function pngOf(canvas: OffscreenCanvas): Promise<string> {
  return asDataURL(await canvas.convertToBlob({ type: 'image/png' }));
}

serveJobs(jobs, (answer) => (answer instanceof ImageBitmap ? [answer] : []));
