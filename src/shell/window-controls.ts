import { listen, request } from '../desktop/seam';
import { $, part } from './page-elements';

/** Binds the minimise, maximise and close buttons of the top bar and of the screens before it. */
export function startWindowControls(): void {
  part('win-minimize', HTMLButtonElement).onclick = () => request('window:minimize');
  part('win-maximize', HTMLButtonElement).onclick = async () =>
    syncWindowControlState(await request('window:toggle-maximize'));
  part('win-close', HTMLButtonElement).onclick = () => request('window:close');
  for (const button of document.querySelectorAll<HTMLButtonElement>('[data-gate-win]')) {
    button.onclick = () => request(button.dataset.gateWin === 'minimize' ? 'window:minimize' : 'window:close');
  }
  listen('window:maximized-state', syncWindowControlState);
  // The event tells the same once the page has loaded, so a failure here loses nothing.
  request('window:maximized-state').then(syncWindowControlState, () => {});
}

/** Shows on the maximise button what a click would do next. */
export function syncWindowControlState(maximized: boolean): void {
  const button = $('win-maximize');
  if (!button) return;
  const label = maximized ? '还原' : '最大化';
  button.classList.toggle('is-maximized', maximized);
  button.title = label;
  button.ariaLabel = label;
}
