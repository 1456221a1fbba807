/**
 * For tests in the page: who chooses or types has seen what the last step has changed, as every user has. A busy
 * machine draws that later than a test goes on; only a click waits for it by itself.
 */
import { page, userEvent } from 'vitest/browser';

// Some tests stop the page's own clock.
const draw = window.requestAnimationFrame.bind(window);

const locator = Object.getPrototypeOf(page.elementLocator(document.body));
for (const name of ['selectOptions', 'fill', 'clear']) seeFirst(locator, name);
for (const name of ['keyboard', 'type', 'tab']) seeFirst(userEvent, name);

/** @param {any} user @param {string} name */
function seeFirst(user, name) {
  const act = user[name];
  /** @this {unknown} @param {unknown[]} how */
  user[name] = async function (...how) {
    await new Promise((resolve) => draw(() => draw(resolve)));
    return act.apply(this, how);
  };
}
