/** How long the page has to say that it has taken a close request. On a weak computer, large pictures keep it busy for seconds. */
export const TAKING_LIMIT = 15_000;

/** What the handshake needs of the window. */
interface ClosingWindow {
  /** Whether a page is there that could answer: loaded, and its process alive. */
  pageStands: () => boolean;
  /** Asks the page to close the window or to ask the user about what would be lost. */
  ask: () => void;
  /** Ends the window without a further word to its page. */
  end: () => void;
}

export interface CloseHandshake {
  /** Whether a close may go on; otherwise the page has been asked, and closes the window itself. */
  mayClose: () => boolean;
  /** The page has taken the request; from now on the decision is the page's. */
  taken: () => void;
  /** Lets every further close pass. */
  allow: () => void;
  /** The page's process has ended. Answers whether that has ended the window too. */
  pageGone: () => boolean;
  /** The window is closed; nothing is waited for any more. */
  closed: () => void;
}

/**
 * Every close of the window is put to the page first. A page that cannot answer must not hold the window:
 * it has no other way out. So each request has to be taken in time, also by a page that took an earlier one
 * and has hung since. How long the user then thinks about the answer has no limit.
 */
export function closeHandshake(window: ClosingWindow): CloseHandshake {
  let allowed = false;
  let untaken: ReturnType<typeof setTimeout> | undefined;

  const stopWaiting = () => {
    clearTimeout(untaken);
    untaken = undefined;
  };
  return {
    mayClose() {
      if (allowed || !window.pageStands()) return true;
      // A second close while the first waits asks nothing new and gives the page no more time.
      if (untaken) return false;
      untaken = setTimeout(window.end, TAKING_LIMIT);
      window.ask();
      return false;
    },
    taken: stopWaiting,
    allow() {
      allowed = true;
    },
    pageGone() {
      if (!untaken) return false;
      stopWaiting();
      window.end();
      return true;
    },
    closed: stopWaiting,
  };
}
