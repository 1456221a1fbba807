import { selectedPictures } from '../../canvas/editing/selection/selected-media';
import { projectScope, requireProject } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { cssVar } from '../../canvas/stage/theme-colors';
import type { Box } from '../../canvas/stage/view/boxes';
import { zoom } from '../../canvas/stage/view/view';
import { request } from '../../desktop/seam';
import { type ExportChoices, USUAL_EXPORT } from './choices';
import { drawRegion } from './draw-region';
import { type ExportProgress, withProgress } from './export-progress';
import { canvasDataURL } from './picture-text';
import { pixelsOnScreen, prepareExportQuality } from './quality';
import { exportRegion, timesToFill } from './region';
import { exportSelectedBook } from './selected-book';
import { addWatermark } from './watermark';

/** At this zoom, all that stands on cards can be read. */
const READABLE = 0.5;

/** Exports what is in view, without a question. */
export async function exportPNG(): Promise<void> {
  if (requireProject()) await runExport(USUAL_EXPORT);
}

export async function runExport(choices: ExportChoices): Promise<void> {
  if (choices.format === 'pdf') {
    await exportSelectedBook();
    return;
  }
  const region = exportRegion(choices.range);
  if (!region) return;
  const made = await withProgress((progress) => makePicture(region, choices, progress));
  const path = made && (await request('export:png', made.picture));
  if (!path) return;
  say(`已导出：${path}`);
  const { width, height, reduced, unread } = made;
  if (reduced) say(`内容超出单张图片的上限，已按最大尺寸 ${width} × ${height} 导出`);
  if (unread > 0) say(`有 ${unread} 张图片无法读取，已按画布上的样子导出`, true);
}

/** Null when the user cancelled. */
async function makePicture(region: Box, { range, size, format, watermark }: ExportChoices, progress: ExportProgress) {
  const scope = projectScope();
  const only = range === 'sel' ? new Set(selectedPictures()) : undefined;
  const drawing = await drawRegion(region, {
    // Whoever takes a picture along wants all of it, however small it is on the screen.
    size: Math.max(size, pixelsOnScreen(only ?? [])),
    ...(range === 'all' && { scale: Math.max(zoom() * timesToFill(region), READABLE) }),
    only,
    quality: prepareExportQuality(range),
    // A JPEG has no transparent places; they would be black.
    background: format === 'jpg' ? cssVar('--bg') : undefined,
    goOn(done, all) {
      progress.say(`已完成 ${Math.round((100 * done) / all)}%`);
      return !progress.isCancelled() && !scope?.showing.aborted;
    },
  });
  if (!drawing) return null;
  const { canvas, reduced, unread } = drawing;
  const { width, height } = canvas;
  progress.say('正在生成图片文件');
  if (watermark === 'on') addWatermark(canvas, `${scope?.project.name || '岚筑'} · 岚筑 VIRDA`);
  const picture = await canvasDataURL(canvas, format === 'jpg' ? 'image/jpeg' : 'image/png');
  // The memory would otherwise stay taken until the browser looks for what nobody uses any more.
  canvas.width = 0;
  return progress.isCancelled() ? null : { picture, width, height, reduced, unread };
}
