/*
 * Runs the upload helpers on pictures that are drawn on a canvas and encoded for each test.
 * `photograph` can splice a camera's orientation note into its JPEG, which shows whether a copy is
 * redrawn for its size, for its orientation or not at all.
 */
import { expect, test } from 'vitest';
import { asDataURL, emptyCanvas } from '../../shell/workers/off-screen';
import { readImageSize, shrinkDataUrlForUpload, uprightDataURL } from './upload';

/** A camera's note that its picture is to be turned by a quarter. */
const TURNED = [0xff, 0xe1, 0, 34, ...letters('Exif\0\0II*\0'), 8, 0, 0, 0, 1, 0, 0x12, 1, 3, 0, 1, 0, 0, 0, 6];

/**
 * It has to be a function declaration: `TURNED` calls it before this line is reached.
 */
function letters(text: string): number[] {
  return [...text].map((letter) => letter.charCodeAt(0));
}

async function photograph(width: number, height: number, notes: number[] = []): Promise<string> {
  const { canvas, context } = emptyCanvas({ width, height });
  // Black on the left half; the other half stays transparent until it is encoded.
  context.fillRect(0, 0, width / 2, height);
  const jpeg = new Uint8Array(await (await canvas.convertToBlob({ type: 'image/jpeg' })).arrayBuffer());
  // The note's segment is 36 bytes: 2 for the marker and the 34 that its length field states, that
  // field included. `TURNED` has 29, so 7 zeros follow.
  const padding = notes.length > 0 ? Array(36 - notes.length).fill(0) : [];
  // The segment goes right behind the two bytes that start a JPEG; the encoded picture continues
  // after it.
  const parts = [jpeg.slice(0, 2), Uint8Array.from([...notes, ...padding]), jpeg.slice(2)];
  return asDataURL(new Blob(parts, { type: 'image/jpeg' }));
}

test('a picture is sent small and upright; one that is both already goes as it is', async () => {
  const sent = async (picture: string) => {
    const small = await shrinkDataUrlForUpload(picture, 300);
    return [small === picture, await readImageSize(small)];
  };
  expect(await sent(await photograph(300, 200))).toEqual([true, { w: 300, h: 200 }]);
  expect(await sent(await photograph(600, 400))).toEqual([false, { w: 300, h: 200 }]);
  // With 240 by 160 it is within the limit of 300, so only the note can cause the copy, whose
  // sides are swapped.
  const lying = await photograph(240, 160, TURNED);
  expect(await sent(lying)).toEqual([false, { w: 160, h: 240 }]);
  // Its own pixels stand now, and no note says that they are to be turned.
  expect(atob((await shrinkDataUrlForUpload(lying)).split(',')[1] ?? '')).not.toContain('Exif');

  // Larger than the default limit of 2048, which `uprightDataURL` replaces by infinity: without a
  // note the same text comes back.
  const large = await photograph(3000, 2000);
  expect(await uprightDataURL(large)).toBe(large);
  expect(await readImageSize(await uprightDataURL(await photograph(3000, 2000, TURNED)))).toEqual({ w: 2000, h: 3000 });
});

test('what is transparent is sent on white where the copy knows no transparency', async () => {
  const { canvas, context } = emptyCanvas({ width: 600, height: 400 });
  context.fillRect(0, 0, 300, 400);
  // The canvas is encoded as PNG by default, so its transparent half survives until the copy is
  // made.
  const sent = await shrinkDataUrlForUpload(await asDataURL(await canvas.convertToBlob()), 300);
  const { context: copy } = emptyCanvas({ width: 300, height: 200 });
  copy.drawImage(await createImageBitmap(await (await fetch(sent)).blob()), 0, 0);
  // The red channel in the middle row. The copy is half as wide, so 50 lies in the black half and
  // 250 in the one that was transparent.
  const at = (x: number) => copy.getImageData(x, 100, 1, 1).data[0];
  expect([sent.slice(0, 15), at(50), at(250)]).toEqual(['data:image/jpeg', 0, 255]);
});
