import { randomUUID } from 'node:crypto';
import type { IncomingAsset, StoredAsset } from '../../contract/library';
import { asRecord, recordsIn } from '../../contract/plain';
import { askForPaths, saveForeignPicture } from '../../storage/main';
import { filesOf, releaseFiles } from './entries';
import { readExchangeText } from './exchange-text';
import { readContent } from './stored-entry';

/** In letters. A longer name would fill each dialog that names its entry. */
const LONGEST_NAME = 120;

/**
 * Lets the user choose exchange files and answers what they hold, in their order. The pictures are in the library then; what
 * the files say of names there counts for nothing. `begins` is told how many files will be read. Null when cancelled.
 */
export async function readChosenAssets(begins: (files: number) => void): Promise<IncomingAsset[] | null> {
  const paths = await askForPaths('library', {
    title: '导入资产库',
    properties: ['openFile', 'multiSelections'],
    filters: [{ name: '岚筑资产库', extensions: ['json'] }],
  });
  if (!paths) return null;
  begins(paths.length);
  const assets: IncomingAsset[] = [];
  const stored: string[] = [];
  try {
    for (const path of paths) assets.push(...(await readAssets(path, stored)));
  } catch (failure) {
    await releaseFiles(stored);
    throw failure;
  }
  const used = new Set(assets.flatMap(filesOf));
  await releaseFiles(stored.filter((file) => !used.has(file)));
  return assets;
}

/** `stored` is told each picture that has come into the library. */
async function readAssets(path: string, stored: string[]): Promise<IncomingAsset[]> {
  /** By names that nobody outside can know. */
  const taken = new Map<unknown, StoredAsset>();
  const content = await readExchangeText(path, async (bytes) => {
    const answer = await saveForeignPicture(bytes);
    if (!answer) return '';
    stored.push(answer.name);
    const mark = randomUUID();
    taken.set(mark, answer);
    return mark;
  });
  const entries = Array.isArray(content) ? content : (asRecord(content).assets ?? []);
  if (!Array.isArray(entries)) throw new Error('文件中没有资产列表');
  return entries.flatMap((entry) => adopt(entry, taken) ?? []);
}

/** An entry with its pictures as they lie here; null for what is none. */
function adopt(entry: unknown, taken: ReadonlyMap<unknown, StoredAsset>): IncomingAsset | null {
  const { id, createdAt, images, pictures, ...others } = asRecord(entry);
  const carried = recordsIn(pictures).map(({ name, dataURL }) => ({ name, file: taken.get(dataURL)?.name }));
  const own = recordsIn(images).map(({ dataURL, portable, file, missing, ...image }) => {
    const here = taken.get(dataURL);
    if (!here) return { ...image, missing: true };
    return {
      ...image,
      file: here.name,
      width: here.width || image.width,
      height: here.height || image.height,
      preview: here.thumb || image.preview,
    };
  });
  const content = readContent({
    ...others,
    ...(Array.isArray(images) && { images: own }),
    ...(Array.isArray(pictures) && { pictures: carried }),
  });
  const isMissing = ({ file }: { file?: unknown }) => !file;
  return (
    content && {
      ...content,
      name: inOneLine(content.name),
      missing: own.filter((image) => !('file' in image)).length + carried.filter(isMissing).length,
    }
  );
}

/** A name as one can read it: none that goes on for pages, or turns the letters behind it around. */
function inOneLine(name: string): string {
  const line = name.replace(/[\p{Cc}\u202a-\u202e\u2066-\u2069]+/gu, ' ').trim();
  return [...line].slice(0, LONGEST_NAME).join('');
}
