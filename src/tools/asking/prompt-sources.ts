/*
 * Adds entries to the add-node menus on both sides of an answering tool. Upstream of a node with a
 * free prompt port it offers the reverse and chat tools; choosing one makes a card on the picture
 * found for that node and then tries to connect the two. Downstream of an answer card it offers to
 * copy the answer stored on it.
 */
import { registerDownstreamNodes, registerUpstreamNodes } from '../../canvas/editing/connecting/add-node-menus';
import { tryConnect } from '../../canvas/editing/connecting/pairs';
import { graphInputNodeForPort } from '../../canvas/graph/connected';
import { graphNodePortTypes, isMediaConnectionSource } from '../../canvas/graph/node-ports';
import { graphStore } from '../../canvas/graph/open-graph';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { PORT } from '../../canvas/stage/port-types';
import { say } from '../../canvas/stage/say';
import { selection } from '../../canvas/stage/selection';
import type { Point } from '../../canvas/stage/view/view';
import { createToolNode } from '../create-tool';
import { isAnswerNode } from './answer-node';
import { chatTool, reverseTool } from './answer-tools';
import { copyPrompt } from './copying';

/** Where a generator takes words, a tool can be put that finds them; and the words of one can be copied. */
export function offerPromptSources(): void {
  registerUpstreamNodes((target, at) => {
    const source = pictureFor(target);
    // Both parts must hold: with one edge already on `prompt`, `when` is false for both tools.
    const isFree =
      graphNodePortTypes(target, 'in').includes(PORT.PROMPT) && graphStore().inputCount(target.vdId, 'prompt') === 0;
    return [reverseTool, chatTool].map(({ kind, label, icon }) => ({
      section: 'tools',
      id: kind,
      label,
      icon,
      when: isFree,
      // `source` was looked up when the entries were built, so a selection that changes while the
      // menu is open has no effect on the new card.
      run: () => createFor(target, source, { kind, at }),
    }));
  });
  registerDownstreamNodes((tool) => [
    {
      section: 'tools',
      id: 'copy-prompt',
      label: '复制提示词',
      icon: 'copy',
      when: isAnswerNode(tool),
      // The test in `when` does not narrow the type inside this closure, so it is made again
      // before `vdToolResult` is read.
      run: () => isAnswerNode(tool) && copyPrompt(tool.vdToolResult, '复制失败，请双击节点打开编辑器复制'),
    },
  ]);
}

/** The picture that a generator already works with, or the first that is selected. */
function pictureFor(target: CanvasNode): CanvasNode | undefined {
  // A picture wired to `structure` wins over the selection. The target is often selected itself,
  // and without the test it could become the source of its own prompt.
  return (
    graphInputNodeForPort(target, 'structure') ??
    selection().find((node) => node !== target && isMediaConnectionSource(node))
  );
}

function createFor(target: CanvasNode, source: CanvasNode | undefined, { kind, at }: { kind: string; at: Point }) {
  // A card of 430 by 400 for an edge let go at (1000, 500) gets the corner (570, 300), which puts
  // the middle of its right side on that point.
  createToolNode(kind, source, {
    // Its port is where the edge was let go.
    at: ({ width, height }) => ({ x: at.x - width, y: at.y - height / 2 }),
    // The card is already there when the connection is tried, so a refused one leaves it
    // unconnected, and the user is told so.
    made(card) {
      if (tryConnect(card, target, 'prompt')) return `已创建并接入${card.vdToolLabel}`;
      say('提示词节点已创建，但连接失败', true);
      return undefined;
    },
  });
}
