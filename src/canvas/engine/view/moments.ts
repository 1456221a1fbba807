import type { StageView } from '../../../contract/canvas-state';

/**
 * When a follower is called:
 * - `preview`: at each step of a pan or a zoom, and whenever the stage has a new view, with the view that the user
 *   sees now. It must be as quick as setting a transform: the scene graph itself is not drawn meanwhile;
 * - `frame`: in the next frame after something on the canvas has moved, once for all that has;
 * - `settled`: once the view has come to rest. Whatever costs more than a few transforms waits for it.
 */
export type ViewMoment = 'preview' | 'frame' | 'settled';

/** Who is called first at one moment: what is drawn at all, then what lies beside the nodes, then the pictures in them. */
const STEPS = ['scene', 'overlays', 'textures'] as const;

type Step = (typeof STEPS)[number];
type Follower = (view: StageView) => void;

const followers: Record<ViewMoment, Map<Step, Follower[]>> = {
  preview: new Map(),
  frame: new Map(),
  settled: new Map(),
};

export function followView(moment: ViewMoment, run: Follower, step: Step = 'overlays'): void {
  followers[moment].set(step, [...(followers[moment].get(step) ?? []), run]);
}

/** Calls everyone who follows this moment; one that fails stops no other. */
export function tellFollowers(moment: ViewMoment, view: StageView): void {
  for (const step of STEPS) {
    for (const run of followers[moment].get(step) ?? []) {
      try {
        run(view);
      } catch (failure) {
        console.error(`[canvas] a follower of the ${moment} view failed`, failure);
      }
    }
  }
}
