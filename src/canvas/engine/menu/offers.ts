import { canRun, command, runCommand } from '../../../shell/keys/commands';
import { keyText } from '../../../shell/keys/key-text';
import type { CanvasNode } from '../node-kinds';
import type { Point } from '../view/view';
import type { MenuEntry } from './menu';

/** An entry that one of several features brings into a menu. */
export interface PlacedEntry extends MenuEntry {
  /**
   * Where it stands, counted from the top. Every ten places are a group, and a line parts the groups.
   *
   * - canvas: import 10, paste 11 · new nodes from 20 on · arrange all 30, lines 31, fit 32;
   * - nodes: from 10 on as their kind has them · delete 90.
   */
  place: number;
  /** Whether it stands there at all. */
  when?: boolean;
}

type Offer<Subject> = (subject: Subject) => readonly PlacedEntry[];

const forCanvas: Offer<Point | undefined>[] = [];
const forNodes = new Map<string, Offer<CanvasNode>[]>();

/**
 * Adds entries to the menu of the empty canvas. They are asked for whenever it opens, with the world point under the
 * pointer; none when it opens by key.
 */
export function registerCanvasMenu(offer: Offer<Point | undefined>): void {
  forCanvas.push(offer);
}

/** The same for the menu of every node of these kinds. */
export function registerNodeMenu(kinds: readonly string[], offer: Offer<CanvasNode>): void {
  for (const kind of kinds) forNodes.set(kind, [...(forNodes.get(kind) ?? []), offer]);
}

/** An entry that does what a command does, and says what its record says. */
export function commandEntry(place: number, id: string): PlacedEntry {
  const shown = command(id);
  return {
    place,
    id,
    label: shown?.menuLabel ?? shown?.label ?? '',
    icon: shown?.icon ?? 'info',
    keys: shown ? keyText(shown) : '',
    isDisabled: !shown || !canRun(shown),
    run: () => runCommand(id),
  };
}

export function canvasMenu(at?: Point): (MenuEntry | 'line')[] {
  return inGroups(forCanvas.flatMap((offer) => offer(at)));
}

export function nodeMenu(node: CanvasNode): (MenuEntry | 'line')[] {
  return inGroups((forNodes.get(node.vdType) ?? []).flatMap((offer) => offer(node)));
}

function inGroups(entries: readonly PlacedEntry[]): (MenuEntry | 'line')[] {
  const inOrder = entries.filter(({ when = true }) => when).toSorted((one, other) => one.place - other.place);
  const group = (entry?: PlacedEntry) => entry && Math.floor(entry.place / 10);
  return inOrder.flatMap((entry, place) =>
    place > 0 && group(entry) !== group(inOrder[place - 1]) ? ['line', entry] : [entry],
  );
}
