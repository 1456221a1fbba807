import { amount, text } from '../../canvas/cards/record-fields';
import { camerasGiven, type GivenCamera, picturesGiven } from '../../canvas/graph/given-pictures';
import { presentNode } from '../../canvas/stage/merged-nodes';
import type { NodeRecord } from '../../contract/canvas-state';
import { type StoredOp, storedOps } from '../drawing/shapes';
import { type InpaintModelOption, inpaintModelOptions } from '../masked-edit/edit-engines';
import type { ToolNode } from '../tool-node';
import { sourceOf } from '../tool-source';

/** What an inpaint card knows besides. */
export interface Inpainting {
  /** On all pictures: `areasOf` has those of one. */
  vdInlineOps: readonly StoredOp[];
  /** As they were chosen on the card; empty, or not usable any more, until the first that is offered is taken. */
  vdInpaintEngine: string;
  vdInpaintModel: string;
  /** How soft the outline of the areas is, in pixels of the picture. */
  vdInpaintFeather: number;
}

export type InpaintNode = ToolNode<Inpainting>;

const USUAL_FEATHER = 5;

/** A card asks on every drawing, and what is offered changes in the settings only. */
const STAYS = 1000;
let offered: { at: number; options: InpaintModelOption[] } | undefined;

export function isInpaintNode(node: object | null | undefined): node is InpaintNode {
  return !!node && 'vdInpaintFeather' in node;
}

export function storedInpainting({ inlineOps, inpaintEngine, model, feather = USUAL_FEATHER }: NodeRecord): Inpainting {
  return {
    vdInlineOps: storedOps(inlineOps),
    vdInpaintEngine: text(inpaintEngine) ?? '',
    vdInpaintModel: text(model) ?? '',
    vdInpaintFeather: Math.round(amount(feather) ?? 0),
  };
}

/** What is drawn on the picture that the card shows, or on another one that it has shown. */
export function areasOf(card: InpaintNode, on = sourceOf(card)?.vdId): readonly StoredOp[] {
  // Earlier versions had areas of one picture only.
  const earlier = isBeneathMarks(card, on) ? card.vdDrawnOnId : '';
  return card.vdInlineOps.filter(({ of = earlier }) => !of || of === on);
}

/** Whether the picture comes from a card with marks: there, the user can choose another one, and come back to this one. */
export function isBeneathMarks(card: InpaintNode, on: string | undefined): boolean {
  return camerasOf(card).some(({ picture, by }) => picture !== by && picture.vdId === on);
}

/** All pictures that the card can show. */
export function camerasOf({ vdSourceId }: InpaintNode): GivenCamera[] {
  return picturesGiven(presentNode(vdSourceId)).flatMap(camerasGiven);
}

/** The model that works for a card: the chosen one, else the first that is offered. Undefined when there is none. */
export function inpaintModelOf(card: Inpainting): InpaintModelOption | undefined {
  const now = performance.now();
  if (!offered || now - offered.at > STAYS) offered = { at: now, options: inpaintModelOptions() };
  return chosenFrom(offered.options, card);
}

/** The model that a run of the card works with, by the settings as they are now. Undefined when there is none. */
export function inpaintModelNow(card: Inpainting): InpaintModelOption | undefined {
  offered = undefined;
  return inpaintModelOf(card);
}

function chosenFrom(options: readonly InpaintModelOption[], { vdInpaintEngine, vdInpaintModel }: Inpainting) {
  const chosen = options.find(({ engineId, model }) => engineId === vdInpaintEngine && model === vdInpaintModel);
  return chosen ?? options[0];
}
