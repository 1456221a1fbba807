/*
 * Builds the row of one piece, whose fields and buttons hand each change to `Editing` at once.
 * Text goes into the list as typed, while numbers and links are first picked out of what was
 * written. As every change draws the row again, a number field would lose a half-written number;
 * `writing` keeps that text from the first input until the field is left. It is shared by all
 * rows, because only one field is written in at a time.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { pictureAddress } from '../../../canvas/stage/media/pictures';
import { projectScope } from '../../../canvas/stage/project-scope';
import { guarded } from '../../../shell/guarded';
import { placeNumber } from '../../../shell/texts';
import { pressNumber, selectNumber } from '../../select-number';
import { type SoftItem, softItemStatus } from '../items';
import type { Editing } from './furnishing-editing';
import type { Renderings } from './renderings';

interface Row {
  item: SoftItem;
  place: number;
  editing: Editing;
  renderings: Renderings;
}

/**
 * The fields whose text goes into the piece unchanged. Quantity, price and link are parsed, so
 * they have inputs of their own.
 */
type TextField = 'name' | 'category' | 'brand' | 'material' | 'color' | 'note';

/** What is being written in the field of a number. */
let writing: { field: string; text: string } | null = null;

/** All that is known of a piece, to be corrected where it stands. */
export function itemRow({ item, place, editing, renderings }: Row): TemplateResult {
  const { label, color } = softItemStatus(item);
  const { changeItem, isSearched, search, remove } = editing;
  // Without a number for its source, the row gets no button that leads to the rendering.
  const number = renderings.numberOf(item.sourceNodeId);
  const text = (name: TextField, placeholder: string) => html`
    <input
      class="field ${name}"
      aria-label=${placeholder}
      placeholder=${placeholder}
      .value=${item[name]}
      @input=${(event: Event) => changeItem(item, { [name]: written(event) })}
    />
  `;
  // The limits of the numbers are set here. An emptied quantity is read as 0 and becomes 1, and
  // 2.5 becomes 3; an emptied price stays 0. Writing a quantity also sets `isCounted`, which a
  // mere visit to the field does not. The handlers belong to the `item` of this draw, so they
  // toggle and delete what the row shows.
  return html`
    <article data-item=${item.id} aria-label=${`${placeNumber(place)} ${item.name}`} .style=${`--status: ${color}`}>
      <div class="soft-number">
        <b>${placeNumber(place)}</b>
        ${
          number
            ? html`<button type="button" title="来源图片序号" @click=${() => renderings.show(item.sourceNodeId)}>图 ${number}</button>`
            : nothing
        }
      </div>
      ${thumb('效果图裁切', '画面裁图', item.cropThumb)}
      ${thumb('匹配商品图', '商品图', productPicture(item))}
      <div class="soft-fields">
        ${text('name', '软装名称')} ${text('category', '类别')}
        ${text('brand', '品牌')} ${text('material', '材质')} ${text('color', '颜色')}
        ${amount(item, {
          name: '数量',
          sign: '×',
          value: item.qty,
          write: (qty) => changeItem(item, { qty: Math.max(1, Math.round(qty)), isCounted: true }),
        })}
        ${amount(item, {
          name: '单价',
          sign: '¥',
          value: item.price,
          write: (price) => changeItem(item, { price: Math.max(0, price) }),
        })}
        ${link(item, editing)}
        ${text('note', '备注、定制要求或待确认信息')}
      </div>
      <div class="soft-acts">
        <button
          class="soft-status ${item.confirmed ? 'on' : ''}"
          type="button"
          title="切换确认状态"
          aria-pressed=${item.confirmed}
          @click=${() => changeItem(item, { confirmed: !item.confirmed })}
        >${label}</button>
        <button
          class="button quiet"
          type="button"
          title="淘宝以图搜同款"
          ?disabled=${isSearched(item)}
          @click=${() => guarded(() => search(item))}
        >${isSearched(item) ? '搜索中…' : '搜同款'}</button>
        <button class="button quiet danger" type="button" title="删除该软装" @click=${() => remove(item)}>删除</button>
      </div>
    </article>
  `;
}

interface Amount {
  name: string;
  sign: string;
  value: number;
  /**
   * Gets the number as it was read, even 0 or a fraction; keeping it within bounds is up to the
   * caller.
   */
  write(value: number): void;
}

/** A number counts with each digit. What the user has written of it, such as a point at the end, stays until they go on. */
function amount({ id }: SoftItem, { name, sign, value, write }: Amount): TemplateResult {
  // The id alone would not do: quantity and price of one piece would then show each other's text.
  const field = `${id} ${name}`;
  const take = (event: Event) => {
    // Set before `write`, because that draws at once. For "12." the list gets 12, while the field
    // still finds "12." here and keeps its point; the other way round it would be set to "12".
    writing = { field, text: written(event) };
    write(amountIn(writing.text));
  };
  const end = () => {
    // A field that was left without typing changes nothing.
    if (writing?.field !== field) return;
    writing = null;
    // Writing the number once more draws the row without the typed text. After "0" in the
    // quantity, the field now shows the 1 that the list has held since.
    write(value);
  };
  return html`
    <label title=${name}>
      <span>${sign}</span>
      <input
        class="field"
        inputmode="decimal"
        aria-label=${name}
        .value=${writing?.field === field ? writing.text : String(value)}
        @pointerdown=${pressNumber}
        @click=${selectNumber}
        @input=${take}
        @blur=${end}
      />
    </label>
  `;
}

function link(item: SoftItem, { changeItem, lookUp }: Editing): TemplateResult {
  const take = () => {
    // Each input has already gone into the list and redrawn the row, so `item.link` is the whole
    // pasted text. The bare address replaces it before the page is read, and the field shows it
    // meanwhile.
    const address = addressIn(item.link);
    changeItem(item, { link: address });
    return lookUp(item, address);
  };
  return html`
    <input
      class="field link"
      aria-label="商品链接"
      placeholder="粘贴商品链接，自动读取价格、品牌与商品图"
      .value=${item.link}
      @input=${(event: Event) => changeItem(item, { link: written(event) })}
      @change=${() => guarded(take)}
    />
  `;
}

function thumb(title: string, otherwise: string, address: string): TemplateResult {
  return html`
    <div class="soft-thumb" title=${title}>
      ${address ? html`<img src=${address} alt=${title} loading="lazy" />` : otherwise}
    </div>
  `;
}

/** Of a picture that lies elsewhere, the page shows nothing. */
function productPicture({ productThumb, productImage }: SoftItem): string {
  if (productThumb.startsWith('data:image/')) return productThumb;
  const project = projectScope()?.project;
  // A stored picture is found by its path within the project, so without an open project there is
  // no address for it.
  return productImage && project ? pictureAddress(project.path, productImage) : '';
}

/** What a shop's application copies has words around the address, with or without a blank between them. */
function addressIn(text: string): string {
  // The address ends at a blank, a curly quote, Chinese punctuation or a full-width character.
  // Text without any address is kept, only trimmed, so what the user wrote is not lost.
  return /https?:\/\/[^\s“”\u3000-\u303f\uff00-\uffef]+/i.exec(text)?.[0] ?? text.trim();
}

/** Also of "1,280元" and "1.2万", and of the wide digits of Chinese keyboards. */
function amountIn(text: string): number {
  // NFKC makes wide digits and commas plain ones before commas and blanks are dropped: "1,280元"
  // becomes "1280元" and gives 1280. The first number counts, without a sign. Where there is none,
  // as in an empty field, `digits` falls back to 0.
  const [, digits = 0, unit] = /(\d*\.?\d+)([万w])?/i.exec(text.normalize('NFKC').replace(/[,\s]/g, '')) ?? [];
  // 万 and w stand for ten thousand. "1.2万" gives 1200000 hundredths, rounded and divided by 100 to
  // 12000, so no stray binary fractions remain.
  return unit ? Math.round(Number(digits) * 1_000_000) / 100 : Number(digits);
}

function written({ target }: Event): string {
  return target instanceof HTMLInputElement ? target.value : '';
}
