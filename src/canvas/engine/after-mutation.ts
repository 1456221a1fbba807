import { rebuildNodeIndex } from './node-list';
import { say } from './say';

/** What follows every persistent change, in this order. */
const STEPS = [
  'bitmaps',
  'index',
  'graph',
  'labels',
  'badges',
  'list',
  'save',
  'message',
  'overlays',
  'culling',
  'textures',
] as const;

type Step = (typeof STEPS)[number];
type Follower = (message: string | undefined) => void;

const followers = new Map<Step, Follower[]>([
  ['index', [rebuildNodeIndex]],
  ['message', [(message) => message && say(message)]],
]);

/** Adds a follower to one step of what `afterMutation` does. */
export function followMutations(step: Step, run: Follower): void {
  followers.set(step, [...(followers.get(step) ?? []), run]);
}

/** The common end of every change that should last. One failing follower stops no other. */
export function afterMutation(message?: string): void {
  runSteps(STEPS, message);
}

/** Brings up to date whatever follows the nodes when a load has put them there: nothing is to be saved. */
export function refreshCanvas(): void {
  runSteps(STEPS.filter((step) => step !== 'save'));
}

function runSteps(steps: readonly Step[], message?: string): void {
  for (const step of steps) {
    for (const run of followers.get(step) ?? []) {
      try {
        run(message);
      } catch (failure) {
        console.error(`[canvas] after a change, ${step} failed`, failure);
      }
    }
  }
}
