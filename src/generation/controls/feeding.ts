import { graphInputNodeForPort, graphInputNodesForPort, sourcesOf } from '../../canvas/graph/connected';
import { arrivingAt, isPlan, structureInputCount } from '../../canvas/graph/connection-rules';
import { connectCanvasImages, fillInput, removeEdges, replaceEdges } from '../../canvas/graph/edge-changes';
import { camerasGiven } from '../../canvas/graph/given-pictures';
import { graphStore } from '../../canvas/graph/open-graph';
import type { ImageNode } from '../../canvas/kinds/image/image-node';
import { bringPictures } from '../../canvas/kinds/image/import/batch';
import { FED_WITH_PICTURES, feedPictures, placeBefore } from '../../canvas/kinds/image/import/feed-pictures';
import { afterMutation } from '../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { canBePicture, type Incoming, type NewPicture } from '../../canvas/stage/media/new-pictures';
import type { GivenPictures } from '../../canvas/stage/node-creation';
import type { NodeKind } from '../../canvas/stage/node-kinds';
import { nodeById } from '../../canvas/stage/node-list';
import { say } from '../../canvas/stage/say';
import type { EdgeRecord } from '../../contract/canvas-state';
import { fileTitle } from '../../contract/file-names';
import { failureText } from '../../contract/plain';
import { camerasAt } from '../cameras';

/** The inputs of a generator that take pictures. */
export type PicturePort = 'structure' | 'style';

/** Where its panel takes pictures: a frame for each of the two, or the strip of all that show the room. */
export type PictureZone = PicturePort | 'cameras';

const NO_PICTURE = '请拖入 PNG、JPG 或 WEBP 图片';

/** What a generator calls the pictures that show it the room. */
export function cameraName(generator: CanvasNode): string {
  return isPlan(generator) ? '楼层' : '机位';
}

/** How many of the pictures that come to a generator are too many for it: they have no say in what is made. */
export function unusedCameras(generator: CanvasNode): number {
  return Math.max(0, camerasAt(generator, 'structure', Infinity).nodes.length - structureInputCount(generator));
}

/** A line can bring more pictures than there is room for. */
export function tellOfUnused(generator: CanvasNode, { port }: Pick<EdgeRecord, 'port'>): void {
  const unused = port === 'structure' && unusedCameras(generator);
  if (unused) say(`${unused} 张未用（${mostCameras(generator)}）`, true);
}

function mostCameras(generator: CanvasNode): string {
  return `最多连接 ${structureInputCount(generator)} 个${cameraName(generator)}`;
}

/** What becomes of the pictures that a generator is given. */
export const GENERATOR_TAKES = {
  takePictures(generator, pictures, zone) {
    if (zone) return takeInZone(generator, pictures, zone);
    return feedPictures(generator, pictures);
  },
  // A zone says itself why it takes no more.
  hasRoomForPictures: (generator, zone, nodes) =>
    !!zone || FED_WITH_PICTURES.hasRoomForPictures(generator, zone, nodes),
} satisfies Partial<NodeKind>;

function takeInZone(generator: CanvasNode, { nodes, incoming }: GivenPictures, zone: string): unknown {
  const files = incoming.map(({ picture }) => picture);
  const [first] = files;
  if (nodes.length > 0) connectInZone(generator, nodes, zone);
  else if (zone === 'cameras') return attachCameraFiles(generator, files);
  else if (first) return attachImageFileToGraphPort(generator, zone === 'style' ? 'style' : 'structure', first);
  return undefined;
}

function connectInZone(generator: CanvasNode, nodes: readonly CanvasNode[], zone: string): void {
  const isCamera = zone === 'cameras';
  const frame = zone === 'style' ? '风格参考' : '结构参考';
  try {
    const left = connectCanvasImages(nodes, generator, zone === 'style' ? 'style' : 'structure');
    afterMutation(`已连接为${!isCamera ? frame : isPlan(generator) ? '楼层平面' : '机位'}`);
    if (left) say(left, true);
  } catch (refusal) {
    say(`${isCamera ? '机位连接失败' : '连接参考失败'}：${failureText(refusal)}`, true);
  }
}

/**
 * Stores a picture file, puts it on the canvas and feeds a generator with it. What it takes the place of stays connected until
 * then, and is back after an undo.
 */
export async function attachImageFileToGraphPort(
  generator: CanvasNode,
  port: PicturePort,
  file: NewPicture,
): Promise<void> {
  const isStyle = port === 'style';
  if (!canBePicture(file)) {
    say(`图片导入失败：${NO_PICTURE}`, true);
    return;
  }
  await bringPictures([incoming(file, isStyle ? '风格参考' : '结构图')], {
    step: isStyle ? '拖入风格参考图' : '拖入结构图',
    doneOne: isStyle ? '风格参考图已更新' : '结构图已更新',
    failed: '图片导入失败：',
    made: (picture, { replaced }) => void replaced.push(...feed(generator, port, picture, true)),
  });
}

/** Stores picture files, and adds them to those that show a generator the room. Says which ones it does not take, and why. */
async function attachCameraFiles(generator: CanvasNode, files: readonly NewPicture[]): Promise<void> {
  const name = cameraName(generator);
  const pictures = files.filter(canBePicture);
  const most = structureInputCount(generator);
  const present = arrivingAt(generator, 'structure');
  const coming = pictures.slice(0, Math.max(0, most - present));
  const left = pictures.length - coming.length;
  if (files.length && !pictures.length) say(`${name}添加失败：${NO_PICTURE}`, true);
  const reason = mostCameras(generator);
  if (left) say(files.length > 1 ? `${left} 张未添加（${reason}）` : `${name}添加失败：${reason}`, true);
  if (!coming.length) return;
  await bringPictures(
    coming.map((file, place) => incoming(file, `${name} ${present + place + 1}`)),
    {
      step: `添加${name}`,
      done: (count) => `已添加 ${count} ${name}`,
      doneOne: `已添加${name}`,
      failed: `${name}添加失败：`,
      keepView: true,
      made: (picture) => void feed(generator, 'structure', picture),
    },
  );
}

/**
 * Disconnects a generator's pictures at one input, or only the line that brings one of them, with all others that come by it; an
 * undo connects them again.
 */
export function removeGeneratorInputConnection(generator: CanvasNode, port: PicturePort, sourceId = ''): boolean {
  const brings = (edge: Readonly<EdgeRecord>) =>
    sourcesOf(edge)
      .flatMap(camerasGiven)
      // As the look of its results, a generator has the marked picture itself.
      .some(({ picture, by }) => picture.vdId === sourceId || by.vdId === sourceId);
  const isLeaving = (edge: Readonly<EdgeRecord>) =>
    edge.to === generator.vdId && edge.port === port && (!sourceId || brings(edge));
  const leaving = [...graphStore().edges.values()].filter(isLeaving).flatMap(sourcesOf).flatMap(camerasGiven);
  if (!removeEdges(isLeaving)) return false;
  const count = leaving.length > 1 ? ` ${leaving.length} 个` : '';
  afterMutation(port === 'style' ? '已移除风格参考' : `已移除${count}${cameraName(generator)}`);
  return true;
}

/** The style reference becomes the first picture that shows the room, and the first of those the style reference. */
export function swapGeneratorReferenceInputs({ vdId: to }: CanvasNode): void {
  const generator = nodeById(to);
  const [first, ...others] = generator ? graphInputNodesForPort(generator, 'structure') : [];
  const style = generator && graphInputNodeForPort(generator, 'style');
  if (!first || !style) {
    say('结构图和风格参考都连接后才能交换', true);
    return;
  }
  const cameras = [...new Set([style, ...others])];
  try {
    replaceEdges(
      (edge) => edge.to === to && ['structure', 'style'].includes(edge.port),
      [
        ...cameras.map(({ vdId }) => ({ from: vdId, to, port: 'structure', role: 'flow' })),
        { from: first.vdId, to, port: 'style', role: 'style' },
      ],
    );
    afterMutation('已交换结构图与风格参考');
  } catch (refusal) {
    say(failureText(refusal), true);
  }
}

/** Connects a new picture; answers the edges that have given way to it. Where it cannot be, it stays on the canvas by itself. */
function feed(
  { vdId }: CanvasNode,
  port: PicturePort,
  picture: ImageNode,
  isSingle = false,
): ReturnType<typeof fillInput>['replaced'] {
  const generator = nodeById(vdId);
  if (!generator) return [];
  placeBefore(generator, picture);
  try {
    return fillInput([picture], generator, port, isSingle).replaced;
  } catch (refusal) {
    say(`图片已导入，但连接失败：${failureText(refusal)}`, true);
    return [];
  }
}

function incoming(file: NewPicture, label: string): Incoming {
  const fileName = typeof file === 'string' ? '' : file.name;
  return { fileName, picture: file, label: () => fileTitle(fileName) || label };
}
