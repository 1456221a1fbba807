import type { Asset, CarriedPicture } from '../../contract/library';
import { request } from '../../desktop/seam';

type Graph = NonNullable<Asset['graph']>;

/** What a project calls its pictures. */
const STORED = /^content-[\w-]+\.[a-z]+$/i;

/** The files of its project that a workflow names, wherever in the records they stand. */
export function filesNamedIn(graph: Graph): string[] {
  const names = new Set<string>();
  JSON.stringify(graph, (_key, value: unknown) => {
    if (typeof value === 'string' && STORED.test(value)) names.add(value);
    return value;
  });
  return [...names];
}

/** The workflow with other names for its pictures, as a copy. */
export function withNames(graph: Graph, names: ReadonlyMap<string, string>): Graph {
  return JSON.parse(JSON.stringify(graph), (_key, value: unknown) =>
    typeof value === 'string' ? (names.get(value) ?? value) : value,
  );
}

/** Stores copies of these pictures in the library, as far as they are there. `stored` is told each file. */
export async function copyCarried(
  projectPath: string,
  names: readonly string[],
  stored: (file: string) => void,
): Promise<CarriedPicture[]> {
  const pictures: CarriedPicture[] = [];
  for (const name of names) {
    const copy = await request('asset:copyImage', { projectPath, name });
    if (!copy) continue;
    stored(copy.name);
    pictures.push({ name, file: copy.name });
  }
  return pictures;
}
