import { followersOf } from '../../contract/followers';

/** After the last request, in milliseconds. */
const USUAL_DELAY = 90;

const followers = followersOf('the scene');
let timer: number | undefined;

export const followSceneSync = followers.follow;

/** Asks which nodes are drawn at all, after the view or the nodes have changed: a burst of requests ends in one run. */
export function scheduleSceneSync(delay = USUAL_DELAY): void {
  clearTimeout(timer);
  timer = window.setTimeout(followers.tell, delay);
}
