import type { Page } from 'playwright-core';

/** Where the middle of a node is seen, from the window's corner; of the first picture, if no id is given. */
export function nodeOnScreen(page: Page, id?: string): Promise<{ x: number; y: number }> {
  return page.evaluate((wanted) => {
    const node = window.Konva.stages[0]?.findOne((each: { vdId?: string; vdType?: string }) =>
      wanted ? each.vdId === wanted : each.vdType === 'image',
    );
    const { left = 0, top = 0 } = document.getElementById('canvas-mount')?.getBoundingClientRect() ?? {};
    const box = node?.getClientRect() ?? { x: 0, y: 0, width: 0, height: 0 };
    return { x: left + box.x + box.width / 2, y: top + box.y + box.height / 2 };
  }, id);
}
