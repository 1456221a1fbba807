import { pictureName } from '../../canvas/kinds/image/image-node';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { canBePicture, type NewPicture } from '../../canvas/stage/media/new-pictures';
import { mediaOutputDataURL } from '../../canvas/stage/media/outputs';
import type { GivenPictures } from '../../canvas/stage/node-creation';
import { say } from '../../canvas/stage/say';
import { failureText } from '../../contract/plain';
import type { LightNode } from './light-node';
import { applyLightExteriorDataURL } from './window-picture';

/** How large a view is on its longer side at the most, in pixels. */
const EDGE = 2048;

/** Makes the first of the given pictures the view out of the windows. */
export async function takeWindowPicture(light: LightNode, { nodes, incoming }: GivenPictures): Promise<void> {
  const [node] = nodes;
  const [file] = incoming;
  if (node) await takeNode(light, node);
  else if (file) await takeFile(light, file.picture, file.fileName);
}

export async function takeFile(light: LightNode, file: NewPicture, name?: string): Promise<void> {
  if (!canBePicture(file)) {
    say('请拖入 PNG、JPG 或 WEBP 外景图片', true);
    return;
  }
  try {
    await applyLightExteriorDataURL(light, file, name);
  } catch (failure) {
    say(`外景图片上传失败：${failureText(failure)}`, true);
  }
}

/** The picture as it is seen on the canvas. */
async function takeNode(light: LightNode, node: CanvasNode): Promise<void> {
  try {
    const picture = await mediaOutputDataURL(node, EDGE);
    if (!picture) throw new Error('图片数据不可用');
    await applyLightExteriorDataURL(light, picture, pictureName(node) || '画布外景图', '已把画布图片设为窗外外景');
  } catch (failure) {
    say(`外景参考设置失败：${failureText(failure)}`, true);
  }
}
