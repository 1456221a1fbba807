import { wholeTurn } from '../../../contract/turned';
import type { CanvasNode } from '../canvas-node';
import { picturesOf } from '../node-kinds';
import type { MediaTransform } from './pictures';

type Node = CanvasNode | null | undefined;

/** The picture that a node shows, or another of its results: a stored file's name or an address; empty without one. */
export function mediaNodeSource(node: Node, resultIndex?: number): string {
  return (node && picturesOf(node)?.picture(node, resultIndex)) ?? '';
}

/** How the picture is turned that a node shows, or another of its results. */
export function mediaNodeTransform(node: Node, resultIndex?: number): MediaTransform {
  const turned = node && picturesOf(node)?.turned?.(node, resultIndex);
  if (turned) return turned;
  const { rotation = 0, scaleX = 1, scaleY = 1 } = node?.getAttrs() ?? {};
  return { rotation: wholeTurn(rotation), flipX: scaleX < 0, flipY: scaleY < 0 };
}

/** A short name for a source: pictures that differ, also as data URLs, have different ones. */
export function mediaSourceToken(source: string): string {
  if (!source.startsWith('data:')) return source;
  const middle = Math.max(0, Math.floor(source.length / 2) - 32);
  return ['data', source.length, source.slice(0, 64), source.slice(middle, middle + 64), source.slice(-64)].join(':');
}

export function mediaTransformToken(node: Node, resultIndex?: number): string {
  const { rotation, flipX, flipY } = mediaNodeTransform(node, resultIndex);
  return [rotation.toFixed(3), flipX && 'x', flipY && 'y'].filter(Boolean).join('|');
}
