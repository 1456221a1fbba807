/*
 * Asks where a list should go and writes its text there unchanged; cancelling writes nothing and
 * gives null.
 */
import { chooseFile, fileNameFor, writeChosenFile } from './chosen-file';

/**
 * Its keys are also the extensions that List allows.
 */
const TYPES = { csv: 'CSV 表格', json: 'JSON' };

interface List {
  text: string;
  title: string;
  extension: keyof typeof TYPES;
}

export async function exportList({ text, title, extension }: List): Promise<string | null> {
  const path = await chooseFile('导出清单', fileNameFor(title, '清单'), { type: TYPES[extension], extension });
  if (path) await writeChosenFile(path, text);
  return path;
}
