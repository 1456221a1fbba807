import { z } from 'zod';
import { handle } from '../../desktop/main/seam';
import { projectFolder } from '../../storage/main';
import { searchMarketplace } from './marketplace';
import { readProductPage, saveProductImage } from './product-page';

export { flushTaobaoLogin, TAOBAO_QUIT_FLUSH_TIMEOUT_MS } from './marketplace';

/** What the main process does for books and furnishing: pages of shops, and pictures from there. */
export function registerDeliverableRequests(): void {
  handle('product:read', z.object({ url: z.string() }), ({ url }, { signal }) => readProductPage(url, signal));
  handle(
    'product:saveImage',
    z.object({ projectPath: projectFolder, url: z.string() }),
    ({ projectPath, url }, { signal }) => saveProductImage(projectPath, url, signal),
  );
  const search = z.object({ dataURL: z.string(), keyword: z.string().optional() });
  handle('product:search', search, searchMarketplace);
}
