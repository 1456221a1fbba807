import type { ImageFields, PictureToPlace } from '../../canvas/kinds/image/add-image';
import { isImageNode, pictureName } from '../../canvas/kinds/image/image-node';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { takeOriginal } from '../../canvas/stage/media/outputs';
import type { Size } from '../../canvas/stage/media/pictures';
import type { Point } from '../../canvas/stage/view/view';
import { asRecord, isRecord } from '../../contract/plain';
import type { ErrorNode } from '../../orders/failed/error-node';
import { type NamedPictures, namedPictures, registerAnswer } from '../../orders/kept-answers';
import type { Step } from '../../orders/order-steps';
import { hdEdgePixels, hdScaleLabel, type Resolution } from './resolutions';

export type UpscaleEngine = 'topaz302' | 'runninghub';

export interface WantedUpscale {
  engineId: UpscaleEngine;
  resolution: Resolution;
}

/** A picture as it is when its enlargement is begun: the canvas can be another one when its turn comes. */
interface UpscaleSource {
  node: CanvasNode;
  id: string;
  label: string;
  room: string;
  /** How it was enlarged itself. */
  before: unknown;
  /** Its original. */
  read(): Promise<string>;
}

const CHANNELS: Record<UpscaleEngine, string> = { topaz302: 'Topaz via 302.AI', runninghub: 'RunningHub' };

/** Between a picture and its sharpened twin. */
const TWIN = 40;

/** What each enlarged picture is, as orders on the disk say it. */
interface ToEnlarged extends WantedUpscale, Step {
  step: 'enlarged';
  source: Pick<UpscaleSource, 'id' | 'label' | 'room' | 'before'>;
  /** What was sent. */
  input: Size;
  at: Point;
}

/** Earlier versions have left no recipe on these cards, and on those of no other pictures. What is paid for has its order there. */
export function isFailedEnlargement({ vdRecipe, vdOrderId }: ErrorNode): boolean {
  return !vdOrderId && (!vdRecipe || 'enlarges' in asRecord(vdRecipe));
}

/** A service can send a sharpened picture along with the enlarged one. */
export function startEnlargedAnswers(): void {
  registerAnswer<NamedPictures, ToEnlarged>('enlarged', {
    read: namedPictures,
    describe: ({ pictures, missing }, plan) => ({
      pictures: pictures.map((each) => ({
        ...each,
        describe: (stored) => describeEnlarged(plan, each.place, stored),
      })),
      missing,
    }),
  });
}

/** What an order says of its enlarged pictures. */
export function asEnlarged(
  { id, label, room, before }: UpscaleSource,
  wanted: WantedUpscale,
  sent: { input: Size; at: Point },
): ToEnlarged {
  return { step: 'enlarged', ...wanted, source: { id, label, room, before }, ...sent };
}

export function takeSource(node: CanvasNode): UpscaleSource {
  return {
    node,
    id: node.vdId,
    label: pictureName(node) || '图片',
    room: node.vdRoom ?? '',
    before: isImageNode(node) ? node.vdUpscale : null,
    read: takeOriginal(node),
  };
}

/** The node of an enlarged picture, with where it is from. `twin` is its place among those that came together. */
function describeEnlarged(
  { source, input, at, engineId, resolution }: ToEnlarged,
  twin: number,
  { id: nodeId = '', w: outputWidth = 0, h: outputHeight = 0 }: Partial<PictureToPlace> = {},
): ImageFields {
  const { id, label, room, before } = source;
  const edge = hdEdgePixels(resolution);
  const step = {
    provider: engineId,
    channel: CHANNELS[engineId],
    resolution,
    targetShortEdge: edge,
    inputWidth: input.width,
    inputHeight: input.height,
    sharpened: twin > 0,
    createdAt: new Date().toISOString(),
  };
  const actualScale = (outputWidth / input.width + outputHeight / input.height) / 2;
  const chain = isRecord(before) && Array.isArray(before.chain) ? before.chain : [];
  return {
    label: `高清放大 ${hdScaleLabel(resolution)} · 短边${edge} · ${label}${twin ? ' · 锐化版' : ''}`,
    x: Math.round(at.x + twin * TWIN),
    y: Math.round(at.y + twin * TWIN),
    room,
    source: id,
    toolKind: 'upscale',
    upscale: {
      version: 1,
      ...step,
      requestedScale: hdScaleLabel(resolution),
      variant: twin ? 'sharpened' : 'standard',
      sourceNodeId: id,
      sourceLabel: label,
      sourceUpscaleId: before ? id : '',
      chain: [...chain, { ...step, outputWidth, outputHeight, actualScale, nodeId }].slice(-8),
    },
    edge: { from: id, port: 'source', role: 'flow' },
  };
}
