import { makeNode } from '../../canvas/editing/making/make-node';
import { selectedPictures } from '../../canvas/editing/selection/selected-media';
import { requireProject } from '../../canvas/stage/project-scope';
import type { Point } from '../../canvas/stage/view/view';
import { openSoftEditor } from './editor/open-furnishing-editor';
import { SOFT_TITLE } from './items';
import { softKind } from './soft-kind';
import type { SoftNode } from './soft-node';

/** Makes a list of furnishing from the selected pictures, at a point or beside them, and opens it. */
export function createSoftNode(at?: Point | null, { openEditor = true } = {}): SoftNode | null {
  if (!requireProject()) return null;
  const from = selectedPictures();
  const node = makeNode(softKind, { at, from, step: `创建${SOFT_TITLE}节点`, message: `已创建${SOFT_TITLE}节点` });
  if (openEditor) openSoftEditor(node);
  return node;
}
