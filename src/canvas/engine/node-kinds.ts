import type Konva from 'konva';
import type { NodeRecord } from '../../contract/canvas-state';

/** What every node's scene object carries beside the scene graph's own attributes. */
export interface NodeFields {
  vdId: string;
  vdType: string;
  vdRoom?: string;
  /** What the user calls the node. */
  vdLabel?: string;
  vdFavorite?: boolean;
  /** What the node shows is final. */
  vdStar?: boolean;
  /**
   * How many pixels the picture that the node shows has on its longer side, about; `placeholder`
   * while it shows none of its own. Written by the texture planner, and by a builder that defers
   * the picture.
   */
  vdLodQuality?: number | 'placeholder';
  /** The light behind a selected node; made when the node is first selected. */
  vdSelectionGlow?: Attachment;
}

/** Something that is drawn beside a node, not in it, and hides and vanishes with it. */
export interface Attachment {
  visible(isVisible: boolean): unknown;
  destroy(): unknown;
}

/** The scene object of one node on the main layer. */
export type CanvasNode = (Konva.Group | Konva.Shape) & NodeFields;

/** A node in the list of the canvas's pictures. */
export interface ListedPicture {
  title: string;
  /** In a few words, below the title. */
  detail: string;
  /** What a search finds it by, beside its label, its room and its id. */
  words: string[];
  /** What a downloaded copy is called. */
  fileName: string;
}

/**
 * All that the canvas asks of one kind of node. A kind is written in its own folder and registered
 * once at start; nothing below switches on a kind's name.
 */
export interface NodeKind<Live extends CanvasNode = CanvasNode> {
  type: string;
  /**
   * Makes the live node from its record, puts it on the main layer and the node list, and binds its
   * events. With `deferMedia` it shows a placeholder until `showTexture` is asked for the picture.
   */
  build(record: NodeRecord, options: { deferMedia: boolean }): Live | Promise<Live>;
  /** The node's record. The same node always gives the same text: keys in fixed order, empty ones left out. */
  write(node: Live): NodeRecord;
  /** Shows the node's stored picture, drawn with about `pixels` on its longer side. */
  showTexture?(node: Live, pixels: number): Promise<void>;
  /** Shows at once what an earlier node of the same id shows, where that is the same picture. */
  takeTexture?(node: Live, earlier: Live): void;
  /**
   * Makes do with a copy, of at most `pixels` on its longer side, of what the node shows already.
   * It reads no file: it is asked of nodes that have long been out of view, to free their memory.
   */
  shrinkTexture?(node: Live, pixels: number): void;
  /**
   * Loads the stored picture with about `pixels` on its longer side for a drawing outside the canvas. The answer
   * shows it, at once, and answers in turn what shows again what was there.
   */
  lendTexture?(node: Live, pixels: number): Promise<() => () => void>;
  /** Draws the node anew in the colours of the current theme. */
  repaint?(node: Live): void;
  /** The node's pictures, the one that it shows first: names of stored files, or addresses. */
  pictures?(node: Live): string[];
  /** What is drawn beside the node, apart from its selection glow. */
  attachments?(node: Live): Attachment[];
  /** How the list of the canvas's pictures shows the node. Kinds without it are not listed. */
  listed?(node: Live): ListedPicture;
}

const kinds = new Map<string, NodeKind>();

export function registerNodeKind(kind: NodeKind): void {
  kinds.set(kind.type, kind);
}

/** The registered kind; undefined for one that this version cannot build. */
export function nodeKind(type: string): NodeKind | undefined {
  return kinds.get(type);
}

/** All that is drawn beside a node. */
export function attachmentsOf(node: CanvasNode): Attachment[] {
  const own = nodeKind(node.vdType)?.attachments?.(node) ?? [];
  return node.vdSelectionGlow ? [node.vdSelectionGlow, ...own] : own;
}

/** The picture that a node shows: the name of a stored file, or an address. Empty when it has none. */
export function shownPicture(node: CanvasNode): string {
  return nodeKind(node.vdType)?.pictures?.(node)[0] ?? '';
}

/** The node that a shape belongs to; null for the stage and for what lies between the nodes. */
export function nodeFromTarget(target: Konva.Node | null): CanvasNode | null {
  for (let at = target; at; at = at.getParent()) if (isCanvasNode(at)) return at;
  return null;
}

function isCanvasNode(node: Konva.Node): node is CanvasNode {
  return 'vdId' in node;
}
