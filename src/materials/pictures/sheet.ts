/*
 * Turns material entries into decoded pictures with their colours, and lays those out in a grid of
 * up to three columns, each picture above its caption. readCell takes one material at a time and
 * turns a failure into null, so a caller has to drop the nulls before it hands the cells to
 * drawSheet. Drawing works from what the cells carry and reads nothing from the materials store.
 */
import { paintPieces } from '../../canvas/cards/paint-pieces';
import { canvasOf, loadDataURLImage, type Picture, pictureSize } from '../../canvas/stage/media/pictures';
import { getSourcePreviewImage } from '../../canvas/stage/media/runtimes';
import { asDataURL } from '../../shell/workers/off-screen';
import { materialTintActive } from '../store/entries';
import { colourOf } from './reading';
import type { MaterialReferenceEntry } from './reference-entries';
import { tintedPicture } from './tinting';

const EDGE = 768;
const COLUMNS = 3;
const CELL = { width: 360, height: 260, label: 34 };
const GAP = 10;
const GROUND = '#f3f0ea';
const INK = '#20201e';

/** A material on the sheet, as it is seen there. */
export interface MaterialCell extends MaterialReferenceEntry {
  picture: Picture;
  color: string;
  isTinted: boolean;
}

/** The picture of a material as it will stand on the sheet; null when it cannot be read. */
export async function readCell(wanted: MaterialReferenceEntry): Promise<MaterialCell | null> {
  const { ref, entry } = wanted;
  try {
    // A tint that cannot be made comes back as an empty string. The source picture is then shown
    // as it is, and isTinted is false.
    const tinted = materialTintActive(entry) ? await tintedPicture(ref, entry, EDGE) : '';
    const shown = tinted ? await loadDataURLImage(tinted) : await getSourcePreviewImage(ref.src, EDGE);
    // Others share the decoded picture, and may be done with it sooner.
    const picture = shown && canvasOf(shown);
    return picture && { ...wanted, picture, color: colourOf(picture), isTinted: tinted !== '' };
  } catch (failure) {
    console.warn('[materials] a picture cannot be read', failure);
    return null;
  }
}

/** All of them on one sheet with their numbers and names, as a JPEG data URL; empty without any. */
export async function drawSheet(cells: readonly MaterialCell[]): Promise<string> {
  if (cells.length === 0) return '';
  // Fewer than three cells make a narrower sheet. Four cells give 3 columns and 2 rows, thus 3 *
  // 370 + 10 = 1120 by 2 * 304 + 10 = 618 pixels.
  const columns = Math.min(COLUMNS, cells.length);
  const rows = Math.ceil(cells.length / columns);
  const canvas = document.createElement('canvas');
  canvas.width = columns * (CELL.width + GAP) + GAP;
  canvas.height = rows * (CELL.height + CELL.label + GAP) + GAP;
  const pen = canvas.getContext('2d');
  if (!pen) throw new Error('材质拼图无法绘制');
  // JPEG has no transparency: without this ground, the gaps and the clear parts of pictures would
  // turn black.
  pen.fillStyle = GROUND;
  pen.fillRect(0, 0, canvas.width, canvas.height);
  pen.imageSmoothingQuality = 'high';
  for (const [place, cell] of cells.entries()) {
    // The fifth cell has place 4, thus column 1 and row 1: x = 10 + 370 = 380, y = 10 + 304 = 314.
    const x = GAP + (place % columns) * (CELL.width + GAP);
    const y = GAP + Math.floor(place / columns) * (CELL.height + CELL.label + GAP);
    drawCell(pen, cell, x, y);
  }
  const file = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', 0.92));
  return file ? asDataURL(file) : '';
}

function drawCell(pen: CanvasRenderingContext2D, { number, label, name, picture }: MaterialCell, x: number, y: number) {
  const full = pictureSize(picture);
  // The smaller ratio keeps the whole picture within its cell, and small ones are enlarged. 720 by
  // 260 gives a scale of 0.5, thus 360 by 130, with 65 pixels free above and below.
  const scale = Math.min(CELL.width / full.width, CELL.height / full.height);
  const [width, height] = [full.width * scale, full.height * scale];
  pen.drawImage(picture, x + (CELL.width - width) / 2, y + (CELL.height - height) / 2, width, height);
  const words = {
    x: x + GAP,
    y: y + CELL.height + 8,
    width: CELL.width - 2 * GAP,
    height: 18,
    text: `${number}. ${label} · ${name}`,
    size: 17,
    isBold: true,
    tone: INK,
  } as const;
  paintPieces(pen, [words], 1);
}
