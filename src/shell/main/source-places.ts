import { readdirSync, readFileSync } from 'node:fs';
import { SourceMap } from 'node:module';
import { dirname, join, relative } from 'node:path';

/** A place in a script of the page, as stacks name it. */
const PLACE = /\w+:\/\/[^\s/]+\/([^\s:?#]+\.js):(\d+)(?::(\d+))?/g;

const PAGE = 'src/page/index.html';

/** By their paths. A script that is built anew gets another name. */
const maps = new Map<string, SourceMap | null>();

interface Folders {
  built: string;
  sources: string;
}

/** Names the sources' files and lines where a text names those of the scripts that were built from them. */
export function inSources(text: string, { built, sources }: Folders): string {
  return text.replace(PLACE, (place, script: string, line: string, column?: string) => {
    // Where no column is told, the end of the line is still in the same statement.
    const origin = mapOf(join(built, `${script}.map`))?.findEntry(Number(line) - 1, Number(column ?? Infinity) - 1);
    if (!origin || !('originalSource' in origin)) return place;
    const file = relative(sources, join(built, dirname(script), origin.originalSource));
    return `${file.replaceAll('\\', '/')}:${origin.originalLine + 1}`;
  });
}

/** The places in the sources where a file of the built page is named. */
export function whoNames(file: string, { built, sources }: Folders): string[] {
  const inPage = placesOf(file, join(sources, PAGE)).map(([line]) => `${PAGE}:${line}`);
  const scripts = readdirSync(built, { recursive: true, encoding: 'utf8' }).filter((name) => name.endsWith('.js'));
  const inScripts = scripts.flatMap((script) =>
    placesOf(file, join(built, script)).map(
      (place) => `built://page/${script.replaceAll('\\', '/')}:${place.join(':')}`,
    ),
  );
  return [...inPage, ...inScripts.map((place) => inSources(place, { built, sources }))];
}

/** The lines and columns, counted from 1, where a text stands in a file. */
function placesOf(text: string, path: string): Array<[line: number, column: number]> {
  const lines = readFileSync(path, 'utf8').split('\n');
  return lines.flatMap((words, index) => (words.includes(text) ? [[index + 1, words.indexOf(text) + 1]] : []));
}

function mapOf(path: string): SourceMap | null {
  const known = maps.get(path);
  if (known !== undefined) return known;
  const map = readMap(path);
  maps.set(path, map);
  return map;
}

function readMap(path: string): SourceMap | null {
  try {
    return new SourceMap(JSON.parse(readFileSync(path, 'utf8')));
  } catch {
    return null;
  }
}
