import type { Box } from '../../stage/view/boxes';
import type { Point } from '../../stage/view/view';
import { columnsFor, inColumns } from './columns';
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
 * Lays pictures out in rows, each source followed by its own results in two columns, and pictures of one width without any
 * results in columns; all of them together have about the shape of the view, given as its width for its height. Answers the
 * new upper left corners, and how many sources there are.
 */
export function pictureGrid(
  pictures: readonly GridPicture[],
  viewShape: number,
): { places: Map<string, Point>; count: number } {
  const ids = new Set(pictures.map(({ id }) => id));
  const isResult = ({ from = '' }: GridPicture) => ids.has(from);
  const sources = pictures.filter((picture) => !isResult(picture));
  const results = new Map<string, GridPicture[]>(pictures.map(({ id }) => [id, []]));
  for (const picture of pictures) if (picture.from !== picture.id) results.get(picture.from ?? '')?.push(picture);
  const resultsOf = (source: string) => results.get(source) ?? [];
  const placed = new Set(sources.flatMap(({ id }) => [id, ...resultsOf(id).map((result) => result.id)]));
  // Results of results, and what was made from itself, stand alone.
  const clusters = [
    ...sources.map((source) => clusterOf(source, resultsOf(source.id))),
    ...pictures.filter(({ id }) => !placed.has(id)).map((picture) => clusterOf(picture, [])),
  ];
  const top = Math.min(...pictures.map(({ y }) => y));
  const left = Math.min(...pictures.map(({ x }) => x));
  const places = new Map<string, Point>();
  for (const { block, x, y } of isOfOneWidth(clusters) ? columnsOf(clusters, viewShape) : rowsOf(clusters, viewShape)) {
    for (const [id, at] of block.places) places.set(id, { x: left + x + at.x, y: top + y + at.y });
  }
  return { places, count: clusters.length };
}

function isOfOneWidth(clusters: readonly Cluster[]): boolean {
  const widths = clusters.map(({ width }) => width);
  return clusters.every(({ places }) => places.size === 1) && Math.max(...widths) - Math.min(...widths) <= 1;
}

function columnsOf(clusters: readonly Cluster[], viewShape: number) {
  const [width, count] = [clusters[0]?.width ?? 0, clusters.length];
  const averageHeight = clusters.reduce((sum, { height }) => sum + height, 0) / count;
  const nextPlace = inColumns(columnsFor({ count, width, averageHeight }, { gap: GAP, viewShape }), {
    width,
    gap: GAP,
  });
  return clusters.map((block) => ({ block, ...nextPlace(block) }));
}

function rowsOf(clusters: readonly Cluster[], viewShape: number) {
  const area = clusters.reduce((sum, { width, height }) => sum + (width + BETWEEN) * (height + BETWEEN), 0);
  return inRows(clusters, { gap: { across: BETWEEN, down: BETWEEN }, least: Math.sqrt(area * viewShape) });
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
