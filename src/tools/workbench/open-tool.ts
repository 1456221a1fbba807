import { activeMediaNode } from '../../canvas/editing/selection/selected-media';
import { nodeById } from '../../canvas/stage/node-list';
import { say } from '../../canvas/stage/say';
import { openHdUpscale } from '../../generation/upscaling/upscale-dialog';
import { openChat } from '../asking/chat-dialog';
import { openReversePrompt } from '../asking/reverse-dialog';
import { openToolFromNode } from '../card/open-tool-from-node';
import { createToolNode } from '../create-tool';
import { openMarkup } from '../marking/editor/open-mark-editor';
import { openPanorama } from '../panorama/viewer/open-panorama';
import { isToolNode } from '../tool-node';

/** What works on the selected picture, also without a card. */
export const ON_SELECTED = {
  openMarkup,
  /** Without a card of its own, the selected picture gets one. */
  openInpaint({ toolNodeId = '' } = {}) {
    const card = nodeById(toolNodeId);
    const source = activeMediaNode();
    if (isToolNode(card)) openToolFromNode(card);
    else if (source) openToolFromNode(createToolNode('inpaint', source));
    else say('请先选中一张图片或变体卡', true);
  },
  openPanorama: () => openPanorama(activeMediaNode()),
  openChat: () => openChat(activeMediaNode()),
  reversePrompt() {
    const source = activeMediaNode();
    if (source) openReversePrompt(source);
    else say('请先选中一张图片', true);
  },
};

const BY_KIND = new Map<string, () => unknown>([
  ['mark', ON_SELECTED.openMarkup],
  ['inpaint', () => ON_SELECTED.openInpaint()],
  ['panorama', ON_SELECTED.openPanorama],
  ['chat', ON_SELECTED.openChat],
  ['reverse', ON_SELECTED.reversePrompt],
  // Of earlier versions' cards.
  ['seedvr', () => openHdUpscale()],
]);

/** Opens a tool large: that of a card, or one of this kind on the selected picture. */
export function openTool(kind: string, { toolNodeId = '' } = {}): unknown {
  const card = nodeById(toolNodeId);
  if (isToolNode(card)) return openToolFromNode(card);
  const open = BY_KIND.get(kind);
  return open ? open() : say('这个工作台节点类型暂不支持打开', true);
}
