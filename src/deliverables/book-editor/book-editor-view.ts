/*
 * Draws the controls of the book editor from a `BookEditing`: the look of the book, the pager, and
 * the panel with texts, pictures and furnishing. Nothing is kept here: a control calls a method of
 * `editing`, which changes the book and has everything drawn again with new values. Text being
 * typed is held by the caller and comes back as `inHand`. While a model writes, whatever would
 * alter pages, order or the texts it works on is switched off. Methods are taken out of `editing`
 * by destructuring, which works only as long as none of them uses `this`.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { choiceButtons, textField } from '../../canvas/editing/controls/fields';
import { SET_UP_VISION } from '../../providers/vision';
import { guarded } from '../../shell/guarded';
import { icon } from '../../shell/icons';
import { repeat } from '../../shell/repeat';
import { joined } from '../../shell/texts';
import { captionOf } from '../books/config/items';
import type { LayoutAspect, LayoutItem } from '../books/config/layout-config';
import { LAYOUT_STYLE_DEFS, layoutStyleMeta } from '../books/config/styles';
import { studioName } from '../books/pages/frame';
import { keyOf, layoutPageCopy, type PageWords } from '../books/plan/page-copy';
import { layoutGridSpec, layoutMediaPages } from '../books/plan/page-plan';
import { SOFT_TITLE, type SoftConfig, softStatusCounts } from '../furnishing/items';
import { visionModelList } from '../furnishing/vision-choices';
import type { BookEditing } from './book-editing';

/**
 * Serves as the list of buttons and also to turn the chosen id back into a `LayoutAspect`; an id
 * that is not in it gives 16:9.
 */
const ASPECTS: readonly { id: LayoutAspect; name: string }[] = [
  { id: '16:9', name: '16:9 横版' },
  { id: '1:1', name: '1:1 方版' },
  { id: 'A4', name: 'A4 竖版' },
];

const NO_SOFT = '暂无。把软装提取与选品节点的右侧端口连到本节点，即可生成选品页、清单页与报价内容。';
const WAIT = '正在撰写文案，完成后再改';

/** How the whole book looks. */
export function bookLook({ layout, isWriting, change }: BookEditing): TemplateResult {
  // Either false or the words to wait, so one value both switches a control off and gives the
  // reason.
  const isOff = isWriting && WAIT;
  const styles = Object.entries(LAYOUT_STYLE_DEFS).map(([id, { label: name }]) => ({ id, name }));
  // The style can be changed while a model writes, as it leaves the pages alone. More columns put
  // more pictures on a page, which would pull the pages away from the texts being written for
  // them. The theme is set along with the style: dark for `noir`, light for the others.
  return html`
    ${choiceButtons({
      name: '版式风格',
      look: 'segments',
      buttons: styles,
      value: layoutStyleMeta(layout).id,
      choose: (style) => change({ style, theme: style === 'noir' ? 'dark' : 'light' }),
    })}
    ${choiceButtons({
      name: '页面比例',
      look: 'segments',
      buttons: ASPECTS,
      value: layout.aspect,
      isOff,
      choose: (id) => change({ aspect: ASPECTS.find((aspect) => aspect.id === id)?.id ?? '16:9' }),
    })}
    <span class="editor-gap"></span>
    <span class="book-columns">列数</span>
    ${choiceButtons({
      name: '列数',
      look: 'segments',
      buttons: ['1', '2', '3'].map((id) => ({ id, name: id, tip: '列数越多，每页的图片越多' })),
      value: String(layout.columns),
      isOff,
      choose: (columns) => change({ columns: Number(columns) }),
    })}
  `;
}

/** Which page is in view, and the way to the others. */
export function pager({ page, plan, turn }: BookEditing): TemplateResult {
  // Pages count from 0 and are shown from 1: page 0 of 8 reads 1 / 8. `editing.page` is already
  // kept within the plan, so the buttons are off exactly at its two ends.
  return html`
    <button class="button quiet" type="button" ?disabled=${page === 0} @click=${() => turn(-1)}>← 上一页</button>
    <span aria-live="polite">${page + 1} / ${plan.length}</span>
    <button class="button quiet" type="button" ?disabled=${page === plan.length - 1} @click=${() => turn(1)}>下一页 →</button>
  `;
}

/** What the user is writing in a field: that stays as it is until they leave it, whatever the book makes of it. */
export interface InHand {
  /** For which page that is. */
  page: string;
  /**
   * Only one field can be in hand at a time: holding the other one replaces it.
   */
  field: keyof PageWords;
  text: string;
}

interface Panel {
  editing: BookEditing;
  inHand: InHand | null;
  hold(inHand: InHand | null): void;
  smallPicture(item: LayoutItem, place: number): HTMLCanvasElement;
}

/** All that the book says, and what is in it. */
export function bookPanel({ editing, inHand, hold, smallPicture }: Panel): TemplateResult {
  const { layout, book, isWriting, change } = editing;
  const isOff = isWriting && WAIT;
  // These three stay open while a model writes, unlike the concept and the words of a page.
  const line = (field: 'title' | 'subtitle' | 'studio', name: string, placeholder: string) =>
    textField({
      name,
      value: layout[field],
      placeholder,
      isShort: true,
      write: (text) => change({ [field]: text }),
    });
  // Picture rows are keyed by the item object itself. A moved picture so takes its row and buttons
  // along, which `moveBy` needs in order to measure the same button twice.
  return html`
    <section class="book-names">
      ${line('title', '标题', '室内设计方案')} ${line('subtitle', '副标题', '空间效果图与软装选品')}
      ${line('studio', '落款', studioName(''))}
    </section>
    <section>
      ${writer(editing)}
      ${textField({
        name: '设计概念',
        value: layout.concept,
        placeholder: '可根据已连接的图片自动生成，也可手动修改',
        isOff,
        write: (concept) => change({ concept }),
      })}
      ${pageWords(editing, inHand, hold)}
    </section>
    <section>
      <h3>图片顺序 · 自动分页</h3>
      <ol class="book-pictures">
        ${repeat(
          layout.items,
          (item) => item,
          (item, place) => pictureRow(editing, item, place, smallPicture(item, place)),
        )}
      </ol>
    </section>
    <section>
      <h3>已连接的软装提取与选品</h3>
      ${book.softs.length > 0 ? html`<ul class="book-softs">${book.softs.map(softRow)}</ul>` : html`<p>${NO_SOFT}</p>`}
    </section>
  `;
}

function pageWords(editing: BookEditing, inHand: InHand | null, hold: Panel['hold']): unknown {
  const { layout, plan, page, isWriting, changeWords } = editing;
  const shown = plan[page];
  // A cover or a furnishing page has no words of its own. The field stays in place but is off, and
  // its placeholder says why.
  if (shown?.kind !== 'media') {
    const isSoft = shown?.kind === 'soft' || shown?.kind === 'soft-board';
    const placeholder = isSoft ? '软装选品页和清单页使用结构化内容展示，不需要单独文案' : '封面页请编辑上方“设计概念”';
    return textField({ name: '当前页文案', value: '', placeholder, isOff: placeholder, write: () => {} });
  }
  const words = layoutPageCopy(layout, shown);
  // A page goes by its first picture, not by its number, so held text is not shown on a page that
  // begins with another picture.
  const [name = ''] = shown.items.map(keyOf);
  // The text is held before the book changes, because `changeWords` draws at once and `textIn` has
  // to find the new text by then. The words are passed whole, so that changing the title keeps the
  // body.
  const write = (field: keyof PageWords) => (text: string) => {
    hold({ page: name, field, text });
    changeWords(shown, { ...words, [field]: text });
  };
  const textIn = (field: keyof PageWords) =>
    inHand?.page === name && inHand.field === field ? inHand.text : words[field];
  const isOff = isWriting && WAIT;
  // `focusout` bubbles, so one listener serves both fields. Going from title to body lets go of
  // the text as well, and the title then shows what the book has made of it.
  const fields = html`
    <div @focusout=${() => hold(null)}>
      ${textField({
        name: '当前页标题',
        value: textIn('title'),
        placeholder: '空间叙事',
        isShort: true,
        isOff,
        write: write('title'),
      })}
      ${textField({
        name: '当前页文案',
        value: textIn('body'),
        placeholder: '描述本页各视角共同呈现的空间、材质和光影',
        isOff,
        write: write('body'),
      })}
    </div>
  `;
  // Each page has fields of its own: in those of another one, Ctrl+Z would bring back what was typed there.
  return keyed(`${layoutGridSpec(layout).capacity} ${page}`, fields);
}

function writer(editing: BookEditing): TemplateResult {
  const { layout, target, told, isWriting, change, write } = editing;
  // One request for each page with pictures and one for the book as a whole: five such pages make
  // 6.
  const requests = layoutMediaPages(layout).length + 1;
  const hint = target
    ? '将分析已连接图片，生成封面概念和每一页的独立文案。'
    : `请先在 设置 → 引擎 ${SET_UP_VISION} 视觉模型。`;
  // The same button starts and stops, since `write` ends work that is already running. What `told`
  // says takes the place of the hint.
  return html`
    <div class="book-writer">
      ${visionModelList({ name: '视觉模型', tip: '用于分析图片的视觉模型', isLocked: isWriting, target, change })}
      <button
        class="button"
        type="button"
        ?disabled=${!target || layout.items.length === 0}
        title=${isWriting ? '写完这一页后停止' : `向模型提问 ${requests} 次`}
        @click=${() => guarded(write)}
      >${isWriting ? '停止' : `生成整册文案 · ${requests} 次`}</button>
    </div>
    <p role="status" class=${told.tone}>${told.words || hint}</p>
  `;
}

function pictureRow(
  { layout, book, isWriting, move, remove }: BookEditing,
  item: LayoutItem,
  place: number,
  picture: HTMLCanvasElement,
): TemplateResult {
  // As the pages call it now.
  const seen = book.layout.items[place] ?? item;
  // Names come from `seen`, but moving and removing must be given `item`: `editing` looks for that
  // very object in its layout and would not find a copy.
  const name = captionOf(seen) || '效果图';
  // The room is left out where the name already says it: a picture called 客厅 in 客厅 shows just its
  // view.
  const detail = joined(seen.room !== name && seen.room, seen.view);
  const act = (label: string, glyph: 'up' | 'down' | 'close', run: (press: Event) => void, isOff = false) => html`
    <button
      class="icon-button"
      type="button"
      title=${isWriting ? WAIT : label}
      aria-label=${`${label}：${name}`}
      ?disabled=${isWriting || isOff}
      @click=${run}
    >${icon(glyph, 14)}</button>
  `;
  /** The list scrolls along, so that a second press at the same spot is for the same picture. */
  const moveBy =
    (by: -1 | 1) =>
    ({ currentTarget: button }: Event) => {
      if (!(button instanceof Element)) return;
      // The place is measured before and after the move, and the panel scrolls by the difference:
      // a button that went from 300 to 360 scrolls it by 60 and is back under the pointer. This
      // relies on the list having been redrawn by the time `move` returns.
      const before = button.getBoundingClientRect().y;
      move(item, by);
      button.closest('.book-panel')?.scrollBy(0, button.getBoundingClientRect().y - before);
    };
  // The first picture cannot go up nor the last one down, so a single picture has both buttons
  // off.
  return html`
    <li>
      ${picture}
      <span><b>${place + 1}. ${name}</b>${detail ? html`<small>${detail}</small>` : nothing}</span>
      ${act('上移', 'up', moveBy(-1), place === 0)}
      ${act('下移', 'down', moveBy(1), place === layout.items.length - 1)}
      ${act('移出画册', 'close', () => remove(item))}
    </li>
  `;
}

/**
 * Goes by its room, else by its title, else by the general name; an empty text counts as none.
 */
function softRow({ room, title, items }: SoftConfig): TemplateResult {
  const { confirmed } = softStatusCounts(items);
  return html`<li><b>${room || title || SOFT_TITLE}</b><small>${items.length} 项 · 确认 ${confirmed}</small></li>`;
}
