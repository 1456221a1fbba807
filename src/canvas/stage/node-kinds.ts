import type Konva from 'konva';
import type { TemplateResult } from 'lit-html';
import type { EdgeRecord, NodeRecord, ThumbTier } from '../../contract/canvas-state';
import type { IconName } from '../../shell/icons';
import type { Incoming } from './media/new-pictures';
import type { MediaTransform, Picture, Size } from './media/pictures';
import type { WorkOutcome } from './node-work/work-outcome';
import type { NodeDef, PortType } from './port-types';
import type { Box } from './view/box';

/** Longer sides that no thumbnail has: pictures of this size are made from their originals, for the few that fill the view. */
export type SharpEdge = 2048 | 4096 | 8192 | 16384 | 32768;

/** How sharp a picture is: its longer side at the most, or the original itself. */
export type LodQuality = ThumbTier | SharpEdge | 'full';

/** What every node's scene object carries beside the scene graph's own attributes. */
export interface NodeFields {
  vdId: string;
  vdType: string;
  vdRoom?: string;
  /** What the user calls the node. */
  vdLabel?: string;
  vdFavorite?: boolean;
  /** The node that this one was made from, or works on. */
  vdSourceId?: string;
  /** What a tool does, or has done to a picture. */
  vdToolKind?: string;
  /** The run in which it was made, where it keeps no fuller record of that. */
  vdRunId?: string;
  /** Which of the pictures that were ordered together it is, counted from 0. */
  vdBatchIndex?: number;
  /** What a node generates by; each kind knows more of it. */
  vdParams?: { readonly designMode?: unknown };
  /** The user has hidden the line from the node that this one was made from. */
  vdLineHidden?: boolean;
  /** What the node shows is final. */
  vdStar?: boolean;
  /**
   * In which quality the node shows its picture: as a thumbnail of that longer side, or whole; `placeholder` while it
   * shows none of its own. Written by the texture planner, and by whoever builds a node.
   */
  vdLodQuality?: LodQuality | 'placeholder';
  /** The higher, the further to the front; missing while the node has never been raised. In its record, `stack`. */
  vdStack?: number;
  /** Of a picture that stands on a card, and is no node by itself: what a kind tells of its nodes. */
  vdPictures?: NodePictures<CanvasNode>;
}

/** The scene object of one node on the main layer. */
export type CanvasNode = (Konva.Group | Konva.Shape) & NodeFields;

/** A node in the list of the canvas's pictures. */
interface ListedPicture {
  title: string;
  /** In a few words, below the title. */
  detail: string;
  /** What a search finds it by, beside its label, its room and its id. */
  words: string[];
  /** What a downloaded copy is called. */
  fileName: string;
  /** It stands for one of the favourites without being one. */
  hasFavorite?: boolean;
}

/** A node in words. */
export interface NodeDescription {
  short: string;
  /** All that is known of it; the short form where there is no more. */
  full?: string;
  /** For the status bar; the short form where that will do. */
  compact?: string;
  /** What the status bar says in its place while this node alone is selected: what can be done with it. */
  status?: string;
}

/** One of the pictures that the viewer shows of a node. */
interface ViewedPicture {
  label: string;
  /** What there is to say of it beside its size. */
  detail?: string;
  /** Of a node with several results, which of them. */
  resultIndex?: number;
  /** Of a picture that is merged into the node: its own room, and whether it is a final one. */
  room?: string;
  isFinal?: boolean;
}

/** What a record tells of the picture that its node would stand for. */
export interface RecordedPicture {
  /** As `picture` answers it. */
  source: string;
  label: string;
  turned: MediaTransform;
  /** As it is stored; undefined where nobody has noted it. */
  size?: Size | undefined;
  room: string;
  isFinal: boolean;
  isFavorite: boolean;
  /** What a search finds it by, beside its label and its room. */
  words: readonly string[];
}

/** What the border of a card can tell. */
export type CardMark = 'selected' | 'anchor' | 'failed' | 'upscaled';

/** A small mark in one of a node's upper corners. Several stand beside one another. */
export interface Badge {
  side: 'left' | 'right';
  /** Its size, and how far it stands from the node's edges, in pixels at every zoom. */
  width: number;
  height: number;
  inset: number;
  /** All of these are in world units instead. */
  growsWithCard?: true;
  /** Draws it from its upper left corner on. */
  draw(pen: CanvasRenderingContext2D): void;
  /** What it says when the pointer rests on it. */
  tip?: string;
}

/** What shines behind a node while it is selected. */
export interface GlowStyle {
  color: string;
  /** In pixels of the screen, at every zoom. */
  blur: number;
  opacity: number;
}

/**
 * What a panel shows, from top to bottom. It is worked out anew from the node whenever that may have changed; fields
 * keep their focus, lists stay where they were scrolled to.
 */
export interface PanelContent {
  title: string;
  /** Beside the title, in small letters. */
  detail?: string;
  icon?: IconName;
  /** Buttons at the end of the head. */
  actions?: TemplateResult;
  body: TemplateResult;
  /** Below the body, where it stays while that is scrolled: the main button. */
  foot?: TemplateResult;
  /** How it is with the node, in a line at the panel's end. */
  status?: string;
  /** Beside the status, in small letters. */
  hint?: string;
}

/** Kinds that have one are edited on the canvas itself: a panel on the page stands there in place of a card. */
export interface NodePanel<Live extends CanvasNode = CanvasNode> {
  render(node: Live): PanelContent;
  /** What the panel's styles go by. */
  class(node: Live): string;
  /** In world units. What does not fit into it is scrolled. */
  size(node: Live): Size;
}

/** A node's part on the way from photographs to a proposal. */
export interface Arranging {
  /** The others stand around it. */
  isHub?: true;
  /** Kinds without one stand where their tool, or the way they are connected, puts them. */
  stage?: 'references' | 'results' | 'side' | 'design';
  /** Within the stage, from the top. */
  order?: number;
}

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

/** A picture that is made when it is wanted. */
export interface MadePicture {
  /** Another one for every other picture. */
  version: string;
  /**
   * Makes it of what the node was when it was asked: an address or a data URL. Its full size will always do; where `pixels`
   * are given, no more are needed on the longer side.
   */
  make(pixels?: number): Promise<string>;
}

/** What a kind whose nodes show pictures, or stand for one, tells of them. */
interface NodePictures<Live extends CanvasNode> {
  /**
   * The picture that the node stands for: the name of a stored file, or an address; empty without one. `resultIndex`
   * asks a node that has several for another than the one that it shows.
   */
  picture(node: Live, resultIndex?: number): string;
  /** The full size of that picture, where the node knows it. */
  fullSize?(node: Live): Size | undefined;
  /** How the picture is turned where it is not turned with the node. */
  turned?(node: Live, resultIndex?: number): MediaTransform | undefined;
  /** The picture of a node that is not on the canvas now, because another stands in its place. */
  recorded?(record: NodeRecord): RecordedPicture;
  /** What the node shows as its picture now, the placeholder included. Kinds that show pictures have this and `showElement`. */
  element?(node: Live): Picture | undefined;
  /** Shows the same picture sharper or less sharp. The first one settles the size of a card whose record has none. */
  showElement?(node: Live, picture: Picture): void;
  /**
   * What others get of the node in place of that picture, such as a photograph with all that was drawn on it: on their
   * cards, and when it leaves the canvas. Undefined where the picture itself will do.
   */
  handedOn?(node: Live, resultIndex?: number): MadePicture | undefined;
  /** Reads the picture with about so many pixels on its longer side, where `picture` is no place to read it from. */
  read?(node: Live, pixels: number): Promise<Picture> | undefined;
  /** What was stored at a web address is a file of the project now, of this name. */
  stored?(node: Live, address: string, name: string): void;
  /** The node is a picture of its own, that can be compared with others, kept and handed on. */
  isMedia?: true;
  /** What the viewer shows of the node, the picture that the card shows first of all. Kinds without it are not in it. */
  viewed?(node: Live): ViewedPicture[];
  /** How the list of the canvas's pictures shows the node. Kinds without it are not listed, nor is a node without an answer. */
  listed?(node: Live): ListedPicture | undefined;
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
interface NodeInGraph<Live extends CanvasNode> {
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
  /** An edge that ended at the node has gone. Answers what an undo must put back beside the edge. */
  inputRemoved?(node: Live, edge: Readonly<EdgeRecord>): LostInput<Live> | undefined;
  /** The edges in whose place this one is seen: the node stands for others, which are not on the canvas now. */
  seenFor?(node: Live, edge: Readonly<EdgeRecord>): readonly EdgeRecord[];
  /** The nodes whose pictures others get of it: those that it has made, or that are merged into it. Its own unless told otherwise. */
  gives?(node: Live): readonly CanvasNode[];
  /** The nodes whose pictures it hands on as cameras, by their ids. It is a camera by itself unless told otherwise. */
  cameras?(node: Live): readonly string[] | undefined;
  /** The node is a copy, and has the inputs that were copied along. It can have others connected, too. */
  copied?(node: Live): void;
  /** The nodes that it was made of, beside the one that its `vdSourceId` names. */
  sources?(node: Live): readonly string[];
  /** The lines that say what it was made from, where its edges do not. */
  links?(node: Live): LineageLink[];
  /** The user hides one of them, or shows it again. */
  hideLink?(node: Live, role: LineageLink['role'], isHidden: boolean): void;
}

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

/** What a kind's nodes are called. */
interface NodeWords<Live extends CanvasNode> {
  describe(node: Live): NodeDescription;
  /** Several that have been framed together, with what can be done with them. */
  framed?: string;
}

/** How a step is to be carried out. */
export interface StepWishes {
  /** Only what is missing is made: what has been paid for is not bought again. */
  goesOn?: boolean | undefined;
  /** What is there already is made anew, where the step would leave it as it is. */
  anew?: boolean | undefined;
  /** The ids of all nodes whose steps are carried out together: some work from what others are still to make. */
  along?: ReadonlySet<string> | undefined;
}

/** What is known of a step before it is carried out. */
interface StepAhead {
  /** What it does, in a few words. */
  label?: string | undefined;
  /** What the user has to do first: a workflow waits there. */
  awaits?: string | undefined;
  /** What it makes is looked over by the user before anything else goes on from there. */
  isReviewed?: boolean;
  /** How many pictures it orders. */
  pictures?: number;
  /** How often it asks a model for words, at most. */
  questions?: number;
}

/** What a kind's nodes do for the user. */
interface NodeWork<Live extends CanvasNode> {
  /** The id of the AI engine that the node works with; empty without one. */
  engine?(node: Live): string;
  /**
   * Carries out what the node is there for, as a step of a workflow: without a press, and wherever the user looks. Kinds
   * without it have nothing that could be done for the user.
   */
  step?(node: Live, wishes?: StepWishes): Promise<WorkOutcome>;
  /** What such a step would be now. */
  ahead?(node: Live, wishes?: StepWishes): StepAhead;
  /** Keeps the last words of what was done for the node. */
  keepWords?(node: Live, words: string): void;
}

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
