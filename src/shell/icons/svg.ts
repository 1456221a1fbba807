import { html, type TemplateResult } from 'lit-html';
import { unsafeHTML } from 'lit-html/directives/unsafe-html.js';
import { ICONS, type IconName } from './glyphs';

const USUAL_SIZE = 18;

/** The markup of a glyph, `size` CSS pixels square. An unknown name gives the `info` glyph. */
export function svg(name: string, size = USUAL_SIZE): string {
  const edge = Number.isFinite(size) ? size : USUAL_SIZE;
  const glyph = isIcon(name) ? ICONS[name] : ICONS.info;
  return `<svg class="vd-icon" viewBox="0 0 24 24" width="${edge}" height="${edge}" aria-hidden="true">${glyph}</svg>`;
}

/** A glyph as a template: `${icon('trash', 16)}`. */
export function icon(name: IconName, size = USUAL_SIZE): TemplateResult {
  return html`${unsafeHTML(svg(name, size))}`;
}

function isIcon(name: string): name is IconName {
  return Object.hasOwn(ICONS, name);
}
