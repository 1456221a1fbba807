import { ACT_ICONS, MENU_ICONS, RAIL_ICONS } from './keys';
import { svg } from './svg';

/** Puts glyphs into the static buttons of the floating island and the tool rail, in place of what they hold. */
export function hydrateStatic(): void {
  for (const button of document.querySelectorAll('#island button[data-act]')) {
    const glyph = ACT_ICONS.get(button.getAttribute('data-act') ?? '');
    if (glyph) button.innerHTML = svg(glyph, 17);
  }
  const more = document.getElementById('island-more-btn');
  if (more) more.innerHTML = svg('more', 17);
  for (const button of document.querySelectorAll('#vd-rail button[data-rail]')) {
    const glyph = RAIL_ICONS.get(button.getAttribute('data-rail') ?? '');
    if (glyph) button.innerHTML = svg(glyph, 19);
  }
}

/** Puts a glyph before the label of every button of a menu. Doing it twice changes nothing. */
export function decorateMenu(menu: Element | null | undefined): void {
  for (const button of menu?.querySelectorAll('button') ?? []) {
    if (button.querySelector('.ctx-ic')) continue;
    const key = button.getAttribute('data-node') ?? button.getAttribute('data-a') ?? button.getAttribute('data-up');
    const glyph = MENU_ICONS.get(key ?? '');
    const label = withoutLeadingSymbols(button.textContent);
    if (!glyph || !label) continue;

    const picture = document.createElement('span');
    picture.className = 'ctx-ic';
    picture.innerHTML = svg(glyph, 18);
    const text = document.createElement('span');
    text.className = 'ctx-label';
    text.textContent = label;
    button.replaceChildren(picture, text);
  }
}

/** "↻ 重试生成" → "重试生成": the glyph takes the place of the symbol that stood in for it. */
function withoutLeadingSymbols(text: string): string {
  return text.replace(/^[^\p{L}\p{N}]+/u, '').trim();
}
