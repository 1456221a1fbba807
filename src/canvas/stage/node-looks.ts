import type { TemplateResult } from 'lit-html';
import type { IconName } from '../../shell/icons';
import type { CanvasNode } from './canvas-node';
import type { Size } from './media/pictures';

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

/** What a kind's nodes are called. */
export interface NodeWords<Live extends CanvasNode> {
  describe(node: Live): NodeDescription;
  /** Several that have been framed together, with what can be done with them. */
  framed?: string;
}
