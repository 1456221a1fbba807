import type { Box } from '../../stage/view/boxes';
import type { Point } from '../../stage/view/view';

interface GridPicture extends Box {
  id: string;
  /** The picture that it was made from. */
  from?: string;
}

const AFTER_SOURCE = 60;
const GAP = 40;
const BETWEEN = 80;

/**
 * Lays pictures out along one line, each source followed by its own results in two columns. Answers the new upper left
 * corners, and how many sources there are.
 */
export function pictureGrid(pictures: readonly GridPicture[]): { places: Map<string, Point>; count: number } {
  const ids = new Set(pictures.map(({ id }) => id));
  const isResult = ({ from = '' }: GridPicture) => ids.has(from);
  const sources = pictures.filter((picture) => !isResult(picture));
  const placed = new Set(sources.flatMap(({ id }) => [id, ...resultsOf(id, pictures).map((result) => result.id)]));
  // Results of results, and what was made from itself, stand alone.
  const clusters = [
    ...sources.map((source) => [source, ...resultsOf(source.id, pictures)]),
    ...pictures.filter(({ id }) => !placed.has(id)).map((picture) => [picture]),
  ];
  const top = Math.min(...pictures.map(({ y }) => y));
  let left = Math.min(...pictures.map(({ x }) => x));
  const places = new Map<string, Point>();
  for (const [source, ...results] of clusters) {
    if (!source) continue;
    places.set(source.id, { x: left, y: top });
    left += source.width;
    if (results.length > 0) left = placeResults(results, { x: left + AFTER_SOURCE, y: top }, places);
    left += BETWEEN;
  }
  return { places, count: clusters.length };
}

function resultsOf(id: string, pictures: readonly GridPicture[]): GridPicture[] {
  return pictures.filter((picture) => picture.from === id && picture.id !== id);
}

/** Answers where the last column ends. */
function placeResults(results: readonly GridPicture[], corner: Point, places: Map<string, Point>): number {
  const columns = results.length === 1 ? 1 : 2;
  const widths = [0, 1]
    .slice(0, columns)
    .map((column) => Math.max(...results.filter((_, index) => index % columns === column).map(({ width }) => width)));
  let { y } = corner;
  for (let start = 0; start < results.length; start += columns) {
    const row = results.slice(start, start + columns);
    for (const [column, { id }] of row.entries()) {
      places.set(id, { x: corner.x + (column === 0 ? 0 : (widths[0] ?? 0) + GAP), y });
    }
    y += Math.max(...row.map(({ height }) => height)) + GAP;
  }
  return corner.x + widths.reduce((sum, width) => sum + width, 0) + (columns - 1) * GAP;
}
