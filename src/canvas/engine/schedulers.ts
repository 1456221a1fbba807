import { followersOf } from '../../contract/followers';

/** A refresh that bursts of changes ask for: one timer, begun anew by each call, so a burst ends in one run. */
function restartable(what: string, usualDelay: number) {
  const { follow, tell } = followersOf(what);
  let timer: number | undefined;
  return {
    follow,
    schedule: (delay = usualDelay): void => {
      clearTimeout(timer);
      timer = window.setTimeout(tell, delay);
    },
  };
}

/** Ports and edges drawn anew, after nodes have moved. */
export const { schedule: scheduleGraphPorts, follow: followGraphPorts } = restartable('the ports', 80);

/** Which nodes are drawn at all, after the view or the nodes have changed. */
export const { schedule: scheduleSceneSync, follow: followSceneSync } = restartable('the scene', 90);
