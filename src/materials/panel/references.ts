import { pictureName } from '../../canvas/kinds/image/image-node';
import { choosePictures } from '../../canvas/kinds/image/import/choosing';
import { storeImage } from '../../canvas/kinds/image/store-image';
import { arriving } from '../../canvas/stage/arrivals';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { canBePicture, type NewPicture } from '../../canvas/stage/media/new-pictures';
import { mediaOutputDataURL } from '../../canvas/stage/media/outputs';
import type { GivenPictures } from '../../canvas/stage/node-creation';
import { nodeById } from '../../canvas/stage/node-list';
import { type ProjectScope, projectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { answered } from '../../contract/outcome';
import { failureText } from '../../contract/plain';
import { type AssetPicture, readAssetPicture } from '../asset-pictures';
import { sampleMaterialReferenceColor } from '../pictures/reading';
import { type ImageRef, materialTintStrength, UNTINTED } from '../store/entries';
import { FIRST_SLOT, isSlotKey, type SlotKey } from '../store/slots';
import { changeMaterials, materialsForRoom } from '../store/store';
import { isMaterialNode, type MaterialNode, roomOf } from './material-node';

/** So many pixels on the longer side show any material well. */
const EDGE = 2048;

/** Makes a picture a file of the project, and the reference of a surface, or of the whole room. Fails with the reason. */
async function applyMaterialReference(
  room: string,
  picture: NewPicture,
  label: string,
  slot?: SlotKey,
  message = slot ? '材质参考图已更新' : '通用材质参考图已更新',
): Promise<ImageRef> {
  const scope = projectScope();
  if (!scope) throw new Error('请先打开项目');
  if (!picture) throw new Error('没有可用的图片');
  return arriving(scope, bring(scope, { room, picture, label, slot, message }));
}

interface Wanted {
  room: string;
  picture: NewPicture;
  label: string;
  slot: SlotKey | undefined;
  /** What the user is told then. */
  message: string;
}

async function bring(scope: ProjectScope, { room, picture, label, slot, message }: Wanted): Promise<ImageRef> {
  const stored = answered(await storeImage(scope.project, picture));
  const { name: src, w, h } = stored;
  const ref: ImageRef = { src, name: label || '材质参考图', w, h, at: Date.now() };
  const color = slot && scope.isOpen() ? await sampleMaterialReferenceColor(src) : '';
  if (!scope.isOpen()) throw new Error('项目已经切换');
  if (slot) {
    const before = materialsForRoom(room)?.[slot];
    const tintStrength = materialTintStrength(before);
    // What was recognised in another picture would be ordered in the place of this one.
    const isFound = before?.ref?.shows !== undefined || (before?.found && before.found === before.name?.trim());
    const name = isFound && { name: '' };
    changeMaterials(room, { [slot]: { ...name, ref, color, tintStrength, ...UNTINTED } }, message);
  } else {
    changeMaterials(room, { reference: ref }, message);
  }
  return ref;
}

/** What is let go on a material node becomes the reference of a surface: of the row where that was, or the last one used. */
export async function takeReference(
  node: MaterialNode,
  { nodes, incoming }: GivenPictures,
  zone: string,
): Promise<void> {
  const slot = isSlotKey(zone) ? zone : (node.vdMaterialSlot ?? FIRST_SLOT);
  const [source] = nodes;
  const [file] = incoming;
  node.vdMaterialSlot = slot;
  if (source) await takeNode(node, source, slot);
  else if (file) await takeFile(node, file.picture, slot, file.fileName);
}

/** Lets the user choose a picture file for a surface. */
export async function chooseReference(node: MaterialNode, slot: SlotKey): Promise<void> {
  const [file] = await choosePictures();
  if (file) await takeFile(node, file, slot, file.name);
}

async function takeFile(node: MaterialNode, file: NewPicture, slot: SlotKey, name = ''): Promise<void> {
  if (!canBePicture(file)) {
    say('请拖入 PNG、JPG 或 WEBP 图片', true);
    return;
  }
  try {
    await applyMaterialReference(roomOf(node), file, name, slot);
  } catch (failure) {
    say(`参考图导入失败：${failureText(failure)}`, true);
  }
}

/** The picture as it is seen on the canvas. */
async function takeNode(node: MaterialNode, source: CanvasNode, slot: SlotKey): Promise<void> {
  try {
    const picture = await mediaOutputDataURL(source, EDGE);
    if (!picture) throw new Error('图片数据不可用');
    const label = pictureName(source) || '画布参考图';
    await applyMaterialReference(roomOf(node), picture, label, slot, '已把画布图片设为材质参考');
  } catch (failure) {
    say(`材质参考设置失败：${failureText(failure)}`, true);
  }
}

/** Makes the first picture of an asset the reference of a surface. Fails with the reason. */
export async function assignAssetImagesToMaterialSlot(
  images: readonly (AssetPicture | null | undefined)[],
  nodeId: string,
  slot?: string,
): Promise<ImageRef> {
  const node = nodeById(nodeId);
  if (!isMaterialNode(node)) throw new Error('找不到目标材质节点');
  const { picture, label } = await readAssetPicture(images);
  const wanted = isSlotKey(slot) ? slot : (node.vdMaterialSlot ?? FIRST_SLOT);
  return applyMaterialReference(roomOf(node), picture, label || '资产库材质参考', wanted, '已把资产图片设为材质参考');
}
