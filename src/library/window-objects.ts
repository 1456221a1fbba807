/*
 * Publishes what other code may call on the canvas and workbench objects: saving, placing and
 * previewing assets, opening the drawer, and putting a tool on a picture. Opening the library and
 * createToolAt share sourceId, so a tool still finds its picture when the selection is gone by
 * then.
 */
import { selectedMediaId } from '../canvas/editing/selection/selected-media';
import { nodeById } from '../canvas/stage/node-list';
import { say } from '../canvas/stage/say';
import { clientToWorld } from '../canvas/stage/view/view';
import type { AssetImage } from '../contract/library';
import { failureText } from '../contract/plain';
import { request } from '../desktop/seam';
import { closeCanvasDrawers, setCanvasDrawer } from '../shell/chrome/drawers';
import { publishOnCanvas, publishOnWorkbench } from '../shell/publishing';
import { createToolNode } from '../tools/create-tool';
import { toolOf } from '../tools/tools';
import { insertAssetImageGroup } from './placing/place-images';
import { applyRecipeAsset, applyRecipeSnapshot } from './placing/recipes';
import { captureAssetPreview } from './previews/asset-preview';
import { captureWorkflowCompositePreview } from './previews/selection-preview';
import { saveSelectedImagesAsset, saveSelectedImagesForAssetLibrary } from './saving/save-images';
import { saveCurrentAsset } from './saving/save-recipe';
import { saveCurrentWorkflow } from './saving/save-workflow';

const CANVAS_MEMBERS = {
  applyRecipeSnapshot,
  applyRecipeAsset,
  saveSelectedImagesForAssetLibrary,
  insertAssetImageGroup,
  captureAssetPreview,
  captureWorkflowCompositePreview,
  async saveAssetImageDataURL(dataURL: string, label = '图片素材') {
    // An empty data URL sends no request. Callers get null for that as well as for an answer that
    // is not ok.
    const stored = dataURL ? await request('asset:saveImage', { dataURL, label }) : null;
    return stored?.ok ? stored : null;
  },
  async readAssetImageFile(name: string) {
    const answer = name ? await request('asset:readImage', name) : null;
    return answer?.ok ? answer.dataURL : '';
  },
  /** Those that an entry names stay. */
  async deleteAssetImageFiles(images: readonly Partial<AssetImage>[]) {
    // Images without a file add an empty array to flatMap and so drop out of the list.
    await request(
      'library:release',
      images.flatMap(({ file }) => file ?? []),
    );
  },
};

/** The picture that was selected when the library was opened last. */
let sourceId = '';

const WORKBENCH_MEMBERS = {
  open() {
    // With nothing selected now, the picture remembered from an earlier opening is kept.
    sourceId = selectedMediaId() ?? sourceId;
    setCanvasDrawer('left', true);
  },
  close: closeCanvasDrawers,
  saveCurrentWorkflow,
  saveCurrentAsset,
  saveSelectedImagesAsset,
  /** Puts a tool on the selected picture, at a point of the window. */
  createToolAt(kind: string, clientX: number, clientY: number) {
    if (!toolOf(kind)?.offered) return null;
    // The current selection comes before the remembered picture.
    const wanted = selectedMediaId() ?? sourceId;
    if (!wanted) {
      say('先选中一张图片', true);
      return null;
    }
    closeCanvasDrawers();
    try {
      // The remembered picture may have left the canvas since. The error is caught below, so the
      // user gets a message and the caller gets null.
      const source = nodeById(wanted);
      if (!source) throw new Error('先选中一张图片或变体卡');
      return createToolNode(kind, source, { at: clientToWorld(clientX, clientY) });
    } catch (failure) {
      say(`创建工具节点失败：${failureText(failure)}`, true);
      return null;
    }
  },
};

declare global {
  // The global types are derived from the objects above, so a member added there is typed without
  // a second declaration.
  interface CanvasMembers extends Readonly<typeof CANVAS_MEMBERS> {}
  interface WorkbenchMembers extends Readonly<typeof WORKBENCH_MEMBERS> {}
}

export function publishLibrary(): void {
  publishOnCanvas(CANVAS_MEMBERS);
  publishOnWorkbench(WORKBENCH_MEMBERS);
}
