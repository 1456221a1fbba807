/*
 * Ties three request names to the functions that answer them, each with a schema for its argument;
 * none is registered until registerExportRequests runs.
 */
import { z } from 'zod';
import { handle } from '../../../desktop/main/seam';
import { exportList } from './list-file';
import { capturePage } from './page-capture';
import { exportPicture } from './picture-file';

export function registerExportRequests(): void {
  handle(
    'export:png',
    z.union([z.string(), z.object({ dataURL: z.string(), name: z.string().optional() })]),
    exportPicture,
  );
  handle(
    'export:list',
    z.object({ text: z.string(), title: z.string(), extension: z.enum(['csv', 'json']) }),
    exportList,
  );
  // Either may be left out: capturePage then goes on to the window's edge.
  const size = z.number().optional();
  handle(
    'page:capture',
    z.object({ rect: z.object({ x: z.number(), y: z.number(), width: size, height: size }) }),
    ({ rect }) => capturePage(rect),
  );
}
