import { type CanvasNode, picturesOf } from '../node-kinds';

/** How a node turns and mirrors its picture. */
export interface MediaTransform {
  /** In degrees, from 0 to below 360. */
  rotation: number;
  flipX: boolean;
  flipY: boolean;
}

type Node = CanvasNode | null | undefined;

/** The picture that a node shows, or another of its results: a stored file's name or an address; empty without one. */
export function mediaNodeSource(node: Node, resultIndex?: number): string {
  return (node && picturesOf(node)?.picture(node, resultIndex)) ?? '';
}

/** Whether a picture is seen as it is stored. */
export function isUpright({ rotation, flipX, flipY }: MediaTransform): boolean {
  return rotation === 0 && !flipX && !flipY;
}

export function mediaNodeTransform(node: Node): MediaTransform {
  const { rotation = 0, scaleX = 1, scaleY = 1 } = node?.getAttrs() ?? {};
  return { rotation: ((rotation % 360) + 360) % 360 || 0, flipX: scaleX < 0, flipY: scaleY < 0 };
}

/** A short name for a source: pictures that differ, also as data URLs, have different ones. */
export function mediaSourceToken(source: string): string {
  if (!source.startsWith('data:')) return source;
  const middle = Math.max(0, Math.floor(source.length / 2) - 32);
  return ['data', source.length, source.slice(0, 64), source.slice(middle, middle + 64), source.slice(-64)].join(':');
}

export function mediaTransformToken(node: Node): string {
  const { rotation, flipX, flipY } = mediaNodeTransform(node);
  return [rotation.toFixed(3), flipX && 'x', flipY && 'y'].filter(Boolean).join('|');
}
