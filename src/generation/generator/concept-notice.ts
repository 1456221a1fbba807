import { say } from '../../canvas/stage/say';

const SHOWN = 'vd.conceptNoticeShown';

/** After the first picture of a concept is there, in milliseconds: the user looks at that first. */
const DELAY = 700;

/** Tells once, and never again on this computer, how far pictures of concepts can be trusted. */
export function announceConceptOnce(): void {
  try {
    if (localStorage.getItem(SHOWN) === '1') return;
    localStorage.setItem(SHOWN, '1');
  } catch {
    // Rather once too often than never.
  }
  setTimeout(() => say('概念图只用于方案沟通，墙体与家具位置不保证与来源图一致；要精确还原请用「空间渲染」'), DELAY);
}
