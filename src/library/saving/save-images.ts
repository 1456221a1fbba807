/*
 * Copies the selected pictures into the library, either as an entry of their own or for a caller
 * that makes one. Each picture is first turned into a function that holds what is known of it at
 * that moment; the copying happens when that function is called. For an entry, this is done inside
 * `keepAsset`, which hears of each stored file and releases them all if the save fails.
 */
import { selectedPictures } from '../../canvas/editing/selection/selected-media';
import { mediaInfoOf } from '../../canvas/kinds/image/media-info';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { takeOriginal } from '../../canvas/stage/media/outputs';
import { isStoredPicture } from '../../canvas/stage/media/pictures';
import { mediaNodeSource, mediaNodeTransform } from '../../canvas/stage/media/sources';
import { picturesOf } from '../../canvas/stage/node-kinds';
import { projectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import type { AssetImage, StoredAsset } from '../../contract/library';
import { answered } from '../../contract/outcome';
import { failureText } from '../../contract/plain';
import { isUpright } from '../../contract/turned';
import { request } from '../../desktop/seam';
import { askForPlace, keepAsset } from './keep';

/** Keeps the selected pictures for other projects. Answers whether they are kept. */
export async function saveSelectedImagesAsset(): Promise<boolean> {
  // Taken before the dialog opens, so that a selection changed while the user is typing makes no
  // difference.
  const taken = takeSelected();
  if (taken.length === 0) {
    say('先选中需要保存的图片', true);
    return false;
  }
  try {
    const place = await askForPlace('images', `图片素材 · ${taken.length} 张`);
    if (!place) return false;
    // Declared outside the callback, because the number left out is worked out from it after the
    // save.
    const images: AssetImage[] = [];
    if (taken.length > 1) say(`正在保存 ${taken.length} 张图片…`);
    await keepAsset(place, async (stored) => {
      // One after the other, which keeps the order of the selection. A picture that answers null
      // is skipped, while a rejection ends the whole save.
      for (const store of taken) {
        const image = await store();
        if (!image?.file) continue;
        stored(image.file);
        images.push(image);
      }
      if (images.length === 0) throw new Error('图片无法读取');
      return { kind: 'images', preview: images.find(({ preview }) => preview)?.preview ?? '', images };
    });
    say(`${place.existing ? '已覆盖' : '已保存'}图片素材：${place.details.name}`);
    // With 5 taken and 2 skipped, `images` holds 3 and the user is told of 2. The entry is kept
    // all the same.
    const missing = taken.length - images.length;
    if (missing > 0) say(`${missing} 张图片无法读取，没有保存`, true);
    return true;
  } catch (failure) {
    say(`保存图片素材失败：${failureText(failure)}`, true);
    return false;
  }
}

/** Copies the selected pictures into the library, for whoever makes an entry of them. Those that cannot be read are left out. */
export async function saveSelectedImagesForAssetLibrary(): Promise<AssetImage[]> {
  // Asks nothing and makes no entry; an empty selection gives an empty list.
  const images: AssetImage[] = [];
  for (const store of takeSelected()) {
    const image = await store();
    if (image) images.push(image);
  }
  return images;
}

type Store = () => Promise<AssetImage | null>;

/** Takes the selected pictures as they are seen now. Each is stored when its answer is called. */
function takeSelected(): Store[] {
  return selectedPictures().map(takePicture);
}

function takePicture(node: CanvasNode): Store {
  const { label, room, w, h, upscale } = mediaInfoOf(node, '');
  // The project's path is held from now on, so a later change of project doesn't redirect the
  // copy.
  const [name, projectPath] = [mediaNodeSource(node), projectScope()?.project.path];
  // A picture that is turned, or for which `handedOn` answers something, differs from its file. It
  // takes the way through `original` and a data URL.
  const isAsStored = isUpright(mediaNodeTransform(node)) && !picturesOf(node)?.handedOn?.(node);
  const original = takeOriginal(node);
  const store = async (): Promise<StoredAsset | null> => {
    // A file is copied as it is: as a text, a photograph would hold the page up.
    if (isAsStored && projectPath && isStoredPicture(name)) {
      return request('asset:copyImage', { projectPath, name, label });
    }
    const dataURL = await original();
    const answer = dataURL && (await request('asset:saveImage', { dataURL, label }));
    return answer ? answered(answer) : null;
  };
  return async () => {
    const stored = await store();
    if (!stored) return null;
    const { name: file, width, height, thumb: preview } = stored;
    // A width or height that is missing or 0 gives way to the node's own.
    const image = { file, label, room, width: width || w, height: height || h, preview };
    return { ...image, ...(upscale && { upscale }) };
  };
}
