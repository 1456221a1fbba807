/*
 * Makes the tools reachable from the canvas: by buttons on the island over a selected picture, by
 * entries at the loose end of an edge, and by the menu of a tool card. The first two go through
 * isOffered and end in createToolNode with the picture as source.
 */
import { registerDownstreamNodes } from '../canvas/editing/connecting/add-node-menus';
import { registerIslandButton } from '../canvas/editing/island/island-acts';
import { deleteEntry, sourceEntry } from '../canvas/editing/menus/common-entries';
import { activeMediaNode } from '../canvas/editing/selection/selected-media';
import { graphNodePortTypes, isMediaConnectionSource } from '../canvas/graph/node-ports';
import type { CanvasNode } from '../canvas/stage/canvas-node';
import { registerNodeMenu } from '../canvas/stage/menu/menu-offers';
import { PORT } from '../canvas/stage/port-types';
import { registerCommand } from '../shell/keys/commands';
import { openToolFromNode } from './card/open-tool-from-node';
import { createToolNode } from './create-tool';
import { isToolNode } from './tool-node';
import { allTools, type Tool, toolEditor } from './tools';

/** Each tool that says where is offered on the island over a picture, and at the loose end of an edge from one. */
export function offerTools(): void {
  // The island takes the tools as they are at this call, while the menu of an edge reads allTools
  // again each time.
  for (const tool of allTools()) offerOnIsland(tool);
  registerDownstreamNodes((source, at) =>
    allTools()
      .filter((tool) => tool.offered && isOffered(tool, source))
      .map(({ kind, label, icon, offered }) => ({
        section: 'tools',
        id: kind,
        label: offered?.label ?? label,
        icon,
        ...offered?.next,
        run: () => createToolNode(kind, source, { at }),
      })),
  );
  registerNodeMenu(['tool'], (card) =>
    isToolNode(card)
      ? [
          {
            section: 'node',
            id: 'open',
            label: '打开工具',
            when: !!toolEditor(card),
            run: () => openToolFromNode(card),
          },
          sourceEntry(card),
          deleteEntry(card, '删除工作台节点'),
        ]
      : [],
  );
}

/**
 * Button and command are tied together by the kind of the tool, used as the id of the command.
 */
function offerOnIsland(tool: Tool): void {
  const { kind, label, icon, offered } = tool;
  if (!offered?.island) return;
  registerCommand({
    id: kind,
    label: offered.label ?? label,
    icon,
    when() {
      const picture = activeMediaNode();
      return !!picture && isOffered(tool, picture);
    },
    run() {
      // Asked again, since the selection may have changed since `when`; without a picture no card
      // is made.
      const picture = activeMediaNode();
      return picture && createToolNode(kind, picture);
    },
  });
  registerIslandButton({ ...offered.island, command: kind });
}

/**
 * A tool without `offered` would pass here for any picture, so both callers sort such tools out
 * first.
 */
function isOffered({ offered }: Tool, source: CanvasNode): boolean {
  const isPicture = isMediaConnectionSource(source) && graphNodePortTypes(source, 'out').includes(PORT.MEDIA);
  return isPicture && (offered?.when?.(source) ?? true);
}
