import { type SoftItem, softItemBox, softItemPlacements } from '../items';
import { isSamePlace } from '../seen-places';

type IsSame = (one: SoftItem, other: SoftItem) => boolean;

/** The texts that a later look at the pictures may add, but not change. */
const TEXTS = ['category', 'material', 'color', 'note', 'cropThumb'] as const;

const isThere: IsSame = (one, other) =>
  softItemPlacements(one).some((place) => softItemPlacements(other).some((another) => isSamePlace(place, another))) &&
  agree(one.category, other.category);

const isSoCalled: IsSame = (one, other) => plain(one.name) === plain(other.name);

const isAlike: IsSame = (one, other) =>
  isSoCalled(one, other) &&
  agree(one.category, other.category) &&
  agree(one.material, other.material) &&
  agree(one.color, other.color);

/** How a piece is known again, the surest first: the user may have given it another name. */
const SIGNS: readonly IsSame[] = [(one, other) => isThere(one, other) && isSoCalled(one, other), isThere, isAlike];

/** A list with what was found in the pictures now. What the user has written or counted stays; `added` are new to the list. */
export function mergeSoftItems(
  now: readonly SoftItem[],
  found: readonly SoftItem[],
): { items: SoftItem[]; added: number } {
  const known = now.map((item) => ({ ...item }));
  const pieces = eachOnce(found);
  const matches = new Map<SoftItem, SoftItem>();
  for (const isSame of SIGNS) {
    for (const piece of pieces) {
      const taken = new Set(matches.values());
      const match = !matches.has(piece) && known.find((item) => !taken.has(item) && isSame(item, piece));
      if (match) matches.set(piece, match);
    }
  }
  for (const [piece, item] of matches) {
    add(item, piece);
    // It may look otherwise in a new rendering.
    item.cropThumb = piece.cropThumb || item.cropThumb;
  }
  const left = pieces.filter((piece) => !matches.has(piece));
  return { items: [...known, ...left], added: left.length };
}

/** Models name a piece once for each picture, or for each of several that are alike. */
function eachOnce(found: readonly SoftItem[]): SoftItem[] {
  const pieces: SoftItem[] = [];
  for (const item of found) {
    const same = pieces.find((piece) => isAlike(piece, item));
    if (!same) {
      pieces.push({ ...item });
      continue;
    }
    add(same, item);
    const seen = softItemPlacements(same).map(({ sourceNodeId }) => sourceNodeId);
    same.qty = Math.max(same.qty, ...seen.map((id) => seen.filter((other) => other === id).length));
  }
  return pieces;
}

function add(item: SoftItem, piece: SoftItem): void {
  for (const field of TEXTS) item[field] ||= piece[field];
  if (!item.isCounted && !item.confirmed) item.qty = Math.max(item.qty, piece.qty);
  const placements = softItemPlacements(item);
  for (const place of softItemPlacements(piece)) {
    if (!placements.some((other) => isSamePlace(other, place))) placements.push(place);
  }
  item.placements = placements;
  const [first] = placements;
  if (first && !softItemBox(item)) {
    const { sourceNodeId, image, box } = first;
    Object.assign(item, { sourceNodeId, image, box });
  }
}

/** Nothing said contradicts nothing. */
function agree(one: string, other: string): boolean {
  return !plain(one) || !plain(other) || plain(one) === plain(other);
}

function plain(text: string): string {
  return text.toLowerCase().replace(/\s+/g, '');
}
