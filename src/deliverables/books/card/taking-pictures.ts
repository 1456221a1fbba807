/*
 * Brings pictures into a book's card by two paths. Nodes of the canvas are merely connected with
 * it, while pictures from outside are stored one after the other in the project and then added to
 * the book together, as one undo step. Because storing takes time, the card is passed on by its id
 * and looked up again afterwards.
 */
import { connectAll } from '../../../canvas/editing/connecting/pairs';
import { storeImage } from '../../../canvas/kinds/image/store-image';
import { afterMutation } from '../../../canvas/stage/after-mutation';
import { arriving } from '../../../canvas/stage/arrivals';
import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import { pushUndoCommand } from '../../../canvas/stage/history/history';
import type { Incoming } from '../../../canvas/stage/media/new-pictures';
import type { GivenPictures } from '../../../canvas/stage/node-creation';
import { nodeById } from '../../../canvas/stage/node-list';
import { type ProjectScope, requireProject } from '../../../canvas/stage/project-scope';
import { say } from '../../../canvas/stage/say';
import { fileTitle } from '../../../contract/file-names';
import { answered } from '../../../contract/outcome';
import { failureText } from '../../../contract/plain';
import type { LayoutItem } from '../config/layout-config';
import { bookStep, rewriteBook } from './book-step';
import { addItems, withBroughtAgain } from './connected-items';
import { isLayoutNode, type LayoutNode } from './layout-node';

/** Pictures of the canvas are connected with a book; those from outside come into it alone. */
export async function takeIntoBook(card: LayoutNode, { nodes, incoming }: GivenPictures): Promise<void> {
  if (nodes.length > 0) connectAll({ nodes, side: 'out' }, card);
  // False when nothing comes from outside, so that no project is asked for then.
  const scope = incoming.length > 0 && requireProject();
  if (scope) await arriving(scope, bring(scope, card.vdId, incoming));
}

/** What a connected node gives, and the user has taken out of the book, comes back when it is connected once more. */
export function broughtAgain(card: LayoutNode, from: CanvasNode): (() => void) | undefined {
  // What comes back is worked out at once, but the book is rewritten only when the caller runs the
  // returned function.
  const again = withBroughtAgain(card, from);
  return again && (() => rewriteBook(card, again));
}

async function bring(scope: ProjectScope, id: string, incoming: readonly Incoming[]): Promise<void> {
  const items: LayoutItem[] = [];
  for (const { picture, fileName = '' } of incoming) {
    // Caught for each picture by itself: one that fails is reported, and the others still come in.
    try {
      const stored = answered(await storeImage(scope.project, picture));
      // Without a usable file name the label is one that `captionOf` passes over, so it does not
      // appear below the picture.
      const label = fileTitle(fileName) || '拖入图片';
      items.push({ src: stored.name, label, room: '' });
    } catch (failure) {
      say(`拖入图片失败：${failureText(failure)}`, true);
    }
  }
  const card = nodeById(id);
  // While pictures were stored, the project may have been closed or the card deleted.
  if (!scope.isOpen() || !isLayoutNode(card) || items.length === 0) return;
  // Taken before `addItems` changes the card, as the undo step needs both states.
  const { vdLayout: before } = card;
  if (!addItems(card, items)) return;
  pushUndoCommand(bookStep(id, before, card.vdLayout));
  afterMutation('图片已加入版式输出');
}
