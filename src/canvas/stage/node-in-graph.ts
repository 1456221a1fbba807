import type { EdgeRecord } from '../../contract/canvas-state';
import type { CanvasNode } from './canvas-node';
import type { NodeDef, PortType } from './port-types';

/** A line from a picture to what was made from it. It is no edge: it carries nothing, and can be hidden. */
export interface LineageLink {
  role: 'generation' | 'ref' | 'gen';
  /** The id of the node at its beginning. */
  from: string;
  isHidden: boolean;
}

/** What a node has lost with one of its inputs. */
export interface LostInput<Live extends CanvasNode = CanvasNode> {
  /** The edge is back. The node may have been made anew meanwhile. */
  putBack(node: Live): void;
}

/** Says at which input a new edge ends when nobody has named one. */
export interface ConnectionRule {
  /** An input of the kind that the rule is for. */
  port: string;
  accept(source: CanvasNode): boolean;
  /** How many edges land there by themselves; as many as the input takes when left out. */
  max?(target: CanvasNode): number;
}

/** How the nodes of a kind hang together with others, by edges and by the lines that say what they were made from. */
export interface NodeInGraph<Live extends CanvasNode> {
  /** The ports of a kind that the graph does not know by itself. Without them, its nodes are not connected. */
  ports?: NodeDef;
  /** What its inputs take by themselves, the first to be filled first. Without them, each takes what fits, in their order. */
  rules?: readonly ConnectionRule[];
  /** The node can be connected wherever a picture is wanted. Plain pictures always can. */
  feedsMedia?: true;
  /** The input at which the node gets what it works on, which its `vdSourceId` names from then on. */
  sourcePort?: string;
  /** The port types that the node takes or offers, where it has not all the inputs or outputs of its kind. */
  inputTypes?(node: Live): readonly PortType[] | undefined;
  outputTypes?(node: Live): readonly PortType[];
  /**
   * A new edge ends at the node. What is loaded, copied or brought back has its inputs already. Nothing is bought for one that
   * the user has not asked for.
   */
  inputAdded?(node: Live, edge: Readonly<EdgeRecord>, isAsked: boolean): void;
  /**
   * The user draws an edge that is there already. Answers how the node gets again what that brought, where the user has taken
   * it out since: as an undo step of its own.
   */
  broughtAgain?(node: Live, from: CanvasNode): (() => void) | undefined;
  /** An edge that ended at the node has gone. Answers what an undo must put back beside the edge. */
  inputRemoved?(node: Live, edge: Readonly<EdgeRecord>): LostInput<Live> | undefined;
  /** The edges in whose place this one is seen: the node stands for others, which are not on the canvas now. */
  seenFor?(node: Live, edge: Readonly<EdgeRecord>): readonly EdgeRecord[];
  /** The nodes whose pictures others get of it: those that it has made, or that are merged into it. Its own unless told otherwise. */
  gives?(node: Live): readonly CanvasNode[];
  /** The nodes whose pictures it hands on as cameras, by their ids. It is a camera by itself unless told otherwise. */
  cameras?(node: Live): readonly string[] | undefined;
  /**
   * The node is a copy, and has the inputs that were copied along: `newId` answers the id of a node's copy. It can have others
   * connected, too.
   */
  copied?(node: Live, newId: (id: unknown) => unknown): void;
  /** The nodes that it was made of, beside the one that its `vdSourceId` names. */
  sources?(node: Live): readonly string[];
  /** The lines that say what it was made from, where its edges do not. */
  links?(node: Live): LineageLink[];
  /** The user hides one of them, or shows it again. */
  hideLink?(node: Live, role: LineageLink['role'], isHidden: boolean): void;
}
