import { afterMutation } from '../../engine/after-mutation';
import { getDisplayImage } from '../../engine/media/runtimes';
import { type ProjectScope, requireProject } from '../../engine/project-scope';
import { say } from '../../engine/say';
import { raise } from '../../engine/stacking';
import { currentRoom } from '../../engine/state-sections';
import { centerWorld, placeNode } from '../../engine/view/view';
import { buildImageNode, type ImageNode, newImageId } from './image-node';
import { storeImage } from './store-image';

/** What a new picture is shown with: the largest thumbnail. Making it makes the smaller ones, too. */
const FIRST_EDGE = 1024;

/** What a new node is told beside its picture. */
interface NewImage {
  label?: string;
  /** What the user's own file was called. */
  fileName?: string;
}

/**
 * Stores a picture in the open project and puts it on the canvas, centred on a world point or in the
 * middle of the view. Null when it could not be stored, which the user is told, and when another
 * project has been opened meanwhile. No undo step: the caller makes one of all that it creates.
 */
export async function addImage(
  dataURL: string,
  at?: { x: number; y: number } | null,
  label?: string,
): Promise<ImageNode | null> {
  const scope = requireProject();
  if (!scope) return null;
  const stored = await storeImage(scope.project, dataURL);
  if (!scope.isOpen()) return null;
  if (!stored.ok) {
    say(stored.msg, true);
    return null;
  }
  const build = await prepareImage(scope, stored.name);
  const node = build({ label });
  if (!node) return null;
  const [x, y] = at ? [at.x, at.y] : centerWorld();
  placeNode(node, x, y);
  afterMutation('图片已导入');
  return node;
}

/**
 * Decodes a stored picture. The answer makes its node, unless another project has been opened meanwhile; the caller
 * gives it a place and ends the change.
 */
export async function prepareImage(scope: ProjectScope, src: string): Promise<(what: NewImage) => ImageNode | null> {
  const picture = await getDisplayImage(src, FIRST_EDGE).catch((cause) => {
    throw new Error('图片解码失败（导入文件损坏）', { cause });
  });
  return ({ label, fileName }) => {
    if (!scope.isOpen()) return null;
    const node = buildImageNode(
      { id: newImageId(), type: 'image', src, label: label || '参考图', room: currentRoom(), fileName },
      picture,
    );
    node.vdLodQuality = FIRST_EDGE;
    raise([node]);
    return node;
  };
}
