import { grouped } from '../../../../contract/grouped';

/** Pixels as a canvas gives them: red, green, blue and opacity, from 0 to 255. */
interface PixelGrid {
  data: Uint8ClampedArray;
  width: number;
  height: number;
}

type Colour = readonly [red: number, green: number, blue: number];

/** The ground is what most of the picture's edge shows. What cuts through the edge elsewhere belongs to the subject. */
const SHARE_OF_EDGE = 0.7;
const MOST_COLOURS = 4;

/** Colours so near each other are one colour of the ground. */
const ALIKE = 36;
/** What is hardly there has no colour that anybody sees. */
const SEEN_OPACITY = 16;
/** How far a pixel's colour may be from the nearest of these: shadows and light fall on the ground. */
const REACH = 72;
/** How far it may be from the pixel beside it. The outline of the subject is a larger step. */
const STEP = 16;

/**
 * Which pixels show the ground that the subject of a picture stands before: 1 for these, 0 for all others. It is filled
 * from the edges inwards, so that the same colour within the subject stays. What is transparent is ground by itself.
 */
export function groundOf({ data, width, height }: PixelGrid): Uint8Array {
  const colourAt = (place: number): Colour => [
    data[4 * place] ?? 0,
    data[4 * place + 1] ?? 0,
    data[4 * place + 2] ?? 0,
  ];
  const isSeen = (place: number) => (data[4 * place + 3] ?? 0) >= SEEN_OPACITY;
  const edge = edgeOf(width, height).filter(isSeen);
  const colours = commonColours(edge.map(colourAt));
  const isNear = (colour: Colour, reach: number) => colours.some((one) => distance(one, colour) < reach);

  const ground = Uint8Array.from({ length: width * height }, (_, place) => (isSeen(place) ? 0 : 1));
  const open: number[] = [];
  const take = (place: number) => {
    ground[place] = 1;
    open.push(place);
  };
  for (const place of edge) if (!ground[place] && isNear(colourAt(place), ALIKE)) take(place);
  for (let place = open.pop(); place !== undefined; place = open.pop()) {
    const here = colourAt(place);
    const column = place % width;
    const beside = [column > 0 ? place - 1 : -1, column < width - 1 ? place + 1 : -1, place - width, place + width];
    for (const next of beside) {
      if (next < 0 || next >= ground.length || ground[next]) continue;
      const there = colourAt(next);
      if (distance(here, there) < STEP && isNear(there, REACH)) take(next);
    }
  }
  return ground;
}

function edgeOf(width: number, height: number): number[] {
  const rows = Array.from({ length: height }, (_, row) => [row * width, (row + 1) * width - 1]);
  const columns = Array.from({ length: width }, (_, column) => [column, (height - 1) * width + column]);
  return [...new Set([...rows, ...columns].flat())];
}

/** The colours that together make up most of these, the most frequent first. */
function commonColours(colours: readonly Colour[]): Colour[] {
  const common: Colour[] = [];
  let left = colours;
  while (common.length < MOST_COLOURS && left.length > colours.length * (1 - SHARE_OF_EDGE)) {
    const most = mostFrequent(left);
    common.push(most);
    left = left.filter((colour) => distance(colour, most) > ALIKE);
  }
  return common;
}

function mostFrequent(colours: readonly Colour[]): Colour {
  const alike = grouped(colours.map((colour) => [colour.map((part) => part >> 4).join(), colour]));
  const [most = []] = [...alike.values()].sort((one, other) => other.length - one.length);
  const mean = (part: 0 | 1 | 2) => most.reduce((sum, colour) => sum + colour[part], 0) / Math.max(1, most.length);
  return [mean(0), mean(1), mean(2)];
}

function distance([red, green, blue]: Colour, [otherRed, otherGreen, otherBlue]: Colour): number {
  return Math.hypot(red - otherRed, green - otherGreen, blue - otherBlue);
}
