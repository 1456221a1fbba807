import type { Box } from '../../stage/view/boxes';
import type { Point } from '../../stage/view/view';
import { inRows } from './rows';

interface GridPicture extends Box {
  id: string;
  /** The picture that it was made from. */
  from?: string;
}

/** A source and its results, with their places from its upper left corner. */
interface Cluster {
  places: Map<string, Point>;
  width: number;
  height: number;
}

const AFTER_SOURCE = 60;
const GAP = 40;
const BETWEEN = 80;

/**
 * Lays pictures out in rows, each source followed by its own results in two columns; all of them together have about the
 * shape of the view, given as its width for its height. Answers the new upper left corners, and how many sources there are.
 */
export function pictureGrid(
  pictures: readonly GridPicture[],
  viewShape: number,
): { places: Map<string, Point>; count: number } {
  const ids = new Set(pictures.map(({ id }) => id));
  const isResult = ({ from = '' }: GridPicture) => ids.has(from);
  const sources = pictures.filter((picture) => !isResult(picture));
  const placed = new Set(sources.flatMap(({ id }) => [id, ...resultsOf(id, pictures).map((result) => result.id)]));
  // Results of results, and what was made from itself, stand alone.
  const clusters = [
    ...sources.map((source) => clusterOf(source, resultsOf(source.id, pictures))),
    ...pictures.filter(({ id }) => !placed.has(id)).map((picture) => clusterOf(picture, [])),
  ];
  const area = clusters.reduce((sum, { width, height }) => sum + (width + BETWEEN) * (height + BETWEEN), 0);
  const top = Math.min(...pictures.map(({ y }) => y));
  const left = Math.min(...pictures.map(({ x }) => x));
  const places = new Map<string, Point>();
  const rows = { gap: { across: BETWEEN, down: BETWEEN }, least: Math.sqrt(area * viewShape) };
  for (const { block, x, y } of inRows(clusters, rows)) {
    for (const [id, at] of block.places) places.set(id, { x: left + x + at.x, y: top + y + at.y });
  }
  return { places, count: clusters.length };
}

function resultsOf(id: string, pictures: readonly GridPicture[]): GridPicture[] {
  return pictures.filter((picture) => picture.from === id && picture.id !== id);
}

function clusterOf(source: GridPicture, results: readonly GridPicture[]): Cluster {
  const places = new Map([[source.id, { x: 0, y: 0 }]]);
  if (results.length === 0) return { places, width: source.width, height: source.height };
  const columns = results.length === 1 ? 1 : 2;
  const widths = [0, 1]
    .slice(0, columns)
    .map((column) => Math.max(...results.filter((_, index) => index % columns === column).map(({ width }) => width)));
  const left = source.width + AFTER_SOURCE;
  let y = 0;
  for (let start = 0; start < results.length; start += columns) {
    const row = results.slice(start, start + columns);
    for (const [column, { id }] of row.entries()) {
      places.set(id, { x: left + (column === 0 ? 0 : (widths[0] ?? 0) + GAP), y });
    }
    y += Math.max(...row.map(({ height }) => height)) + GAP;
  }
  const width = left + widths.reduce((sum, each) => sum + each, 0) + (columns - 1) * GAP;
  return { places, width, height: Math.max(source.height, y - GAP) };
}
