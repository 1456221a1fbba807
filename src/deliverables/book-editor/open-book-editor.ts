/*
 * Opens an editor on a layout node in which its book is changed as a copy, looked at page by page,
 * exported and saved. One state from editBook holds that copy; the commands, buttons and panel act
 * on it, and it calls draw back whenever there is something else to see. draw then brings the
 * shell, the pager, the panel and the preview up to date from the state. Exports take the book as
 * it stands in the editor, saved or not.
 */
import './book-editor.css';
import { html, render } from 'lit-html';
import { keepDraft } from '../../canvas/editing/writing/drafts';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { nodeById } from '../../canvas/stage/node-list';
import { say } from '../../canvas/stage/say';
import { failureText } from '../../contract/plain';
import { DESIGN_MODE_VISUAL } from '../../generation/recipes/design-modes';
import { guarded } from '../../shell/guarded';
import { isEditableActiveElement } from '../../shell/keys/focus';
import { makeEditor } from '../../tools/workbench/editor-shell';
import { exportLayoutPage, exportLayoutPdf, exportLayoutWeb } from '../book-export/export-book';
import { takeResults } from '../books/card/connected-items';
import { bookName } from '../books/card/layout-card';
import { isLayoutNode, type LayoutNode } from '../books/card/layout-node';
import { type BookEditing, editBook } from './book-editing';
import { bookLook, bookPanel, type InHand, pager } from './book-editor-view';
import { bookThumbs } from './book-thumbs';
import { openPreview } from './preview';

const ABOUT = '多张效果图自动成册；可生成设计概念、切换整册版式，并导出客户可看的网页版或 PDF。';
const ABOUT_VISUAL = '将视觉底图、主体图和品牌元素整理为可交付版式；正式文字与 Logo 在版式中保持可编辑。';

/** Lets the user finish a book: its look, its words, its order; and hand it on. */
export function openLayoutEditor(node: CanvasNode | null | undefined): void {
  if (!isLayoutNode(node)) return;
  // Has to come before editBook, which reads the node's layout into its own copy as it starts.
  takeResults(node);
  keepDraft(node, ({ changed, save, leave }) => {
    const state = editBook(node, { draw, changed });
    const { editing } = state;
    const smallPicture = bookThumbs();
    let inHand: InHand | null = null;
    let isOpen = true;

    const shell = makeEditor({
      title: bookName(editing.layout.designMode),
      source: editing.layout.designMode === DESIGN_MODE_VISUAL ? ABOUT_VISUAL : ABOUT,
      tools: () => bookLook(editing),
      footer: () => html`
        <span class="editor-gap"></span>
        <button class="button" type="button" @click=${() => guarded(() => exportPage(editing))}>导出当前页 PNG</button>
        <button class="button" type="button" @click=${() => guarded(() => exportWeb(node, editing))}>导出网页版</button>
        <button class="button" type="button" @click=${() => guarded(() => exportPDF(node, editing))}>导出整套 PDF</button>
        <button class="button primary" type="button" @click=${save}>保存</button>
      `,
      leave,
      closed() {
        // Set first: whatever still calls draw from here on, such as a microtask queued by hold,
        // returns before it touches the shell or the preview.
        isOpen = false;
        state.end();
        preview.close();
      },
      commands: [
        { id: 'page-back', label: '上一页', keys: ['PageUp'], run: () => editing.turn(-1) },
        { id: 'page-on', label: '下一页', keys: ['PageDown'], run: () => editing.turn(1) },
        ...state.commands,
      ],
    });
    shell.mask.id = 'layout-mask';
    shell.mask.classList.add('book-editor');
    // Rendered once. Later drawings fill only the nav and the panel; the page element has no
    // binding here, so lit-html leaves alone the canvas that the preview puts into it.
    render(
      html`
        <div class="book-view"><div class="book-page"></div><nav aria-label="页面"></nav></div>
        <div class="book-panel"></div>
      `,
      shell.stage,
    );
    const [page, pages, panel] = ['.book-page', 'nav', '.book-panel'].map((part) => {
      const element = shell.stage.querySelector<HTMLElement>(part);
      if (!element) throw new Error('the editor has lost a part');
      return element;
    }) as [HTMLElement, HTMLElement, HTMLElement];
    const preview = openPreview(page);
    // The first drawing must wait until here: draw is hoisted, but the constants it reads, preview
    // among them, are not, and an earlier call would throw.
    draw();

    function draw(): void {
      if (!isOpen) return;
      shell.update();
      render(pager(editing), pages);
      render(
        bookPanel({
          editing,
          inHand,
          hold(next) {
            // Read before inHand is overwritten: only the step from something in hand to nothing
            // asks for another drawing.
            const isDone = inHand && !next;
            // Ctrl+Z also writes in a field that the user has left.
            inHand = isEditableActiveElement() ? next : null;
            // A field can lose the focus because it is being taken off the page.
            if (isDone) queueMicrotask(draw);
          },
          // The book is read afresh for each picture, while the canvases live as long as this
          // editor, so a picture already drawn is not painted again.
          smallPicture: (item, place) => smallPicture(item, place, editing.book),
        }),
        panel,
      );
      // Called at each drawing without waiting for it: show returns early while book, page and
      // size are the same.
      void guarded(() => preview.show(editing.book, editing.page));
    }

    return { ...state, close: shell.close };
  });
}

export function openLayoutEditorById(id: string): void {
  openLayoutEditor(nodeById(id));
}

/**
 * Taking book and page apart reads the getters once, so a change made during the export does not
 * reach it. A null path ends without a message.
 */
async function exportPage({ book, page }: BookEditing): Promise<void> {
  try {
    const path = await exportLayoutPage(book, page);
    if (path) say(`已导出排版：${path}`);
  } catch (failure) {
    say(`PNG 导出失败：${failureText(failure)}`, true);
  }
}

/**
 * Because the editor's layout is handed over, the export does not take new results into the node
 * first.
 */
async function exportWeb(node: LayoutNode, { layout }: BookEditing): Promise<void> {
  try {
    const path = await exportLayoutWeb(node, layout);
    if (path) say(`已导出网页版方案：${path}`);
  } catch (failure) {
    say(`网页版导出失败：${failureText(failure)}`, true);
  }
}

async function exportPDF(node: LayoutNode, { layout }: BookEditing): Promise<void> {
  try {
    const path = await exportLayoutPdf(node, layout);
    if (path) say(`已导出方案册 PDF：${path}`);
  } catch (failure) {
    say(`PDF 导出失败：${failureText(failure)}`, true);
  }
}
