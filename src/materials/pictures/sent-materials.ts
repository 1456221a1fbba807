import type { SentMaterials } from '../../generation/inputs';
import { materialsForRoom } from '../store/store';
import { materialPromptText } from './prompt';
import { materialReferenceEntries } from './reference-entries';
import { drawSheet, readCell } from './sheet';

/** Reads what goes along with a request of a room's materials, as they are now. */
export async function sentMaterials(room: string): Promise<SentMaterials> {
  const set = materialsForRoom(room) ?? {};
  const wanted = materialReferenceEntries(set);
  const read = await Promise.all(wanted.map(readCell));
  const cells = read.filter((cell) => cell !== null);
  return {
    sheet: await drawSheet(cells),
    text: (use) => materialPromptText(set, cells, use),
    missing: wanted.filter((_, place) => !read[place]).map(({ label }) => label),
  };
}

/** The pictures of a room's materials on one sheet, as a data URL; empty when there are none. */
export async function composeMaterialReferenceSheet(room: string): Promise<string> {
  return (await sentMaterials(room)).sheet;
}
