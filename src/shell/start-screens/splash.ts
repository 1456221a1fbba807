/*
 * Bridges the time until the session and the typefaces are there with a filling line and changing
 * status texts, then opens the app or the sign-in screen. Both waits begin before the minimum time
 * runs, so they overlap with it instead of adding to it. Each goes through `bootAnswer`, which
 * turns a failure or a missing answer into a fallback.
 */
import { enterApp } from '../entering';
import { hide, part, show } from '../page-elements';
import { resumeSession } from '../session';
import { bootAnswer } from './boot-answer';
import { bundledFontsReady } from './fonts';
import { showSignIn } from './sign-in';
import { playSplashSound } from './splash-sound';

/** Whoever works on the application sees it start with every change. */
const isSkipped = location.search === '?no-splash';
const SHORTEST_MS = isSkipped ? 0 : 3000;
const STEP_MS = 750;
const STEPS = ['正在准备画布…', '正在读取项目…', '正在恢复工作区…', '即将就绪…'];

/** Shows the splash for at least three seconds, then the app for a remembered session, else the sign-in. */
export async function startSplash(): Promise<void> {
  show('screen-splash');
  if (!isSkipped) void playSplashSound();
  fillLine();
  const stopSteps = showSteps();
  const session = bootAnswer('登录状态读取失败', resumeSession(), false);
  const fonts = bootAnswer('字体加载失败', bundledFontsReady(), undefined);

  await new Promise((done) => setTimeout(done, SHORTEST_MS));
  stopSteps();
  await fonts;
  const resumed = await session;

  hide('screen-splash');
  if (resumed) await enterApp();
  else showSignIn();
}

function fillLine(): void {
  part('splash-fill', HTMLElement).animate([{ transform: 'scaleX(0)' }, { transform: 'scaleX(1)' }], {
    duration: SHORTEST_MS,
    fill: 'forwards',
  });
}

function showSteps(): () => void {
  const status = part('splash-status', HTMLElement);
  let step = 0;
  const advance = () => {
    // The ticks at 750, 1500 and 2250 ms bring the second to fourth text; a later one finds none
    // and keeps the last.
    status.textContent = STEPS[step] ?? status.textContent;
    step += 1;
  };
  advance();
  const timer = setInterval(advance, STEP_MS);
  return () => clearInterval(timer);
}
