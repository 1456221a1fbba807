/*
 * Stores the web pictures of a project as its own files once the project is ready. The addresses
 * are gathered from the nodes, several loops fetch them side by side, and every stored file
 * replaces its address wherever that is still used. The project can be closed during any wait, so
 * its scope is checked again before anything on the canvas is touched.
 */
import { failureText } from '../../../contract/plain';
import { afterMutation } from '../../stage/after-mutation';
import type { CanvasNode } from '../../stage/canvas-node';
import { isOnTheWeb } from '../../stage/media/pictures';
import { mediaNodeSource } from '../../stage/media/sources';
import { picturesOf } from '../../stage/node-kinds';
import { canvasNodes, nodes } from '../../stage/node-list';
import { type ProjectScope, projectScope } from '../../stage/project-scope';
import { say } from '../../stage/say';
import { storeImage } from './store-image';

/** How many are fetched together. */
const AT_ONCE = 4;

/** From now on, pictures that a project knows only by their web address become files of it when it is opened. */
export function startWebPictures(): void {
  addEventListener('project-ready', () => {
    const scope = projectScope();
    if (scope) void fetchWebPictures(scope);
  });
}

async function fetchWebPictures(scope: ProjectScope): Promise<void> {
  // The set drops duplicates, and its one iterator is shared by all loops: each takes the next
  // address that no other has taken. With six addresses, four start at once and the last two go to
  // whichever loops finish first.
  const addresses = new Set(canvasNodes().flatMap(addressesOf)).values();
  let reason = '';
  const fetchNext = async () => {
    for (const address of addresses) {
      if (!scope.isOpen()) return;
      try {
        const stored = await storeImage(scope.project, address);
        // A failure does not stop the loop. Only the latest reason is kept, so many failures still
        // give one message.
        if (!stored.ok) reason = stored.msg;
        else if (scope.isOpen()) putInPlace(address, stored.name);
      } catch (failure) {
        reason = failureText(failure);
      }
    }
  };
  await Promise.all(Array.from({ length: AT_ONCE }, fetchNext));
  if (reason && scope.isOpen()) say(`有图片还在网上，没能下载到项目中：${reason}`, true);
}

function addressesOf(node: CanvasNode): string[] {
  const pictures = picturesOf(node);
  // Kinds without `stored` have no way to take a file name, so their addresses are not fetched.
  if (!pictures?.stored) return [];
  const others = pictures.viewed?.(node).map(({ resultIndex }) => mediaNodeSource(node, resultIndex)) ?? [];
  return [mediaNodeSource(node), ...others].filter(isOnTheWeb);
}

function putInPlace(address: string, name: string): void {
  // Collected before anything is replaced, because a node is found by the address it still holds.
  // The search is made now, not before the fetch, as nodes can change meanwhile.
  const showing = canvasNodes().filter((node) => addressesOf(node).includes(address));
  for (const node of showing) picturesOf(node)?.stored?.(node, address, name);
  for (const entry of nodes) if (entry.src === address) entry.src = name;
  afterMutation(undefined, showing);
}
