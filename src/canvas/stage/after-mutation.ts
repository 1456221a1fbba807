import { followersInSteps } from '../../contract/followers';
import type { CanvasNode } from './canvas-node';
import { rebuildNodeIndex } from './node-list';
import { say } from './say';

/** What follows every persistent change, in this order. */
const STEPS = [
  'index',
  'graph',
  'labels',
  'pictures',
  'badges',
  'list',
  'save',
  'message',
  'overlays',
  'culling',
  'textures',
] as const;

type Step = (typeof STEPS)[number];
type News = [message?: string, seenOn?: readonly CanvasNode[]];
const followers = followersInSteps<Step, News>('the changes');

/** Adds a follower to one step of what `afterMutation` does. */
export const followMutations = followers.follow;

followMutations('index', rebuildNodeIndex);
followMutations('message', (message) => message && say(message));

/**
 * The common end of every change that should last. One failing follower stops no other. One that comes with each letter says
 * on which nodes it is seen: only their panels are drawn anew.
 */
export function afterMutation(message?: string, seenOn?: readonly CanvasNode[]): void {
  followers.tell(STEPS, message, seenOn);
}

/** What is to be saved has changed, and nothing that is seen. */
export function saveSoon(): void {
  followers.tell(['save']);
}

/** Brings up to date whatever follows the nodes when a load has put them there: nothing is to be saved. */
export function refreshCanvas(): void {
  followers.tell(STEPS.filter((step) => step !== 'save'));
}
