/*
 * Shows the picture of the space with a numbered box for each product that has one, and lets the
 * user drag out a box for the active product. `begin` follows the drag on a draft element without
 * rendering, and only the release decides what it meant: a new box, a press on an existing one, or
 * nothing usable. Boxes are kept as shares of the picture, so they fit at any size.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { createRef, ref } from 'lit-html/directives/ref.js';
import { placeNumber } from '../../../shell/texts';
import { type SoftBox, softItemBox } from '../../furnishing/items';
import { haveOnePicture, NOT_PLACED, type SoftPlantItem } from '../planting';
import { staysWhenPlacedAgain } from '../soft-plant-node';
import { drawBox } from './box-hand';
import type { PlantingEditing } from './planting-editing';

/** The space with the places of the products, which are drawn here. */
export function spaceStage(editing: PlantingEditing): TemplateResult {
  const { space } = editing;
  return html`
    <section>
      <div class="sp-head">
        <h3>空间图与落位</h3>
        <span class="sp-told" id="sp-source-label">${space.label ?? nothing}</span>
      </div>
      ${
        'picture' in space
          ? html`<div id="sp-stage-wrap">${stage(editing, space.picture)}</div>`
          : html`<div id="sp-source-empty">${space.words}</div>`
      }
      <p class="sp-note">
        在图上按住拖出矩形，即给当前选中的商品指定落位；清除后按整张重绘处理。置换模式下没有框就不要生成，否则会整张重画。
      </p>
    </section>
  `;
}

function stage(editing: PlantingEditing, picture: string): TemplateResult {
  const draft = createRef<HTMLElement>();
  const begin = (press: PointerEvent) => {
    const sheet = press.currentTarget;
    if (press.button !== 0 || !(sheet instanceof HTMLElement) || !draft.value) return;
    press.preventDefault();
    // Without an active product the box would belong to nobody, so the drag does not start.
    if (!editing.active) {
      editing.choose('', '先在右侧点一条商品，再拖框');
      return;
    }
    const { style } = draft.value;
    // Kept from the press, to be compared on release with `editing.config` as it is then.
    const { config } = editing;
    // A press on a box that does not become a usable drag selects that box's product; a real drag
    // from there still draws for the active one.
    const numbered = press.target instanceof HTMLElement ? press.target.dataset.box : undefined;
    let drawn: SoftBox | null = null;
    const move = (box: SoftBox) => {
      drawn = box;
      Object.assign(style, placeOf(box), { display: 'block' });
    };
    drawBox(press, sheet, move, () => {
      style.display = 'none';
      const box = softItemBox({ box: drawn });
      // This comes first, because a box drawn on a picture that has been replaced meanwhile means
      // nothing on the new one, however well it was drawn.
      if (!haveOnePicture(config, editing.config)) editing.choose(editing.active, '空间图刚刚更换，请在新图上重新框选');
      else if (box) take(editing, box);
      else if (numbered) editing.choose(numbered);
      else editing.choose(editing.active, '框太小了，重新拖一次');
    });
  };
  return html`
    <div id="sp-stage" @pointerdown=${begin}>
      <img id="sp-image" src=${picture} alt="空间图落位" draggable="false" />
      <div id="sp-boxes">${editing.config.items.map((item, place) => boxOf(editing, item, place))}</div>
      <div id="sp-draft" ${ref(draft)}></div>
    </div>
  `;
}

function boxOf({ active }: PlantingEditing, { id, box }: SoftPlantItem, place: number) {
  if (!box) return nothing;
  // `data-box` is what `begin` reads to know which box was pressed. `.style` sets the property,
  // which takes the whole text of `cssOf` as inline style.
  return html`
    <div class=${id === active ? 'on' : ''} data-box=${id} .style=${cssOf(box)}><span>${placeNumber(place)}</span></div>
  `;
}

/** A product that has a new place is placed once more. */
function take({ card, config, active, change }: PlantingEditing, box: SoftBox): void {
  const place = config.items.findIndex(({ id }) => id === active);
  const item = config.items[place];
  const words = `已给第 ${place + 1} 件指定落位`;
  // Asked about the product as it was before the change, which clears its `resultId` and status.
  const remains = item && staysWhenPlacedAgain(card, item);
  change(
    ({ items }) => Object.assign(items[place] ?? {}, { box, ...NOT_PLACED }),
    remains ? `${words}；图中原来那件仍会保留` : words,
  );
}

/**
 * Corners become a position and a size: [0.25, 0.5, 0.75, 1] gives left 25%, top 50%, width 50%
 * and height 50%. The draft and the finished boxes both use it, so a box stays where it was drawn.
 */
function placeOf([x1, y1, x2, y2]: SoftBox): Record<'left' | 'top' | 'width' | 'height', string> {
  return { left: share(x1), top: share(y1), width: share(x2 - x1), height: share(y2 - y1) };
}

function cssOf(box: SoftBox): string {
  return Object.entries(placeOf(box))
    .map(([side, length]) => `${side}: ${length}`)
    .join('; ');
}

function share(part: number): string {
  return `${part * 100}%`;
}
