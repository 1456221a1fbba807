/*
 * Puts a card into words at three lengths: `short`, `full`, which wraps the short one with the
 * ordered size, aspect, canvas size and time, and `compact`. The pixel size comes from the picture
 * that is loaded, not from the recipe, so it is left blank until shownSize knows it.
 */
import { pictureOn } from '../../canvas/cards/cover-picture';
import { placeholderPicture, type Size } from '../../canvas/stage/media/pictures';
import type { NodeDescription } from '../../canvas/stage/node-looks';
import { engineOf } from '../../providers/registry/engines';
import { aliasOf } from '../../providers/registry/model-names';
import { joined } from '../../shell/texts';
import type { VariantNode } from './variant-node';

export function describeResults(card: VariantNode): NodeDescription {
  const { vdStyleName, vdResults, vdEngine, vdTime } = card;
  const { engineId, model, size, aspect } = card.vdRecipe;
  const full = shownSize(card);
  const pixels = full ? `${full.width}×${full.height}` : '';
  // The recipe's engine goes first; the card's own is used when the recipe names none.
  const engine = String(engineId || vdEngine);
  const by = `${engineOf(engine)?.label ?? (engine || '未知')} / ${aliasOf(String(model ?? '')) || '未知'}`;
  const shown = pictureOn(card);
  // The shared placeholder only means that the picture is still to come. Another picture with the
  // placeholder mark stands for one that could not be loaded.
  const isGone = shown?._vdCanvasPlaceholder && shown !== placeholderPicture();
  const short = joined(isGone ? '卡图异常' : '', vdStyleName, `${vdResults.length}张`, pixels, by);
  const onCanvas = `画布 ${Math.round(card.width())}×${Math.round(card.height())}`;
  return {
    short,
    full: joined(`变体卡：${short}`, String(size || 'auto'), String(aspect || 'auto'), onCanvas, vdTime),
    compact: joined(vdStyleName, `${vdResults.length} 张`, pixels),
  };
}

/** The full size of the result that is shown, once it is known. */
export function shownSize(card: VariantNode): Size | undefined {
  const { _vdNaturalWidth: width, _vdNaturalHeight: height } = pictureOn(card) ?? {};
  return width && height ? { width, height } : undefined;
}
