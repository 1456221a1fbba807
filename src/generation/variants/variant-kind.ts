/*
 * Tells the canvas how to treat a card of results: how to build, save, copy, open, list and
 * describe it. Most members read the card's `vd` fields, but `recall`, `remapIds` and `recorded`
 * start from a plain record. A picture is addressed by its place in `vdResults`, and that
 * `resultIndex` ties `viewed` to `picture`.
 */
import { pictureOn, showPictureOn } from '../../canvas/cards/cover-picture';
import { KIND_TRAITS } from '../../canvas/cards/kind-traits';
import { amount, text } from '../../canvas/cards/record-fields';
import { storedUnlessChanged } from '../../canvas/cards/stored-record';
import { SOURCE_LINK } from '../../canvas/graph/lineage/lineage-links';
import { openLightbox } from '../../canvas/kinds/image/viewer/lightbox';
import { plainNode } from '../../canvas/stage/merged-nodes';
import type { NodeKind } from '../../canvas/stage/node-kinds';
import { isAnchor } from '../../canvas/stage/node-references';
import { recordedTurn } from '../../contract/turned';
import { modelNameIn } from '../../providers/registry/model-names';
import { describeVariant, rebuildVariant } from './variant-card';
import { describeResults, shownSize } from './variant-description';
import { type VariantNode, variantFields } from './variant-node';

/**
 * The shared traits are spread first, so what is written below wins over them.
 */
export const variantKind: NodeKind<VariantNode> = {
  ...KIND_TRAITS.variant,
  type: 'variant',
  mark: (card) => (isAnchor(card) ? 'anchor' : undefined),
  build: rebuildVariant,
  recall: (record) => plainNode(record, variantFields(record)),
  write: (card) => storedUnlessChanged(card, describeVariant(card)),
  // Both ids point to other nodes and have to follow when those get new ones.
  remapIds: (record, newId) => ({ ...record, source: newId(record.source), refId: newId(record.refId) }),
  open: (card) => openLightbox(card, card.vdCur),
  pictures: {
    isMedia: true,
    // Without an index it is the result on view; a place that holds nothing gives an empty string.
    picture: ({ vdResults, vdCur }, resultIndex = vdCur) => vdResults[resultIndex] ?? '',
    recorded(record) {
      const { results, cur, styleName, recipe } = record;
      // A record can hold anything here, so what is no list counts as no results, and a missing
      // `cur` as the first.
      const all = Array.isArray(results) ? results : [];
      return {
        source: text(all[amount(cur) ?? 0]) ?? '',
        label: text(styleName) ?? '',
        turned: recordedTurn(record),
        room: text(record.room) ?? '',
        isFinal: false,
        isFavorite: !!record.favorite,
        words: ['变体卡', modelNameIn(recipe)],
      };
    },
    fullSize: shownSize,
    element: pictureOn,
    showElement: showPictureOn,
    stored(card, address, name) {
      // Replaces the address wherever it occurs and keeps the order, so `vdCur` still points to
      // the same result.
      card.vdResults = card.vdResults.map((result) => (result === address ? name : result));
    },
    // Labels keep the place in the row, whatever the order here. With three results and `vdCur` 2,
    // the order is 3/3, 1/3, 2/3.
    viewed({ vdResults, vdCur, vdStyleName }) {
      const all = vdResults.map((_, resultIndex) => ({
        label: vdResults.length > 1 ? `${vdStyleName} / 变体 ${resultIndex + 1}/${vdResults.length}` : vdStyleName,
        resultIndex,
      }));
      // The one that is shown comes first.
      return [...all.slice(vdCur, vdCur + 1), ...all.filter(({ resultIndex }) => resultIndex !== vdCur)];
    },
    listed({ vdStyleName, vdResults, vdRoom, vdRecipe }) {
      return {
        title: vdStyleName,
        detail: `生成结果 · ${vdResults.length} 张`,
        words: ['生成', '变体卡', vdRoom, modelNameIn(vdRecipe)],
        fileName: vdStyleName,
      };
    },
  },
  graph: { ...KIND_TRAITS.variant.graph, ...SOURCE_LINK },
  words: { describe: describeResults },
  work: { engine: ({ vdEngine }) => vdEngine },
};
