import type { StageView } from '../../../contract/canvas-state';
import { followersInSteps } from '../../../contract/followers';

/**
 * When a follower is called:
 * - `preview`: at each step of a pan or a zoom, and whenever the stage has a new view, with the view that the user
 *   sees now. It must be as quick as setting a transform: the scene graph itself is drawn twenty times a second at most;
 * - `frame`: in the next frame after something on the canvas has moved or changed, once for all that has, and in each
 *   frame in which the user drags or scales nodes;
 * - `settled`: once the view has come to rest. Whatever costs more than a few transforms waits for it.
 */
export type ViewMoment = 'preview' | 'frame' | 'settled';

/** Who is called first at one moment: what is drawn at all, then what lies beside the nodes, then the pictures in them. */
const STEPS = ['scene', 'overlays', 'textures'] as const;

type Step = (typeof STEPS)[number];
const followers = {
  preview: followersInSteps<Step, [StageView]>('the view under way'),
  frame: followersInSteps<Step, [StageView]>('the frames'),
  settled: followersInSteps<Step, [StageView]>('the view at rest'),
};

export function followView(moment: ViewMoment, run: (view: StageView) => void, step: Step = 'overlays'): () => void {
  return followers[moment].follow(step, run);
}

/** Tells everyone who follows this moment. */
export function tellFollowers(moment: ViewMoment, view: StageView): void {
  followers[moment].tell(STEPS, view);
}
