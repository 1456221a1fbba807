import type { Piece } from '../canvas/cards/pieces';
import type { CanvasNode } from '../canvas/stage/canvas-node';
import type { LostInput } from '../canvas/stage/node-in-graph';
import type { NodeDescription } from '../canvas/stage/node-looks';
import type { MadePicture } from '../canvas/stage/node-pictures';
import type { StepWishes } from '../canvas/stage/node-steps';
import type { WorkOutcome } from '../canvas/stage/node-work/work-outcome';
import type { PicturePlace } from '../canvas/stage/textures/card-pictures';
import type { Point } from '../canvas/stage/view/view';
import type { EdgeRecord, NodeRecord } from '../contract/canvas-state';
import type { IconName } from '../shell/icons';
import type { Placed } from '../shell/list-sections';
import type { DrawOp, StoredOp } from './drawing/shapes';
import type { ToolFields, ToolNode } from './tool-node';

/** Where menus offer a tool. */
interface ToolOffer {
  /** What they call it, where that is not its label. */
  label?: string;
  /** Its place on the island over a picture; without one, it is not there. */
  island?: Placed<'edit' | 'improve' | 'choose'>;
  /** Its place among the tools at the loose end of an edge. */
  next?: Pick<Placed<'tools'>, 'before' | 'after'>;
  /** Whether it is offered for this picture; for each, unless told otherwise. */
  when?(source: CanvasNode): boolean;
}

/**
 * All there is to know of one tool: `registerTool` in the start function of its folder is all that it takes. `Own` are the
 * fields that its cards have beside those of all tools.
 */
export interface Tool<Own extends object = object> {
  /** As it is stored. */
  kind: string;
  label: string;
  subtitle: string;
  icon: IconName;
  /** Tools without it come from stored projects only. */
  offered?: ToolOffer;
  /**
   * From the card's upper edge to the picture, and how high what stands below the picture is: the rows of buttons, and what
   * follows them.
   */
  layout: { top: number; rows: number; tail: number };
  /** How high the picture's place is on new cards, where that does not follow from the picture. */
  previewHeight?: number;
  /** What a record says beside what those of all tools do; anything can stand there. */
  read(record: NodeRecord): Own;
  /** The tool's own fields for the record, empty ones left out. */
  write(card: ToolNode<Own>): Record<string, unknown>;
  /** A copy's fields with the new ids of the nodes that were copied along. */
  remapIds?(record: NodeRecord, newId: (id: unknown) => unknown): Record<string, unknown>;
  /** What stands on the card beside its head, its picture and its lowest line. The rows of buttons begin at `y`. */
  face(card: ToolNode<Own>, y: number): readonly Piece[];
  /** How much room the head's words have; all of it up to the right edge unless told otherwise. */
  headWidth?: number;
  /** Below the title, in small letters; the subtitle unless told otherwise. */
  detail?(card: ToolNode<Own>): string;
  /** The card's lowest line, while nothing is to be said of what goes on. */
  footer?(card: ToolNode<Own>): string;
  /** How much room that line has, where something stands beside it. */
  footerWidth?: number;
  /** Its face says what goes on, and goes down to the card's edge: there is no lowest line. */
  saysOnFace?: true;
  /** What the card's picture says while the tool has none. */
  invitation?: string;
  /** What the card's picture says while it is still to come. */
  loading?: string;
  /** How the picture is shown, where it is not seen whole and flat. */
  shows?(card: ToolNode<Own>): Partial<PicturePlace>;
  /** What it makes shows no marks that were made for others: it works on the picture beneath them. */
  withoutMarks?: true;
  /** The user draws on the picture. */
  drawing?: Drawing<Own>;
  /**
   * A press on the picture, of a tool on which nobody draws: answers who follows the pointer then, or nothing where the card
   * is to be dragged. Points are in the card's units.
   */
  pressPicture?(card: ToolNode<Own>, at: Point): ((to: Point) => void) | undefined;
  /** The wheel over the picture: so many notches nearer. Answers whether that was for the tool. */
  turnWheel?(card: ToolNode<Own>, notches: number): boolean;
  /** Another picture comes to the tool, or leaves it. */
  inputAdded?(card: ToolNode<Own>, edge: Readonly<EdgeRecord>): void;
  inputRemoved?(card: ToolNode<Own>, edge: Readonly<EdgeRecord>): LostInput | undefined;
  /** Of a tool for several pictures, their nodes. A generator works from each of them. */
  cameras?(card: ToolNode<Own>): readonly string[];
  /** The picture that others get of the card; tools that put what they make beside it have none. */
  handedOn?(card: ToolFields & Own): MadePicture | undefined;
  describe?(card: ToolNode<Own>): Partial<NodeDescription>;
  engine?(card: ToolNode<Own>): string;
  /** What the user has to do before the tool's step can be carried out; empty when that is done. */
  awaits?(card: ToolNode<Own>): string;
  /** Does what the tool is there for, as a step of a workflow. Without it, that takes the user. */
  step?(card: ToolNode<Own>, wishes?: StepWishes): Promise<WorkOutcome>;
  /** How many pictures that step makes. Whoever goes on with a workflow has them made once. */
  makes?: number;
}

/** How the user draws on the pictures of a tool. */
export interface Drawing<Own extends object = object> {
  /** What can be drawn; the first one until the user chooses another. */
  pens: readonly DrawOp['type'][];
  /** What is drawn are areas, and not marks that point at something. */
  isArea?: true;
  /** All that is drawn on the picture that the card shows. */
  read(card: ToolNode<Own>): readonly StoredOp[];
  /**
   * The card's fields with every drawing that it has changed, each given with the node of its picture. `on` is the one on which
   * the user has drawn.
   */
  change(card: ToolNode<Own>, change: ChangeOps, on?: string): Partial<ToolNode<Own>>;
  /** What the user is told when the card has others by now than that picture; empty while it has it. */
  leftOn?(card: ToolNode<Own>, on: string): string;
}

type ChangeOps = (ops: readonly StoredOp[], sourceId: string) => StoredOp[];

/** What most tools wait for that cannot be carried out without the user. */
export const BY_HAND = '该工具需要人工输入';

const tools = new Map<string, Tool>();
const editors = new Map<string, (card: ToolNode, source: CanvasNode) => unknown>();

export function registerTool<Own extends object>(tool: Tool<Own>): void {
  tools.set(tool.kind, tool as unknown as Tool);
}

/** The tool of a card, or of this name; undefined for one that this version does not know. */
export function toolOf(card: string | Pick<ToolNode, 'vdToolKind'>): Tool | undefined {
  return tools.get(typeof card === 'string' ? card : card.vdToolKind);
}

/** All that are registered, in the order in which they were. */
export function allTools(): Tool[] {
  return [...tools.values()];
}

/** Opens a tool large when its card is pressed twice. The picture that it works on is selected then. */
export function registerToolEditor(kind: string, open: (card: ToolNode, source: CanvasNode) => unknown): void {
  editors.set(kind, open);
}

export function toolEditor({ vdToolKind }: Pick<ToolNode, 'vdToolKind'>) {
  return editors.get(vdToolKind);
}
