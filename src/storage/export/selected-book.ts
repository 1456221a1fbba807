import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { canvasNodes } from '../../canvas/stage/node-list';
import { say } from '../../canvas/stage/say';
import { selection } from '../../canvas/stage/selection';
import { failureText } from '../../contract/plain';

interface BookExport {
  /** The kind of node that is a book. */
  type: string;
  /** Saves a book as PDF; answers the file's path, or null when the user cancelled. */
  exportPDF(book: CanvasNode): Promise<string | null>;
}

let books: BookExport | undefined;

export function registerBookExport(registered: BookExport): void {
  books = registered;
}

/** Exports the selected book, else the first one of the canvas. */
export async function exportSelectedBook(): Promise<void> {
  const all = [...selection(), ...canvasNodes()];
  const book = all.find(({ vdType }) => vdType === books?.type);
  if (!books || !book) {
    say('请先创建版式输出节点', true);
    return;
  }
  try {
    const path = await books.exportPDF(book);
    if (path) say(`已导出方案册 PDF：${path}`);
  } catch (failure) {
    say(`PDF 导出失败：${failureText(failure)}`, true);
  }
}
