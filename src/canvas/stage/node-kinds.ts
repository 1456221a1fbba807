import type Konva from 'konva';
import type { NodeRecord } from '../../contract/canvas-state';
import type { CanvasNode } from './canvas-node';
import type { GivenPictures, NodeCreation } from './node-creation';
import type { NodeInGraph } from './node-in-graph';
import type { Arranging, Badge, CardMark, GlowStyle, NodePanel, NodeWords } from './node-looks';
import type { NodePictures } from './node-pictures';
import type { NodeWork } from './node-steps';
import type { Box } from './view/box';

/**
 * All that the canvas asks of one kind of node. A kind is written in its own folder and registered
 * once at start; nothing below switches on a kind's name.
 */
export interface NodeKind<Live extends CanvasNode = CanvasNode> {
  type: string;
  /**
   * Makes the live node from its record, puts it on the main layer and the node list, and binds its events. With
   * `deferMedia` it is there at once, and shows a placeholder until `showElement` brings the picture.
   */
  build(record: NodeRecord, options: { deferMedia: boolean }): Live | Promise<Live>;
  /**
   * Makes the node from its record, but nowhere on the canvas: it is merged into a card, and others still ask for its
   * picture. Kinds without it only say which node it is, and what it was made from.
   */
  recall?(record: NodeRecord): Live;
  /** The node's record. The same node always gives the same text: keys in fixed order, empty ones left out. */
  write(node: Live): NodeRecord;
  /**
   * A copy's record with `newId` of each node that it names: a node that was copied along has a new id, any other keeps
   * its own. Kinds without it name no others.
   */
  remapIds?(record: NodeRecord, newId: (id: unknown) => unknown): NodeRecord;
  /** The nodes that it holds, by their ids: those of a copy have new ones, too. */
  members?(record: NodeRecord): readonly string[];
  /**
   * What else a record needs in another project, because it is stored beside the nodes, or in others that may stay behind.
   * `build` finds it there, and takes over what that project has none of.
   */
  carried?(record: NodeRecord): Record<string, unknown>;
  /** Without it, the menus offer none by themselves. */
  create?: NodeCreation;
  /** Kinds without it glow like plain pictures. */
  glow?: GlowStyle;
  /** What the card's border tells while the node is not selected. That of most is a fine line. */
  mark?(node: Live): CardMark | undefined;
  badges?(node: Live): readonly Badge[];
  /** The part of the card whose corners the badges stand in, in its own units: all of it unless they would cover its head. */
  badgeArea?: Box;
  /** In place of a card. */
  panel?: NodePanel<Live>;
  /** Shows the node large. A second click on it asks for this; kinds without it are selected by every click. */
  open?(node: Live): unknown;
  /**
   * Takes pictures that are let go on the node, pasted there, or handed over by another feature, as one undo step. `zone` is
   * the part of its panel that they are meant for, by its `data-picture-zone`; empty for the node itself. Kinds without it
   * take none.
   */
  takePictures?(node: Live, pictures: GivenPictures, zone: string): unknown;
  /**
   * Whether it would take a picture there now: one of these of the canvas or, without any, one from outside. It always
   * would, unless told otherwise.
   */
  hasRoomForPictures?(node: Live, zone: string, nodes: readonly CanvasNode[]): boolean;
  /**
   * The wheel is turned over the node, at a point in its own units: so many notches nearer. Answers whether that was for the
   * node; if not, and while the canvas is being moved, the canvas is zoomed.
   */
  turnWheel?(node: Live, notches: number, at: Pick<Box, 'x' | 'y'>): boolean;
  /**
   * The node can be merged into a group's card: as a `member` that is chosen, or also as part of the `network` that is
   * merged with the one node that is.
   */
  grouping?: 'member' | 'network';
  /** Where the node stands when all that hangs together is put in order. */
  arranging?: Arranging;
  /** Kinds without them have none. */
  pictures?: NodePictures<Live>;
  graph?: NodeInGraph<Live>;
  /** Kinds without them are described by their label and size. */
  words?: NodeWords<Live>;
  work?: NodeWork<Live>;
}

const kinds = new Map<string, NodeKind>();

export function registerNodeKind(kind: NodeKind): void {
  kinds.set(kind.type, kind);
}

/** The registered kind; undefined for one that this version cannot build. */
export function nodeKind(type: string): NodeKind | undefined {
  return kinds.get(type);
}

/** All that are registered, in the order in which they were. */
export function nodeKinds(): NodeKind[] {
  return [...kinds.values()];
}

/** What there is to know of a node's picture, or of one on a card. */
export function picturesOf(node: CanvasNode): NodePictures<CanvasNode> | undefined {
  return node.vdPictures ?? nodeKind(node.vdType)?.pictures;
}

/** The node that a shape belongs to; null for the stage and for what lies between the nodes. */
export function nodeFromTarget(target: Konva.Node | null): CanvasNode | null {
  for (let at = target; at; at = at.getParent()) if (isCanvasNode(at)) return at;
  return null;
}

function isCanvasNode(node: Konva.Node): node is CanvasNode {
  return 'vdId' in node && !('vdPictures' in node);
}
