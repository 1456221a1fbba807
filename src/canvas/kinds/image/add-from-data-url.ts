import { select } from '../../editing/selection/selection';
import type { CanvasNode } from '../../stage/canvas-node';
import { type ProjectScope, projectScope } from '../../stage/project-scope';
import { say } from '../../stage/say';
import { type AddedImage, addImage } from './add-image';
import { besideNode } from './beside-node';

interface Options {
  /** Where the picture belongs, when it was begun for a project that may have been left. */
  scope?: ProjectScope | null;
  /** The caller tells the user. */
  silent?: boolean;
}

/**
 * Stores a picture in the project and selects it on the canvas: right of the node that it was made from, or in the middle
 * of the view. Fails with the reason. No undo step: the caller makes one of all that it creates.
 */
export async function addImageFromDataURL(
  dataURL: string,
  label = '处理结果',
  near?: CanvasNode | null,
  toolKind?: string,
  { scope = projectScope(), silent = false }: Options = {},
): Promise<AddedImage> {
  if (!scope) throw new Error('请先打开项目');
  const added = await addImage(scope, dataURL, () => ({
    label,
    ...(toolKind ? { toolKind } : {}),
    ...(near ? besideNode(scope, near) : {}),
  }));
  if (added.node) select(added.node);
  if (!silent) say(`已保存「${label}」到画布`);
  return added;
}
