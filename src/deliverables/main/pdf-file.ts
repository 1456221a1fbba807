import { open } from 'node:fs/promises';
import { join } from 'node:path';
import { imageSizeFromHeader } from '../../contract/image-header';
import { newTemporaryFolder, removeTemporaryFolder } from '../../storage/main/export/temporary-folder';

/** In points, of which an inch has 72. */
interface Paper {
  width: number;
  height: number;
}

export interface PDFFile {
  readonly path: string;
  /** Adds a page that a JPEG fills. */
  add(jpeg: Uint8Array): Promise<void>;
  /** Ends the file, all of whose pages are on this paper. */
  end(paper: Paper, title: string): Promise<void>;
  remove(): Promise<void>;
}

/** What all pages share, by their numbers in the file. The pages' own parts follow. */
const [CATALOG, PAGES, DRAWING, ABOUT] = [1, 2, 3, 4];

/** Begins a PDF in a folder of its own. Each page goes to the disk as it comes: a long book takes no more memory than a short one. */
export async function beginPDF(): Promise<PDFFile> {
  const folder = await newTemporaryFolder();
  const path = join(folder, 'book.pdf');
  const file = await open(path, 'wx');
  /** Where each part begins, by its number. */
  const places: number[] = [];
  const pictures: number[] = [];
  let length = 0;

  const write = async (...pieces: (string | Uint8Array)[]) => {
    for (const piece of pieces) {
      const bytes = typeof piece === 'string' ? Buffer.from(piece, 'latin1') : piece;
      await file.writeFile(bytes);
      length += bytes.length;
    }
  };
  const writePart = async (number: number, entries: string, stream?: string | Uint8Array) => {
    places[number] = length;
    const content = stream === undefined ? [] : ['\nstream\n', stream, '\nendstream'];
    const size = stream === undefined ? '' : ` /Length ${stream.length}`;
    await write(`${number} 0 obj\n<< ${entries}${size} >>`, ...content, '\nendobj\n');
  };

  await write('%PDF-1.4\n%\xe2\xe3\xcf\xd3\n');
  return {
    path,
    async add(jpeg) {
      const size = imageSizeFromHeader(jpeg, 'jpg');
      if (!size) throw new Error('方案页的图片不完整');
      const number = ABOUT + 1 + pictures.length;
      pictures.push(number);
      const kind = '/Type /XObject /Subtype /Image /ColorSpace /DeviceRGB /BitsPerComponent 8 /Filter /DCTDecode';
      await writePart(number, `${kind} /Width ${size.w} /Height ${size.h}`, jpeg);
    },
    async end({ width, height }, title) {
      const [across, up] = [width.toFixed(2), height.toFixed(2)];
      const first = ABOUT + 1 + pictures.length;
      const pages = pictures.map((_, place) => `${first + place} 0 R`);
      await writePart(CATALOG, `/Type /Catalog /Pages ${PAGES} 0 R /ViewerPreferences << /DisplayDocTitle true >>`);
      await writePart(PAGES, `/Type /Pages /Count ${pages.length} /Kids [${pages.join(' ')}]`);
      await writePart(DRAWING, '', `${across} 0 0 ${up} 0 0 cm /Page Do`);
      await writePart(ABOUT, `/Title <feff${Buffer.from(title, 'utf16le').swap16().toString('hex')}>`);
      for (const [place, picture] of pictures.entries()) {
        const shown = `/MediaBox [0 0 ${across} ${up}] /Contents ${DRAWING} 0 R`;
        const used = `/Resources << /XObject << /Page ${picture} 0 R >> >>`;
        await writePart(first + place, `/Type /Page /Parent ${PAGES} 0 R ${shown} ${used}`);
      }
      const table = length;
      const rows = places.slice(1).map((place) => `${String(place).padStart(10, '0')} 00000 n \n`);
      const count = places.length;
      await write(`xref\n0 ${count}\n0000000000 65535 f \n`, ...rows);
      await write(
        `trailer\n<< /Size ${count} /Root ${CATALOG} 0 R /Info ${ABOUT} 0 R >>\nstartxref\n${table}\n%%EOF\n`,
      );
      await file.close();
    },
    async remove() {
      await file.close().catch(() => {});
      await removeTemporaryFolder(folder);
    },
  };
}
