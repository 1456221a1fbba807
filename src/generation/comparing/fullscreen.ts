import { say } from '../../canvas/stage/say';
import { followersOf } from '../../contract/followers';
import { failureText } from '../../contract/plain';
import { listen, request } from '../../desktop/seam';

/** As the main process has last said it: the user can also leave full screen by the window's own keys. */
let compareWindowFullscreen = false;

const changes = followersOf("the window's full screen");

export const followFullscreen = changes.follow;

export function startFullscreen(): void {
  listen('window:fullscreen-state', take);
  request('window:fullscreen-state').then(take, () => {});
}

export function compareFullscreenActive(): boolean {
  return compareWindowFullscreen;
}

export async function setCompareFullscreen(enabled: boolean): Promise<void> {
  try {
    take(await request('window:set-fullscreen', enabled));
  } catch (failure) {
    say(`无法切换全屏：${failureText(failure)}`, true);
  }
}

function take(isOn: boolean): void {
  compareWindowFullscreen = isOn === true;
  changes.tell();
}
