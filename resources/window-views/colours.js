/** Colours are light: [red, green, blue], where 1 is as bright as paper in the sun. */

export const mix = (from, to, share) => from.map((value, place) => value + (to[place] - value) * share);
export const scaled = (colour, by) => colour.map((value) => value * by);
export const added = (one, other) => one.map((value, place) => value + other[place]);
export const filtered = (one, other) => one.map((value, place) => value * other[place]);

/** How far a value has come from one to another, from 0 to 1, without a kink at either end. */
export function between(from, to, value) {
  const share = Math.min(1, Math.max(0, (value - from) / (to - from)));
  return share * share * (3 - 2 * share);
}

/** The colour at a place among stops: [place, colour], the lowest first. */
export function gradient(stops, place) {
  const next = stops.findIndex(([at]) => at >= place);
  if (next === 0) return stops[0][1];
  if (next < 0) return stops.at(-1)[1];
  const [[from, one], [to, other]] = [stops[next - 1], stops[next]];
  return mix(one, other, (place - from) / (to - from));
}
