import type { ChildPart } from 'lit-html';
import { type Directive, directive, type PartInfo } from 'lit-html/directive.js';
import { getCommittedValue, getDirectiveClass } from 'lit-html/directive-helpers.js';
import { repeat as repeatLeaving } from 'lit-html/directives/repeat.js';

interface Repeating extends Directive {
  render(...list: unknown[]): unknown;
}

const Repeat = getDirectiveClass(repeatLeaving([], () => null)) as new (part: PartInfo) => Repeating;

/**
 * A list whose items keep their elements, wherever they go. The library's own leaves a comment on the page for each item
 * that has gone: a list that the user scrolls all day would grow without end.
 */
export const repeat = directive(
  class extends Repeat {
    override update(part: ChildPart, list: unknown[]) {
      const before = itemsOf(part);
      const shown = super.update(part, list);
      const staying = new Set(itemsOf(part));
      for (const item of before) if (!staying.has(item)) (item.endNode as ChildNode | null)?.remove();
      return shown;
    }
  },
) as typeof repeatLeaving;

function itemsOf(part: ChildPart): ChildPart[] {
  const items = getCommittedValue(part);
  return Array.isArray(items) ? [...items] : [];
}
