/*
 * Opens two menus at a point of an inpainting card: one for the model that repaints, one for how
 * soft the outline is. Both build their entries afresh and hand them to `openAt`, which turns the
 * card's coordinates into those of the window. A choice is written to the card by `changeFields`,
 * and the mark on the chosen entry is read from the card at the next opening, so no state is held
 * here.
 */
import { changeFields } from '../../canvas/editing/history/fields';
import { placeCtx } from '../../canvas/stage/menu/menu';
import { say } from '../../canvas/stage/say';
import { wrap } from '../../canvas/stage/stage';
import type { Point } from '../../canvas/stage/view/view';
import { type InpaintModelOption, inpaintModelOptions } from '../masked-edit/edit-engines';
import { type InpaintNode, inpaintModelNow } from './inpaint-card';

const FEATHERS = [0, 3, 5, 8, 12, 18, 24, 32];

const ROUTES: Record<InpaintModelOption['route'], string> = { mask: '原生遮罩', reference: '参考图编辑' };

/** Who makes a model, and how it is told what to repaint. */
export function aboutInpaintModel({ engineLabel, route }: InpaintModelOption): string {
  return `${engineLabel} · ${ROUTES[route]}`;
}

/** Offers the models that can repaint, in a menu that opens at a point of the card. */
export function showInlineInpaintModelMenu(card: InpaintNode, at: Point): void {
  const options = inpaintModelOptions();
  if (!options.length) {
    say('没有可用于局部重绘的模型，请先配置 API Key', true);
    return;
  }
  const chosen = inpaintModelNow(card);
  openAt(card, at, [
    { heading: '节点模型' },
    ...options.map((option) => {
      const { engineId, model, alias } = option;
      // The engine counts as well as the model, so the same model name under two engines marks one
      // entry. Where the card has no model, `chosen?.engineId` is undefined and no entry is
      // marked.
      const isChosen = engineId === chosen?.engineId && model === chosen.model;
      return {
        id: `${engineId} ${model}`,
        label: alias,
        note: aboutInpaintModel(option),
        isChosen,
        run: () =>
          changeFields<InpaintNode>(card, {
            vdInpaintEngine: engineId,
            vdInpaintModel: model,
            vdModeText: `模型：${alias}`,
          }),
      };
    }),
  ]);
}

/** Offers how soft the outline of the areas is to be. */
export function showInlineInpaintFeatherMenu(card: InpaintNode, at: Point): void {
  openAt(card, at, [
    { heading: '边缘羽化' },
    ...FEATHERS.map((feather) => ({
      id: `feather ${feather}`,
      label: feather ? String(feather) : '0 · 硬边',
      isChosen: feather === card.vdInpaintFeather,
      run: () => changeFields<InpaintNode>(card, { vdInpaintFeather: feather, vdModeText: `边缘羽化：${feather}` }),
    })),
  ]);
}

function openAt(card: InpaintNode, at: Point, entries: Parameters<typeof placeCtx>[2]): void {
  // The transform gives a place within the stage, so the corner of its wrapper is added: a corner
  // at (200, 50) and a point at (30, 40) open the menu at (230, 90).
  const { left, top } = wrap().getBoundingClientRect();
  const { x, y } = card.getAbsoluteTransform().point(at);
  placeCtx(left + x, top + y, entries);
}
