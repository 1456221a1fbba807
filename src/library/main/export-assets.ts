import { randomUUID } from 'node:crypto';
import { type FileHandle, open } from 'node:fs/promises';
import type { Asset } from '../../contract/library';
import { fileSize } from '../../desktop/main/durable-files';
import { assetPath, chooseFile, imageType, writeChosenFiles } from '../../storage/main';
import { readEntries } from './entries';

/** Programs that read such a file as one text can do so up to here; what is more goes into further files. */
const MOST_LETTERS = 2 ** 28;
/** Of a picture, so many bytes are in hand at a time. Each three of them are four letters. */
const PART = 3 * 2 ** 18;

/** What stands in the text for a picture, before the name of its file. */
const MARK = randomUUID();
const MARKED = new RegExp(`"${MARK}([^"]*)"`);

/** Writes the whole library, pictures included, where the user wants it. Answers how many entries that were; null when cancelled. */
export async function writeLibrary(mostLetters = MOST_LETTERS): Promise<number | null> {
  const { assets } = await readEntries();
  if (assets.length === 0) return 0;
  const now = new Date();
  const name = `岚筑资产库-${now.toISOString().slice(0, 10)}`;
  const path = await chooseFile('导出资产库', name, { type: '岚筑资产库', extension: 'json' });
  if (!path) return null;
  await writeChosenFiles(path, inFiles(await Promise.all(assets.map(asText)), mostLetters, now.getTime()));
  return assets.length;
}

interface EntryText {
  /** Everything but the pictures. */
  text: string;
  /** With them. */
  length: number;
}

/** What each file is written by. An entry is never parted. */
function inFiles(entries: readonly EntryText[], mostLetters: number, exportedAt: number) {
  const files: EntryText[][] = [];
  let length = Number.POSITIVE_INFINITY;
  for (const entry of entries) {
    if (length + entry.length > mostLetters) {
      files.push([]);
      length = 0;
    }
    files.at(-1)?.push(entry);
    length += entry.length;
  }
  return files.map((members) => async (file: FileHandle) => {
    await file.appendFile(`{\n  "version": 2,\n  "exportedAt": ${exportedAt},\n  "assets": [`);
    for (const [place, { text }] of members.entries()) {
      await file.appendFile(place > 0 ? ',\n    ' : '\n    ');
      await writeWithPictures(file, text);
    }
    await file.appendFile('\n  ]\n}');
  });
}

async function asText(asset: Asset): Promise<EntryText> {
  let letters = 0;
  const withPicture = async <Item extends { file?: string }>(item: Item) => {
    const size = item.file && (await fileSize(assetPath(item.file)).catch(() => null));
    if (!size) return { ...item, portable: false };
    letters += (size * 4) / 3;
    return { ...item, dataURL: MARK + item.file, portable: true };
  };
  const { images, pictures } = asset;
  const whole = {
    ...asset,
    ...(images && { images: await Promise.all(images.map(withPicture)) }),
    ...(pictures && { pictures: await Promise.all(pictures.map(withPicture)) }),
  };
  const text = JSON.stringify(whole, null, 2).replaceAll('\n', '\n    ');
  return { text, length: text.length + letters };
}

async function writeWithPictures(file: FileHandle, text: string): Promise<void> {
  // Between the texts stand the names.
  for (const [place, part] of text.split(MARKED).entries()) {
    if (place % 2 === 0) await file.appendFile(part);
    else await writePicture(file, part);
  }
}

async function writePicture(file: FileHandle, name: string): Promise<void> {
  const picture = await open(assetPath(name));
  const part = Buffer.alloc(PART);
  try {
    await file.appendFile(`"data:${imageType(name)};base64,`);
    for (let length = 0, isAtEnd = false; !isAtEnd; ) {
      const { bytesRead } = await picture.read(part, length, PART - length);
      length += bytesRead;
      isAtEnd = bytesRead === 0;
      if (!isAtEnd && length < PART) continue;
      await file.appendFile(part.toString('base64', 0, length));
      length = 0;
    }
    await file.appendFile('"');
  } finally {
    await picture.close();
  }
}
