import { z } from 'zod';
import { handle, nothing } from '../../../desktop/main/seam';
import { exportList } from './list-file';
import { capturePage } from './page-capture';
import { dropBook, exportPDF } from './pdf';
import { exportPicture } from './picture-file';
import { dropWebPage, exportWebPage } from './web-page';

export function registerExportRequests(): void {
  handle(
    'export:png',
    z.union([z.string(), z.object({ dataURL: z.string(), name: z.string().optional() })]),
    exportPicture,
  );
  handle('export:dropWebPage', nothing, dropWebPage);
  handle(
    'export:webPage',
    z.object({ parts: z.string().min(1), html: z.string(), title: z.string().optional() }),
    exportWebPage,
  );
  handle(
    'export:list',
    z.object({ text: z.string(), title: z.string(), extension: z.enum(['csv', 'json']) }),
    exportList,
  );
  handle('export:dropPDF', nothing, dropBook);
  handle('export:pdf', z.object({ book: z.string(), aspect: z.string(), title: z.string().optional() }), exportPDF);
  const size = z.number().optional();
  handle(
    'page:capture',
    z.object({ rect: z.object({ x: z.number(), y: z.number(), width: size, height: size }) }),
    ({ rect }) => capturePage(rect),
  );
}
