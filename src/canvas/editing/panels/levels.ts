import type { OpenPanel } from './open-panels';

/**
 * Lays panels, in their order on the page, over one another as their cards lie. Only those that are to lie higher than before
 * are styled anew: whoever selects everything raises everything, and nothing changes.
 */
export function layOverOneAnother(panels: Iterable<OpenPanel>): void {
  const onPage = [...panels].map((panel, order) => ({ panel, order, stack: panel.node.vdStack ?? 0 }));
  let below = { order: -1, level: 0 };
  for (const { panel, order } of onPage.sort((one, other) => one.stack - other.stack)) {
    // Of two on the same level, the later one lies above.
    const least = order > below.order ? below.level : below.level + 1;
    if (panel.level === undefined || panel.level < least) {
      panel.level = least;
      panel.element.style.zIndex = `${least}`;
    }
    below = { order, level: panel.level };
  }
}
