import type { ImageFields, PictureToPlace } from '../../canvas/kinds/image/add-image';
import { isImageNode } from '../../canvas/kinds/image/image-node';
import { takeOriginal } from '../../canvas/stage/media/outputs';
import type { Size } from '../../canvas/stage/media/pictures';
import type { CanvasNode } from '../../canvas/stage/node-kinds';
import type { Point } from '../../canvas/stage/view/view';
import { isRecord } from '../../contract/plain';
import { hdEdgePixels, hdScaleLabel, type Resolution } from './resolutions';

export type UpscaleEngine = 'topaz302' | 'runninghub';

export interface WantedUpscale {
  engineId: UpscaleEngine;
  resolution: Resolution;
}

/** A picture as it is when its enlargement is begun: the canvas can be another one when its turn comes. */
export interface UpscaleSource {
  node: CanvasNode;
  label: string;
  room: string;
  /** How it was enlarged itself. */
  before: unknown;
  /** Its original. */
  read(): Promise<string>;
}

const CHANNELS: Record<UpscaleEngine, string> = { topaz302: 'Topaz via 302.AI', runninghub: 'RunningHub' };

/** Between a picture and its sharpened twin. */
export const TWIN = 40;

export function takeSource(node: CanvasNode): UpscaleSource {
  return {
    node,
    label: node.vdLabel || '图片',
    room: node.vdRoom ?? '',
    before: isImageNode(node) ? node.vdUpscale : null,
    read: takeOriginal(node),
  };
}

interface Enlarged extends WantedUpscale {
  source: UpscaleSource;
  /** What was sent. */
  input: Size;
  at: Point;
  /** Which one of them this is, counted from 0. */
  twin: number;
}

/** The node of an enlarged picture, with where it is from. */
export function describeEnlarged(
  { source, input, at, twin, engineId, resolution }: Enlarged,
  { id: nodeId = '', w: outputWidth = 0, h: outputHeight = 0 }: Partial<PictureToPlace> = {},
): ImageFields {
  const { node, label, room, before } = source;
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
    x: Math.round(at.x),
    y: Math.round(at.y),
    room,
    source: node.vdId,
    toolKind: 'upscale',
    upscale: {
      version: 1,
      ...step,
      requestedScale: hdScaleLabel(resolution),
      variant: twin ? 'sharpened' : 'standard',
      sourceNodeId: node.vdId,
      sourceLabel: label,
      sourceUpscaleId: before ? node.vdId : '',
      chain: [...chain, { ...step, outputWidth, outputHeight, actualScale, nodeId }].slice(-8),
    },
    edge: { from: node.vdId, port: 'source', role: 'flow' },
  };
}
