import { canRun, command, runCommand } from '../../../shell/keys/commands';
import { keyText } from '../../../shell/keys/key-text';
import { inSections, type Placed } from '../../../shell/list-sections';
import type { CanvasNode } from '../canvas-node';
import type { Point } from '../view/view';
import type { MenuEntry } from './menu';

/** What comes onto the canvas, what is made there, and how all of it is seen. */
const CANVAS_SECTIONS = ['add', 'create', 'view'] as const;

/** The node itself, what it shows, what can follow it, what begins anew, and its end. */
const NODE_SECTIONS = ['node', 'content', 'next', 'anew', 'delete'] as const;

/** An entry that one of several features brings into a menu. A line parts the sections. */
export type OfferedEntry<Section extends string> = MenuEntry &
  Placed<Section> & {
    /** Whether it stands there at all. */
    when?: boolean;
  };

export type NodeEntry = OfferedEntry<(typeof NODE_SECTIONS)[number]>;

type CanvasOffer = (at?: Point) => readonly OfferedEntry<(typeof CANVAS_SECTIONS)[number]>[];
type NodeOffer = (node: CanvasNode) => readonly NodeEntry[];

const forCanvas: CanvasOffer[] = [];
const forNodes: { kinds: readonly string[] | 'all'; offer: NodeOffer }[] = [];

/**
 * Adds entries to the menu of the empty canvas. They are asked for whenever it opens, with the world point under the
 * pointer; none when it opens by key.
 */
export function registerCanvasMenu(offer: CanvasOffer): void {
  forCanvas.push(offer);
}

/** Adds entries to the menu of every node of these kinds, or of any. */
export function registerNodeMenu(kinds: readonly string[] | 'all', offer: NodeOffer): void {
  forNodes.push({ kinds, offer });
}

/** An entry that does what a command does, and says what its record says. */
export function commandEntry(id: string): MenuEntry {
  const shown = command(id);
  return {
    id,
    label: shown?.menuLabel ?? shown?.label ?? '',
    icon: shown?.icon ?? 'info',
    keys: shown ? keyText(shown) : '',
    isDisabled: !shown || !canRun(shown),
    run: () => runCommand(id),
  };
}

export function canvasMenu(at?: Point): (MenuEntry | 'line')[] {
  const entries = forCanvas.flatMap((offer) => offer(at));
  return withLines(inSections(CANVAS_SECTIONS, entries));
}

export function nodeMenu(node: CanvasNode): (MenuEntry | 'line')[] {
  const asked = forNodes.filter(({ kinds }) => kinds === 'all' || kinds.includes(node.vdType));
  const entries = asked.flatMap(({ offer }) => offer(node));
  return withLines(inSections(NODE_SECTIONS, entries));
}

function withLines(sections: readonly OfferedEntry<string>[][]): (MenuEntry | 'line')[] {
  return sections
    .map((section) => section.filter(({ when = true }) => when))
    .filter(({ length }) => length > 0)
    .flatMap((section, place) => (place > 0 ? ['line' as const, ...section] : section));
}
