/*
 * Checks the glyph drawings themselves and the ways they get into a page, in a real browser
 * because measuring and writing back markup depend on one. Expected markup goes through `inPage`
 * too, so that both sides are spelled as the browser spells them. That call replaces the body, so
 * the actual result has to be read before the expected one is built.
 */
import { render } from 'lit-html';
import { expect, test } from 'vitest';
import { ICONS } from './glyphs';
import { decorateMenu, hydrateStatic, icon, svg } from './index';

/** Markup as the page writes it back, for comparing. */
function inPage(markup: string): string {
  document.body.innerHTML = markup;
  return document.body.innerHTML;
}

test('every glyph is well-formed and stays within its box, its line included', () => {
  for (const [name, glyph] of Object.entries(ICONS)) {
    // The strict XML parser reports an unclosed tag that `innerHTML` would quietly repair.
    const parsed = new DOMParser().parseFromString(
      `<svg xmlns="http://www.w3.org/2000/svg">${glyph}</svg>`,
      'text/xml',
    );
    expect(parsed.querySelector('parsererror'), name).toBeNull();

    const drawing = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
    drawing.innerHTML = glyph;
    document.body.replaceChildren(drawing);
    const { x, y, width, height } = drawing.getBBox();
    // `getBBox` measures the shape without its line. Half of the 1.65 pen is 0.825, so a margin
    // above 1 keeps the line inside too. The panorama circle, radius 8.75 around 12, leaves 3.25.
    expect(Math.min(x, y, 24 - x - width, 24 - y - height), name).toBeGreaterThan(1);
  }
});

test('a name or a size that makes no sense still gives a glyph', () => {
  expect(svg('nothing', 10)).toBe(svg('info', 10));
  // Plain objects inherit a `constructor`, so a careless lookup would find something that is no
  // glyph.
  expect(svg('constructor', 10)).toBe(svg('info', 10));
  expect(svg('star', Number.NaN)).toBe(svg('star', 18));
  expect(svg('star')).toBe(svg('star', 18));
});

test('a template shows the glyph as a drawing', () => {
  inPage('');
  render(icon('trash', 16), document.body);
  // The class matters: a path created outside the SVG namespace would be in the page but draw
  // nothing.
  expect(document.querySelector('svg.vd-icon[width="16"] path')).toBeInstanceOf(SVGPathElement);
});

// Stripping stops at the first letter or digit, so "360°" survives and "<b>放大" loses just its "<".
// In the third row `data-node` wins over `data-a`.
test.each([
  ['data-a="retry"', '↻ 重试生成', 'refresh', '重试生成'],
  ['data-a="panorama"', '360° 全景', 'panorama', '360° 全景'],
  ['data-node="note" data-a="edit"', '  ✎ 便签 ', 'note', '便签'],
  ['data-up="online-upscale"', '&lt;b&gt;放大', 'upscale', 'b&gt;放大'],
])('a menu button with %s and the text "%s" shows %s and "%s"', (attributes, text, glyph, label) => {
  inPage(`<button ${attributes}>${text}</button>`);
  decorateMenu(document.body);
  // The second pass finds the `.ctx-ic` of the first and skips the button.
  decorateMenu(document.body);
  const decorated = document.querySelector('button')?.innerHTML;
  expect(decorated).toBe(
    inPage(`<span class="ctx-ic">${svg(glyph, 18)}</span><span class="ctx-label">${label}</span>`),
  );
});

test('a menu button without a glyph or without words stays as it is', () => {
  // In order: no key, an unknown key, a name that objects inherit, and a known key whose text
  // holds nothing but symbols.
  const menu = inPage(
    '<button>↻ 重试</button><button data-a="no-such-key">↻ 重试</button><button data-a="constructor">↻ 重试</button><button data-a="retry">↻ …</button>',
  );
  decorateMenu(document.body);
  expect(document.body.innerHTML).toBe(menu);
});

test('the island and the rail get their glyphs, and a button without one keeps its own', () => {
  // Builds the page before and after from one template, so a change to any other part of it would
  // show as well.
  const page = (hd: string, more: string, library: string) => `
    <div id="island"><button data-act="hd">${hd}</button><button data-act="other">其他</button><button id="island-more-btn">${more}</button></div>
    <div id="vd-rail"><button data-rail="drawer-left">${library}</button><button data-rail="theme">主题</button></div>`;
  inPage(page('高清', '…', '库'));
  hydrateStatic();
  const hydrated = document.body.innerHTML;
  expect(hydrated).toBe(inPage(page(svg('upscale', 17), svg('more', 17), svg('assets', 19))));
});
