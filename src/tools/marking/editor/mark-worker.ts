import { decodeAtLeast } from '../../../canvas/stage/media/decoding/decode';
import { emptyCanvas } from '../../../shell/workers/off-screen';
import { serveJobs } from '../../../shell/workers/serve-jobs';
import { unitOn } from '../../card/measures';
import { paintOps } from '../../drawing/paint-ops';
import type { DrawOp } from '../../drawing/shapes';

interface Marked {
  /** Of the picture, as it is seen. */
  address: string;
  /** Their points are parts of the picture as it is seen. */
  ops: readonly DrawOp[];
  /** How high the place of the picture was on the card. */
  previewHeight: number;
}

const jobs = {
  /** The whole picture with its marks. */
  async mark({ address, ops, previewHeight }: Marked): Promise<Blob> {
    const { drawable, full } = await decodeAtLeast(address, Number.POSITIVE_INFINITY);
    const { canvas, context } = emptyCanvas(full);
    context.drawImage(drawable, 0, 0);
    drawable.close();
    const onto = { point: ({ x = 0, y = 0 }) => ({ x: x * full.width, y: y * full.height }) };
    paintOps(context, ops, { onto, unit: unitOn(full, previewHeight) });
    return canvas.convertToBlob({ type: 'image/png' });
  },
};

export type MarkJobs = typeof jobs;

serveJobs(jobs);
