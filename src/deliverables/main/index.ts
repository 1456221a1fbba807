import { z } from 'zod';
import { handle, nothing } from '../../desktop/main/seam';
import { projectFolder } from '../../storage/main';
import { searchMarketplace } from './marketplace';
import { dropBook, exportPDF } from './pdf';
import { readProductPage, saveProductImage } from './product-page';
import { dropWebPage, exportWebPage } from './web-page';

export { flushTaobaoLogin, TAOBAO_QUIT_FLUSH_TIMEOUT_MS } from './marketplace';
export { bookPageRoute } from './pdf';
export { webPartRoute } from './web-page';

/** What the main process does for books and furnishing: their files, pages of shops, and pictures from there. */
export function registerDeliverableRequests(): void {
  handle('product:read', z.object({ url: z.string() }), ({ url }, { signal }) => readProductPage(url, signal));
  handle(
    'product:saveImage',
    z.object({ projectPath: projectFolder, url: z.string() }),
    ({ projectPath, url }, { signal }) => saveProductImage(projectPath, url, signal),
  );
  const search = z.object({ dataURL: z.string(), keyword: z.string().optional() });
  handle('product:search', search, searchMarketplace);
  handle('export:dropPDF', nothing, dropBook);
  handle('export:pdf', z.object({ book: z.string(), aspect: z.string(), title: z.string().optional() }), exportPDF);
  handle('export:dropWebPage', nothing, dropWebPage);
  handle(
    'export:webPage',
    z.object({ parts: z.string().min(1), html: z.string(), title: z.string().optional() }),
    exportWebPage,
  );
}
