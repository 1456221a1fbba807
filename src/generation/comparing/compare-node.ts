import type { Card } from '../../canvas/cards/card';
import { amount, number, storedTransform, text } from '../../canvas/cards/record-fields';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import type { MediaTransform } from '../../canvas/stage/media/pictures';
import type { NodeRecord } from '../../contract/canvas-state';
import { clamp } from '../../contract/numbers';
import { isRecord } from '../../contract/plain';

/** Two pictures in one card, with the line that parts them. */
export interface Compared {
  /** Their stored files, and how they were turned, for when their nodes have gone. */
  refSrc: string;
  genSrc: string;
  refTurned: MediaTransform | undefined;
  genTurned: MediaTransform | undefined;
  /** What a side showed before another picture was connected to it: that comes back when the line is cut. */
  refBefore: Partial<Compared> | undefined;
  genBefore: Partial<Compared> | undefined;
  refLabel: string;
  genLabel: string;
  refRole: string;
  room: string;
  refId: string;
  genId: string;
  /** The user has hidden the line to one of the two. */
  refLinkHidden: boolean;
  genLinkHidden: boolean;
  /** How much of the width shows the reference, from 0 to 1. */
  split: number;
}

export type CompareNode = Card<{ vdCompare: Compared }>;

const COMPARE_W = 560;
export const COMPARE_IMG_H = 408;

export function isCompareNode(node: CanvasNode | null | undefined): node is CompareNode {
  return !!node && 'vdCompare' in node;
}

export function comparedOf(record: NodeRecord): Compared {
  const word = (field: string) => text(record[field]) ?? '';
  return {
    refSrc: word('refSrc'),
    genSrc: word('genSrc'),
    refTurned: storedTransform(record.refTurned),
    genTurned: storedTransform(record.genTurned),
    refBefore: sideBefore(record.refBefore, 'ref'),
    genBefore: sideBefore(record.genBefore, 'gen'),
    refLabel: word('refLabel'),
    genLabel: word('genLabel'),
    refRole: word('refRole') || '参考',
    room: word('room'),
    refId: word('refId'),
    genId: word('genId'),
    refLinkHidden: !!record.refLinkHidden,
    genLinkHidden: !!record.genLinkHidden,
    split: withinCard(number(record.split) ?? 0.5),
  };
}

function sideBefore(stored: unknown, side: 'ref' | 'gen'): Partial<Compared> | undefined {
  return isRecord(stored) ? sideOf(comparedOf({ id: '', type: '', ...stored }), side) : undefined;
}

/** What one of the two shows. */
export function sideOf(compared: Compared, side: 'ref' | 'gen'): Partial<Compared> {
  const isOther = (name: string) => !name.startsWith(side) || name === 'refRole' || name === `${side}Before`;
  return Object.fromEntries(Object.entries(compared).filter(([name]) => !isOther(name)));
}

export function compareWidth(record: NodeRecord): number {
  return amount(record.w) || COMPARE_W;
}

export function withinCard(split: number): number {
  return clamp(split || 0, 0, 1);
}

export function compareFooterText({ refLabel, genLabel, refLinkHidden, genLinkHidden }: Compared): string {
  const hidden = [refLinkHidden && '参考线断', genLinkHidden && '生成线断'].filter(Boolean).join(' / ');
  const pair = `参考：${refLabel || '参考图'}   |   生成：${genLabel || '生成图'}`;
  return hidden ? `${pair} · ${hidden}` : pair;
}
