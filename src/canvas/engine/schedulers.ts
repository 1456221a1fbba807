/** A refresh that bursts of changes ask for: one timer, begun anew by each call, so a burst ends in one run. */
function restartable(name: string, usualDelay: number) {
  const followers: (() => void)[] = [];
  let timer: number | undefined;
  const run = () => {
    for (const follower of followers) {
      try {
        follower();
      } catch (failure) {
        console.error(`[canvas] refreshing the ${name} failed`, failure);
      }
    }
  };
  return {
    follow: (follower: () => void): void => {
      followers.push(follower);
    },
    schedule: (delay = usualDelay): void => {
      clearTimeout(timer);
      timer = window.setTimeout(run, delay);
    },
  };
}

/** Ports and edges drawn anew, after nodes have moved. */
export const { schedule: scheduleGraphPorts, follow: followGraphPorts } = restartable('ports', 80);

/** Which nodes are drawn at all, after the view or the nodes have changed. */
export const { schedule: scheduleSceneSync, follow: followSceneSync } = restartable('scene', 90);
