import { setSelection } from '../../canvas/editing/selection/selection';
import type { ImageNode } from '../../canvas/kinds/image/image-node';
import { bringPictures } from '../../canvas/kinds/image/import/batch';
import type { Incoming } from '../../canvas/stage/media/new-pictures';
import { requireProject } from '../../canvas/stage/project-scope';
import type { Point } from '../../canvas/stage/view/view';
import { ASSET_PICTURES, type AssetImage } from '../../contract/library';

/** The pictures of an entry on their way to the canvas, or to what takes some there. */
export function incomingImages(images: readonly AssetImage[]): Incoming[] {
  return images.flatMap(({ file, label, room, width, height, upscale }) => {
    if (!file) return [];
    const name = label || '图片素材';
    return {
      picture: `${ASSET_PICTURES}/${file}`,
      fileName: name,
      label: () => name,
      size: width && height ? { width, height } : undefined,
      record: { fileName: undefined, toolKind: 'asset', ...(room && { room }), ...(upscale ? { upscale } : {}) },
    };
  });
}

/** Puts pictures of the library side by side, from a world point on or beside what is in the middle of the view, and selects them. */
export async function insertAssetImageGroup(images: readonly AssetImage[], at?: Point | null): Promise<ImageNode[]> {
  const scope = requireProject();
  if (!scope || images.length === 0) return [];
  const incoming = incomingImages(images);
  const made: ImageNode[] = [];
  let shift: Point | undefined;
  const done = (count: number) => `已从通用资产放置 ${count} 张图片`;
  await bringPictures(incoming, {
    isApart: true,
    step: '放置图片素材',
    done,
    doneOne: done(1),
    failed: '放置图片素材失败：',
    ...(at && { at: () => at }),
    made(node) {
      // They are laid out around the middle of the first one.
      shift ??= at ? { x: Math.round(at.x) - node.x(), y: Math.round(at.y) - node.y() } : { x: 0, y: 0 };
      node.position({ x: node.x() + shift.x, y: node.y() + shift.y });
      made.push(node);
    },
  });
  if (made.length === 0 && scope.isOpen()) throw new Error('资产图片读取失败');
  const present = made.filter((node) => node.getStage());
  if (scope.isOpen()) setSelection(present, true);
  return present;
}
