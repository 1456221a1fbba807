import type { IconName } from '../../shell/icons';
import type { CanvasNode } from './canvas-node';
import type { Incoming } from './media/new-pictures';

/** Pictures that a node is given, in whatever way they come. */
export interface GivenPictures {
  /** Those of the canvas, which stay where they are. */
  nodes: readonly CanvasNode[];
  /** Those from outside: no file of the project yet, and not all of them need be pictures. */
  incoming: readonly Incoming[];
}

type MaybeAsked = Record<string, unknown> | null | Promise<Record<string, unknown> | null>;

/** How the menus offer a new node of a kind. */
export interface NodeCreation {
  /** What they call it. The menu of the canvas adds that it is a node. */
  label: string;
  /** What they call it where it is made for another node, and called otherwise then. */
  labelFor?(source: CanvasNode): string;
  /** What it is for, where its name alone does not say so: the menu of the canvas adds that, too. */
  aim?: string;
  icon?: IconName;
  /** Its section at the loose end of an edge. */
  section?: 'nodes' | 'tools';
  /** Right before or after another entry, by its `id`. */
  before?: string;
  after?: string;
  /** Whether it is offered to a node that it would be connected with. */
  suits?(other: CanvasNode): boolean;
  /** All selected pictures feed it, and not only a single one. */
  takesSeveral?: true;
  /** From the menu of the canvas it comes unconnected: its first picture sets work going that is paid for. */
  isMadeAlone?: true;
  /** The menus of these kinds of nodes offer it, too, to stand beside the node. */
  besides?: readonly string[];
  /** Whoever makes it from a menu goes on in its editor: always or, if it is `fed`, when there is something in it. */
  isOpened?: true | 'fed';
  /**
   * What its record says from the beginning; `from` feeds it, and `room` is where it would be. It may ask the user: null when
   * there is to be none.
   */
  record?(from: readonly CanvasNode[], room: string): MaybeAsked;
}
