import { grouped } from '../../../contract/grouped';
import type { Box } from '../../stage/view/boxes';
import type { Point } from '../../stage/view/view';
import { columnsFor, inColumns } from './columns';
import { inRows } from './in-rows';

export interface GridPicture extends Box {
  id: string;
  /** The picture that it was made from. */
  from?: string | undefined;
  /** The client's room that it shows. */
  room?: string | undefined;
}

/** Pictures with their places from their upper left corner. */
export interface PictureBlock {
  places: Map<string, Point>;
  width: number;
  height: number;
}

const AFTER_SOURCE = 60;
const GAP = 40;
const BETWEEN = 80;
const BETWEEN_ROOMS = 160;

/** A block in a larger one. */
type Placed = Point & { block: PictureBlock };

/**
 * Lays pictures out in rows, each source followed by its own results in two columns, and pictures of one width without any
 * results in columns; each of the client's rooms by itself. All of them together have about the shape of the view, given as
 * its width for its height. `count` is how many sources there are.
 */
export function pictureGrid(pictures: readonly GridPicture[], viewShape: number): PictureBlock & { count: number } {
  const clusters = clustersOf(pictures);
  const rooms = [...grouped(clusters.map((cluster) => [cluster.room, cluster])).values()].map((room) =>
    together(isOfOneWidth(room) ? columnsOf(room, viewShape) : rowsOf(room, viewShape)),
  );
  const tables = rooms.map((_, place) => tableOf(rooms, place + 1));
  return { ...together(largestInView(tables, viewShape)), count: clusters.length };
}

/** Of several ways to place the same blocks, the one that is seen largest in a view of this shape. */
function largestInView(ways: readonly Placed[][], viewShape: number): Placed[] {
  const sizeInView = (placed: readonly Placed[]) => {
    const { width, height } = sizeOf(placed);
    return Math.max(width / viewShape, height);
  };
  return ways.toSorted((one, other) => sizeInView(one) - sizeInView(other))[0] ?? [];
}

export function together(placed: readonly Placed[]): PictureBlock {
  const places = placed.flatMap(({ block, x, y }) =>
    [...block.places].map(([id, at]) => [id, { x: x + at.x, y: y + at.y }] as const),
  );
  return { places: new Map(places), ...sizeOf(placed) };
}

function sizeOf(placed: readonly Placed[]) {
  return {
    width: Math.max(...placed.map(({ block, x }) => x + block.width)),
    height: Math.max(...placed.map(({ block, y }) => y + block.height)),
  };
}

/** Blocks in rows of so many, those below one another from one edge. */
function tableOf(blocks: readonly PictureBlock[], columns: number): Placed[] {
  const rows = Array.from({ length: Math.ceil(blocks.length / columns) }, (_, row) =>
    blocks.slice(row * columns, (row + 1) * columns),
  );
  const widths = Array.from({ length: columns }, (_, column) =>
    Math.max(...rows.map((row) => row[column]?.width ?? 0)),
  );
  let y = 0;
  return rows.flatMap((row) => {
    let x = 0;
    const placed = row.map((block, column) => {
      const place = { block, x, y };
      x += (widths[column] ?? 0) + BETWEEN_ROOMS;
      return place;
    });
    y += Math.max(...row.map(({ height }) => height)) + BETWEEN_ROOMS;
    return placed;
  });
}

/** Each source with its results, by the room of the source. */
function clustersOf(pictures: readonly GridPicture[]): (PictureBlock & { room: string })[] {
  const ids = new Set(pictures.map(({ id }) => id));
  const isResult = ({ from = '' }: GridPicture) => ids.has(from);
  const sources = pictures.filter((picture) => !isResult(picture));
  const results = new Map<string, GridPicture[]>(pictures.map(({ id }) => [id, []]));
  for (const picture of pictures) if (picture.from !== picture.id) results.get(picture.from ?? '')?.push(picture);
  const resultsOf = (source: string) => results.get(source) ?? [];
  const placed = new Set(sources.flatMap(({ id }) => [id, ...resultsOf(id).map((result) => result.id)]));
  // Results of results, and what was made from itself, stand alone.
  const alone = pictures.filter(({ id }) => !placed.has(id));
  return [
    ...sources.map((source) => ({ room: source.room ?? '', ...clusterOf(source, resultsOf(source.id)) })),
    ...alone.map((picture) => ({ room: picture.room ?? '', ...clusterOf(picture, []) })),
  ];
}

function isOfOneWidth(clusters: readonly PictureBlock[]): boolean {
  const widths = clusters.map(({ width }) => width);
  return clusters.every(({ places }) => places.size === 1) && Math.max(...widths) - Math.min(...widths) <= 1;
}

function columnsOf(clusters: readonly PictureBlock[], viewShape: number) {
  const [width, count] = [clusters[0]?.width ?? 0, clusters.length];
  const averageHeight = clusters.reduce((sum, { height }) => sum + height, 0) / count;
  const nextPlace = inColumns(columnsFor({ count, width, averageHeight }, { gap: GAP, viewShape }), {
    width,
    gap: GAP,
  });
  return clusters.map((block) => ({ block, ...nextPlace(block) }));
}

function rowsOf(clusters: readonly PictureBlock[], viewShape: number) {
  return inRows(clusters, { gap: { across: BETWEEN, down: BETWEEN }, viewShape });
}

function clusterOf(source: GridPicture, results: readonly GridPicture[]): PictureBlock {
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
