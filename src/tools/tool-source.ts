import { camerasGiven, picturesGiven } from '../canvas/graph/given-pictures';
import { presentNode } from '../canvas/stage/merged-nodes';
import type { ToolFields } from './tool-node';
import { toolOf } from './tools';

/** The node whose picture the card shows, which can be merged into a card; undefined while there is none. */
export function sourceOf({ vdSourceId, vdToolKind }: Pick<ToolFields, 'vdSourceId' | 'vdToolKind'>) {
  const [given] = picturesGiven(presentNode(vdSourceId));
  if (!given || !toolOf(vdToolKind)?.withoutMarks) return given;
  const cameras = camerasGiven(given);
  return (cameras.find(({ picture }) => picture.vdId === given.vdSourceId) ?? cameras[0])?.picture;
}

/** What the user is told while the node that the card is connected to has no picture yet; empty without such a node. */
export function saidOfSource(card: Pick<ToolFields, 'vdSourceId' | 'vdToolKind'>): string {
  const from = sourceOf(card) ? undefined : presentNode(card.vdSourceId);
  return from ? `「${from.vdLabel || '来源节点'}」还没有结果，请先生成` : '';
}
