import type { Page } from 'playwright-core';
import { told } from './messages';

export interface Point {
  x: number;
  y: number;
}

/** What a user does on the canvas. Points are given from the window's corner. */
export function canvas(page: Page) {
  const middle = async (): Promise<Point> => {
    const box = await page.locator('#canvas-mount').boundingBox();
    if (!box) throw new Error('the canvas is not shown');
    return { x: box.x + box.width / 2, y: box.y + box.height / 2 };
  };
  return {
    /** Drags files from outside onto the canvas, into its middle unless told otherwise. */
    async dropPictures(paths: string[], at?: Point): Promise<void> {
      const point = at ?? (await middle());
      const session = await page.context().newCDPSession(page);
      const data = { items: [], files: paths, dragOperationsMask: 1 };
      for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
        await session.send('Input.dispatchDragEvent', { type, ...point, data });
      }
      await session.detach();
    },

    /** Opens the import dialog with its key; it answers what `answerDialogs` says. */
    importPictures: () => page.keyboard.press('Control+o'),

    /** Copies the selected pictures. */
    copy: () => page.keyboard.press('Control+c'),
    paste: () => page.keyboard.press('Control+v'),

    /** Takes a screenshot with another program, which puts it on the system's clipboard. */
    async takeScreenshot(): Promise<void> {
      const picture = (await page.screenshot()).toString('base64');
      await page.evaluate(async (bytes) => {
        const blob = new Blob([Uint8Array.from(atob(bytes), (letter) => letter.charCodeAt(0))], { type: 'image/png' });
        await navigator.clipboard.write([new ClipboardItem({ 'image/png': blob })]);
      }, picture);
    },

    /** Puts a note on the canvas and begins to write on it. */
    async beginNote(text: string): Promise<void> {
      const { x, y } = await middle();
      await page.mouse.click(x, y, { button: 'right' });
      await page.getByRole('menuitem', { name: '新建便签' }).click();
      await told(page, '便签已创建');
      await page.mouse.dblclick(x + 100, y + 100);
      await page.getByLabel('内容').pressSequentially(text);
    },

    /** Presses at one point, moves to another and lets go. */
    async drag(from: Point, to: Point): Promise<void> {
      await page.mouse.move(from.x, from.y);
      await page.mouse.down();
      await page.mouse.move(to.x, to.y, { steps: 8 });
      await page.mouse.up();
    },
  };
}
