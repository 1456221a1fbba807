import { makeNode } from '../canvas/editing/making/make-node';
import { revealPersistentNodePanelIfClipped } from '../canvas/editing/panels/reveal';
import { toolPictures } from '../canvas/graph/connection-rules';
import { isMediaConnectionSource } from '../canvas/graph/node-ports';
import type { CanvasNode } from '../canvas/stage/canvas-node';
import { mediaNodeSizeForOutput } from '../canvas/stage/media/outputs';
import type { Size } from '../canvas/stage/media/pictures';
import { selection } from '../canvas/stage/selection';
import { takeTextures } from '../canvas/stage/textures/taking-over';
import type { Point } from '../canvas/stage/view/view';
import { previewHeight } from './card/tool-card';
import { toolKind } from './tool-kind';
import type { ToolNode } from './tool-node';
import { toolOf } from './tools';

const USUAL_SHAPE = { width: 3, height: 2 };

interface NewTool {
  /** Where the user wants it; beside its picture otherwise. */
  at?: Point | ((size: Size) => Point);
  /** What its record says beside what that of every new card of this tool does. */
  record?: Record<string, unknown>;
  /** Does what else belongs to the same undo step, such as connecting what it is for. */
  made?(card: ToolNode): string | undefined;
  /** Empty to say nothing; without it, the user is told what has been created. */
  message?: string;
}

/**
 * Puts a tool on a picture, as one undo step, and selects it. One that takes several pictures has those that are selected
 * with it, too. Without a picture, its card waits for one.
 */
export function createToolNode(kind: string, source: CanvasNode | undefined, wanted: NewTool = {}): ToolNode {
  const tool = toolOf(kind);
  if (!tool) throw new Error('这个工具在当前版本中不可用');
  const from = source ? picturesFrom(source).slice(0, toolPictures({ vdToolKind: kind })) : [];
  const record = {
    toolKind: kind,
    label: tool.label,
    subtitle: tool.subtitle,
    inlineVersion: 2,
    inlinePreview: { w: 406, h: tool.previewHeight ?? previewHeight(source ? shapeOf(source) : USUAL_SHAPE) },
    ...wanted.record,
  };
  const { at, made } = wanted;
  const message = wanted.message ?? `已创建：${record.label}`;
  const card = makeNode(toolKind, { record, from, at, made, message, step: '创建工作台节点' });
  takeTextures(from, [card]);
  revealPersistentNodePanelIfClipped(card);
  return card;
}

function picturesFrom(source: CanvasNode): CanvasNode[] {
  const chosen = selection().includes(source) ? selection() : [];
  return [source, ...chosen.filter((node) => node !== source && isMediaConnectionSource(node))];
}

function shapeOf(source: CanvasNode) {
  const { w, h } = mediaNodeSizeForOutput(source);
  return w && h ? { width: w, height: h } : source.size();
}
