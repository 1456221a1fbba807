import { nodeById } from '../../canvas/stage/node-list';
import { say } from '../../canvas/stage/say';
import { openHdUpscale } from '../../generation/upscaling/upscale-dialog';
import { openToolFromNode } from '../card/opening';
import { openMarkup } from '../marking/editor/open-editor';
import { isToolNode } from '../tool-node';

/** What works on the selected picture without a card. */
const ON_SELECTED = new Map<string, () => unknown>([
  ['mark', openMarkup],
  // Of earlier versions' cards.
  ['seedvr', () => openHdUpscale()],
]);

/** Opens a tool large: that of a card, or one of this kind on the selected picture. */
export function openTool(kind: string, { toolNodeId = '' } = {}): unknown {
  const card = nodeById(toolNodeId);
  if (isToolNode(card)) return openToolFromNode(card);
  const open = ON_SELECTED.get(kind);
  return open ? open() : say('这个工作台节点类型暂不支持打开', true);
}
