import { renderLayoutPage } from '../books/pages/pieces-of-page';
import type { Book } from '../books/plan/book';

/** Whoever types sees the page follow after so many milliseconds. */
const REST = 180;

/** Shows one page of a book as large as there is room for it. */
export function openPreview(place: HTMLElement) {
  let latest: AbortController | undefined;
  let shown: { book: Book; page: number; size: string } | undefined;

  /** Of several that are under way, only the newest is shown. */
  async function draw(book: Book, page: number, rest: number): Promise<void> {
    latest?.abort();
    latest = new AbortController();
    const { signal } = latest;
    if (rest) await new Promise((resolve) => setTimeout(resolve, rest));
    if (signal.aborted) return;
    const { width, height } = roomIn(place);
    try {
      const { canvas } = await renderLayoutPage(book, page, { width, height, signal });
      if (signal.aborted) return;
      canvas.role = 'img';
      canvas.ariaLabel = `第 ${page + 1} 页`;
      canvas.style.width = `${canvas.width / devicePixelRatio}px`;
      place.replaceChildren(canvas);
    } catch (failure) {
      if (!signal.aborted) throw failure;
    }
  }

  const show = async (book: Book, page: number): Promise<void> => {
    const { width, height } = roomIn(place);
    const size = `${width} ${height}`;
    if (shown?.book === book && shown.page === page && shown.size === size) return;
    // Another page is wanted at once.
    const isTyped = shown?.page === page && shown.size === size;
    shown = { book, page, size };
    await draw(book, page, isTyped ? REST : 0);
  };
  const resized = new ResizeObserver(() => shown && void show(shown.book, shown.page));
  resized.observe(place);
  return {
    show,
    close() {
      latest?.abort();
      resized.disconnect();
    },
  };
}

/** In pixels of the screen. */
function roomIn({ clientWidth, clientHeight }: HTMLElement) {
  return { width: Math.round(clientWidth * devicePixelRatio), height: Math.round(clientHeight * devicePixelRatio) };
}
