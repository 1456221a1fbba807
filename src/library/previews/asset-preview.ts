import type { WorkflowTemplate } from '../../canvas/editing/copies/templates';
import { isComparableNode } from '../../canvas/editing/selection/selection';
import { loadImageElement, pictureSize } from '../../canvas/stage/media/pictures';
import { turnedMediaThumbDataURL } from '../../canvas/stage/media/previews';
import { selection } from '../../canvas/stage/selection';
import { asText } from '../../contract/plain';
import { joined } from '../../shell/texts';
import { assetPreviewPlaceholder, blankPreview, buildWorkflowPreviewDataURL, PREVIEW_SIZE } from './drawn-preview';
import { PREVIEW_QUALITY } from './small-picture';

interface Previewed {
  kind?: string;
  graph?: WorkflowTemplate | undefined;
  name?: string;
  recipe?: Record<string, unknown> | undefined;
}

/** A picture for an entry that is made of what is selected: a workflow's nodes, the selected picture, or the entry's words. */
export async function captureAssetPreview(entry: Previewed): Promise<string> {
  const cover = entry.kind === 'workflow' ? '' : await selectedCover().catch(() => '');
  return cover || drawnAssetPreview(entry);
}

/** A picture for an entry that has nothing to do with what is on the canvas: of its workflow, or its words. */
export function drawnAssetPreview({ kind, graph, name = '', recipe = {} }: Previewed): string {
  if (kind === 'workflow') return buildWorkflowPreviewDataURL(graph, name || '工作流资产');
  const [styleName, ...others] = ['styleName', 'model', 'size', 'aspect'].map((field) => asText(recipe[field]));
  return assetPreviewPlaceholder(name || styleName || '通用资产', joined(styleName, ...others), 'asset');
}

/** The first selected picture as it is seen, cut to the shape of previews. */
async function selectedCover(): Promise<string> {
  const source = await turnedMediaThumbDataURL(selection().find(isComparableNode), 900);
  if (!source) return '';
  const picture = await loadImageElement(source);
  const { width, height } = pictureSize(picture);
  const scale = Math.max(PREVIEW_SIZE.width / width, PREVIEW_SIZE.height / height);
  const { canvas, pen } = blankPreview();
  const [left, top] = [(PREVIEW_SIZE.width - width * scale) / 2, (PREVIEW_SIZE.height - height * scale) / 2];
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(picture, left, top, width * scale, height * scale);
  return canvas.toDataURL('image/jpeg', PREVIEW_QUALITY);
}
