/*
 * Answers what the canvas asks of a tool's card. Most questions are handed on to the tool that
 * `toolOf` finds for the card's kind, and each has a fallback here for a kind that is not
 * registered or a tool that leaves the member out. What the card works on is looked up through
 * `sourceOf` each time and not remembered, so the answers follow its source. What a tool has made
 * is found with `newestResults`, which both the graph and the work rely on.
 */
import { KIND_TRAITS } from '../canvas/cards/kind-traits';
import { isLegible } from '../canvas/cards/paint-pieces';
import { storedUnlessChanged } from '../canvas/cards/stored-record';
import { tryConnect } from '../canvas/editing/connecting/pairs';
import { edgesInto } from '../canvas/graph/connected';
import { connectMerged } from '../canvas/graph/edge-changes';
import { madeAt, makerOf, newestResults } from '../canvas/graph/results';
import { pictureName } from '../canvas/kinds/image/image-node';
import { FED_WITH_PICTURES } from '../canvas/kinds/image/import/feed-pictures';
import type { CanvasNode } from '../canvas/stage/canvas-node';
import { mediaNodeSizeForOutput } from '../canvas/stage/media/outputs';
import { plainNode, presentNode } from '../canvas/stage/merged-nodes';
import type { NodeKind } from '../canvas/stage/node-kinds';
import { nodeById } from '../canvas/stage/node-list';
import type { StepWishes } from '../canvas/stage/node-steps';
import { newCount, outcomeOf, refuse } from '../canvas/stage/node-work/work-outcome';
import { PORT } from '../canvas/stage/port-types';
import { redrawAround } from '../canvas/stage/scene/redrawing-nodes';
import { cardPictures } from '../canvas/stage/textures/card-pictures';
import { contains } from '../canvas/stage/view/boxes';
import { MARGIN, PICTURE_WIDTH } from './card/measures';
import { openToolFromNode } from './card/open-tool-from-node';
import { buildToolCard, describeTool, toolFields } from './card/tool-card';
import type { ToolNode } from './tool-node';
import { sourceOf } from './tool-source';
import { BY_HAND, toolEditor, toolOf } from './tools';

/** Something that is done to a picture, on a card that shows it. */
export const toolKind: NodeKind<ToolNode> = {
  ...KIND_TRAITS.tool,
  type: 'tool',
  build: buildToolCard,
  recall: (record) => plainNode(record, toolFields(record)),
  write: (card) => storedUnlessChanged(card, describeTool(card)),
  // The tool's own fields are spread last, so they win over the common ones. For an unknown kind,
  // only the three ids named here change and the rest of the record stays.
  remapIds: (record, newId) => ({
    ...record,
    source: newId(record.source),
    drawnOn: newId(record.drawnOn),
    refinementParentResultId: newId(record.refinementParentResultId),
    ...toolOf(String(record.toolKind))?.remapIds?.(record, newId),
  }),
  ...FED_WITH_PICTURES,
  // Below the head, and the buttons that some have there.
  badgeArea: { x: MARGIN, y: 78, width: PICTURE_WIDTH, height: 200 },
  open: openToolFromNode,
  turnWheel(card, notches, at) {
    const place = cardPictures(card)[0]?.place;
    const isOnPicture = !!place && contains(place, at) && isLegible(card.getAbsoluteScale().x);
    // False leaves the wheel to the caller: off the picture, on a card too small to read, or for a
    // tool that does not use it.
    return (isOnPicture && toolOf(card)?.turnWheel?.(card, notches)) ?? false;
  },
  pictures: {
    picture: () => '',
    fullSize(card) {
      const source = sourceOf(card);
      const { w: width, h: height } = source ? mediaNodeSizeForOutput(source) : { w: 0, h: 0 };
      // A width of 0 stands for a size that is not known, also when there is no source.
      return width ? { width, height } : undefined;
    },
    handedOn: (card) => toolOf(card)?.handedOn?.(card),
  },
  graph: {
    ...KIND_TRAITS.tool.graph,
    // Most put what they make beside themselves.
    gives: (card) => (toolOf(card)?.handedOn ? [card] : newestResults(card)),
    // Nothing reads a tool's other inputs.
    inputTypes: () => [PORT.MEDIA],
    inputAdded: (card, edge) => toolOf(card)?.inputAdded?.(card, edge),
    inputRemoved: (card, edge) => toolOf(card)?.inputRemoved?.(card, edge),
    cameras: (card) => toolOf(card)?.cameras?.(card),
    // Connects a copied card to the pictures it still works on. If generator G made picture P and
    // was copied as G2, with its edge, then `newId` of P's maker is G2, which already leads into
    // the card, and P is passed over.
    copied(card, newId) {
      // Taken before the loop, so that edges made in it do not count as copied along.
      const along = new Set(edgesInto(card).map(({ from }) => from));
      for (const id of toolOf(card)?.cameras?.(card) ?? [card.vdSourceId]) {
        const picture = presentNode(id);
        // Who has made it was copied along, and gives pictures of its own.
        if (picture && along.has(String(newId(makerOf(picture))))) continue;
        const source = nodeById(id);
        if (source) tryConnect(source, card);
        else if (id) connectMerged({ from: id, to: card.vdId, port: 'image', role: 'flow' });
      }
    },
  },
  words: {
    describe(card) {
      const short = `工作台节点 · ${card.vdToolLabel || '工具'} · ${pictureName(sourceOf(card) ?? {}) || '来源图片'}`;
      const canOpen = !!toolEditor(card);
      const status = card.vdPreviewHeight
        ? `工作台节点 · 可直接操作${canOpen ? ' · 双击放大' : ''}`
        : '工作台节点 · 双击进入功能';
      const full = card.vdPreviewHeight ? short : `${short} · 点「打开」或双击进入功能`;
      // What the tool says of itself replaces these words one by one.
      return { short, full, status, ...toolOf(card)?.describe?.(card) };
    },
  },
  work: {
    engine: (card) => toolOf(card)?.engine?.(card) ?? '',
    async step(card, wishes) {
      const made = madeBefore(card, wishes).map(({ vdId }) => vdId);
      // Results that are still good end the step here, and the tool does not run a second time.
      if (made.length) return outcomeOf({ ...newCount(), made }, '结果已在画布上');
      // A promise is never nullish, so the refusal is only for a tool that is unknown or has no
      // step.
      return toolOf(card)?.step?.(card, wishes) ?? refuse(BY_HAND);
    },
    // Has to agree with `step`: where that would find results, 0 pictures are announced. An empty
    // answer from `awaits` stands, as `??` replaces only a missing one.
    ahead(card, wishes) {
      const tool = toolOf(card);
      return {
        label: card.vdToolLabel || '图像工具',
        awaits: tool?.awaits?.(card) ?? (tool?.step ? '' : BY_HAND),
        pictures: madeBefore(card, wishes).length ? 0 : tool?.makes,
      };
    },
    keepWords(card, words) {
      // Read before the change, so that the caller gets the words that were replaced.
      const before = card.vdModeText;
      redrawAround([card], () => {
        card.vdModeText = words;
      });
      return before;
    },
  },
};

/** What a tool has made of the picture that it has now, for whoever goes on with a workflow. */
function madeBefore(card: ToolNode, wishes?: StepWishes): CanvasNode[] {
  // Only a workflow that goes on looks for earlier results, and only of a tool that says how many
  // it makes. With a source made at 100, a result of 90 is left out, while those of 100 and 120
  // count.
  const source = wishes?.goesOn && toolOf(card)?.makes ? sourceOf(card) : null;
  return source ? newestResults(card).filter((result) => madeAt(result) >= madeAt(source)) : [];
}
