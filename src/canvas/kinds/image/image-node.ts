import Konva from 'konva';
import type { NodeRecord } from '../../../contract/canvas-state';
import { fileTitle } from '../../../contract/file-names';
import { clonePlain } from '../../../contract/plain';
import { amount, number, text } from '../../cards/record-fields';
import { CARD_SHELL, cardOutline } from '../../cards/shell';
import type { CanvasNode, NodeFields } from '../../stage/canvas-node';
import { NODE_CARD_H } from '../../stage/constants';
import { displayCopy, loadDataURLImage, naturalSize, type Picture, type Size } from '../../stage/media/pictures';
import { nodes } from '../../stage/node-list';
import type { CardMark } from '../../stage/node-looks';
import { isAnchor } from '../../stage/node-references';
import { projectScope } from '../../stage/project-scope';
import { layers } from '../../stage/stage';
import { normalizeUpscaleMetadata, type UpscaleMetadata } from './upscale-metadata';

interface ImageNodeFields extends NodeFields {
  vdLabel?: string;
  /** What the user's own file was called, where the picture came from one. */
  vdFileName: string;
  /** The picture is a final one. */
  vdStar: boolean;
  vdFavorite: boolean;
  vdConfirmed: boolean;
  /** The stored picture: a file name of the project, or an address. */
  vdSrc?: string;
  vdToolKind: string;
  vdRoom: string;
  /** The node that the picture was made from: with a tool, the tool's card. */
  vdSourceId: string;
  /** The picture that was worked on; empty where the one above says it, or nobody has noted it. */
  vdWorkedOnId: string;
  vdGenerationContext: unknown;
  /** Earlier pictures of a result that was generated anew. */
  vdImageVersions: unknown[];
  /** The full size of the stored picture, whatever the card shows. */
  vdOw: number;
  vdOh: number;
  vdUpscale: UpscaleMetadata | null;
  /** By what the picture was generated, where that is known. */
  vdRecipe?: { readonly model?: string };
}

/** A picture on the canvas: a bare image object, which tells it from every other kind of node. */
export type ImageNode = Konva.Image & ImageNodeFields;

/** What a card shows has at most this many pixels on its longer side. */
const DISPLAY_EDGE = 1600;

/** Whether the node is a plain picture, and no card that shows one. */
export function isImageNode(node: CanvasNode): node is ImageNode {
  return node.vdType === 'image' && node instanceof Konva.Image;
}

/**
 * The one builder of image nodes. It puts the card where the record says, as high as every card and as
 * wide as the picture asks; no undo step, and no save before the caller ends the change.
 *
 * A data URL is decoded first. The answer is null when another project has been opened meanwhile.
 */
export function createImageNode(record: NodeRecord, picture: Picture): ImageNode;
export function createImageNode(record: NodeRecord, dataURL: string): Promise<ImageNode | null>;
export function createImageNode(record: NodeRecord, picture: Picture | string): ImageNode | Promise<ImageNode | null> {
  return typeof picture === 'string' ? decodeAndBuild(record, picture) : buildImageNode(record, picture);
}

/** `full` is the size of the picture that the node stands for, where `picture` only stands in for it. */
export function buildImageNode(record: NodeRecord, picture: Picture, full?: Size): ImageNode {
  const node = imageNodeOf(record, picture, full);
  layers().main.add(node);
  nodes.push({ id: node.vdId, type: 'image', sceneNode: node, src: node.vdSrc });
  return node;
}

/** A picture's node without a place on the canvas. `full` is as in `buildImageNode`. */
export function imageNodeOf(record: NodeRecord, picture: Picture, full = naturalSize(picture)): ImageNode {
  const vdOw = amount(record.ow) || full.width;
  const vdOh = amount(record.oh) || full.height;
  const vdUpscale = normalizeUpscaleMetadata(record, { width: vdOw, height: vdOh });
  const shape = new Konva.Image({
    ...CARD_SHELL,
    ...cardOutline(imageMark({ vdId: record.id, vdUpscale })),
    image: displayCopy(picture, DISPLAY_EDGE),
    x: number(record.x) ?? 0,
    y: number(record.y) ?? 0,
    rotation: number(record.rotation) ?? 0,
    width: cardWidth(full.width, full.height),
    height: NODE_CARD_H,
    name: 'vd-node',
  });
  return Object.assign(shape, {
    vdId: record.id,
    vdType: 'image',
    vdLabel: text(record.label),
    vdStar: !!record.star,
    vdFavorite: !!record.favorite,
    vdConfirmed: !!record.confirmed,
    vdSrc: text(record.src),
    vdFileName: text(record.fileName) ?? '',
    vdToolKind: text(record.toolKind) ?? '',
    vdRoom: text(record.room) ?? '',
    vdSourceId: text(record.source) ?? '',
    vdWorkedOnId: text(record.workedOn) ?? '',
    vdGenerationContext: clonePlain(record.generationContext) ?? null,
    vdImageVersions: Array.isArray(record.imageVersions) ? clonePlain(record.imageVersions) : [],
    vdOw,
    vdOh,
    vdUpscale,
    vdStack: amount(record.stack),
  });
}

/** What a picture is called until it has a name of its own. */
export const UNNAMED_PICTURE = '参考图';
const UNNAMED = new RegExp(`^${UNNAMED_PICTURE}( \\d+)?$`);

/** The picture's own name, or that of its file; empty where it has neither. */
export function pictureName({ vdLabel, vdFileName = '' }: Partial<Pick<ImageNode, 'vdLabel' | 'vdFileName'>>): string {
  if (vdLabel && !UNNAMED.test(vdLabel)) return vdLabel;
  return fileTitle(vdFileName) || vdLabel || '';
}

/** What the border of a picture's card tells. */
export function imageMark(node: Pick<ImageNode, 'vdId' | 'vdUpscale'>): CardMark | undefined {
  if (isAnchor(node)) return 'anchor';
  return node.vdUpscale ? 'upscaled' : undefined;
}

/** How wide the card of a picture is. */
export function cardWidth(pictureWidth: number, pictureHeight: number): number {
  return Math.round((pictureWidth / Math.max(1, pictureHeight)) * NODE_CARD_H);
}

async function decodeAndBuild(record: NodeRecord, dataURL: string): Promise<ImageNode | null> {
  const showing = projectScope()?.showing;
  const picture = await loadDataURLImage(dataURL).catch((cause) => {
    throw new Error('图片解码失败（导入文件损坏）', { cause });
  });
  return showing === projectScope()?.showing ? buildImageNode(record, picture) : null;
}
