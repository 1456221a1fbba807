import type { Metadata } from 'sharp';
import { turnsByWeight } from '../../../contract/turns';

/** All pictures that are being decoded take so much memory together. */
const BUDGET = 2 ** 30;

/** What a picture takes that is made smaller while it is read. */
const STREAMED = 2 ** 25;

const inTurn = turnsByWeight(BUDGET);

/** Runs what decodes a picture once there is memory for it. One that would take more than there is for all fails. */
export async function withMemory<Result>(picture: Metadata, decode: () => Promise<Result>): Promise<Result> {
  const bytes = bytesFor(picture);
  if (bytes > BUDGET) throw new Error(`${picture.width} × ${picture.height} pixels cannot be held at once`);
  return inTurn(bytes, decode);
}

/** Only some files can be read from the top to the bottom; of the others, all pixels are needed at once. */
function bytesFor({ format, isProgressive, orientation = 1, width, height }: Metadata): number {
  const isStreamed = !isProgressive && (format === 'jpeg' || (format === 'png' && orientation === 1));
  return isStreamed ? STREAMED : width * height * 4;
}
