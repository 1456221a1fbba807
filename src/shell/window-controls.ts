import { html, render, type TemplateResult } from 'lit-html';
import { listen, request } from '../desktop/seam';
import { $, part } from './page-elements';

/** Binds the minimise, maximise and close buttons of the top bar and of the screens before it. */
export function startWindowControls(): void {
  part('win-minimize', HTMLButtonElement).onclick = () => request('window:minimize');
  part('win-maximize', HTMLButtonElement).onclick = async () =>
    syncWindowControlState(await request('window:toggle-maximize'));
  part('win-close', HTMLButtonElement).onclick = () => request('window:close');
  for (const bar of document.querySelectorAll<HTMLElement>('.gate-bar')) render(gateButtons(), bar);
  listen('window:maximized-state', syncWindowControlState);
  // The event tells the same once the page has loaded, so a failure here loses nothing.
  request('window:maximized-state').then(syncWindowControlState, () => {});
}

/** The screens before the app cover the top bar, so each has buttons of its own. */
function gateButtons(): TemplateResult {
  return html`
    <button type="button" data-gate-win="minimize" title="最小化" aria-label="最小化" @click=${() => request('window:minimize')}>
      <svg viewBox="0 0 16 16" aria-hidden="true"><path d="M3.5 8.5h9" /></svg>
    </button>
    <button class="close" type="button" data-gate-win="close" title="关闭" aria-label="关闭" @click=${() => request('window:close')}>
      <svg viewBox="0 0 16 16" aria-hidden="true"><path d="m4 4 8 8m0-8-8 8" /></svg>
    </button>
  `;
}

/** Shows on the maximise button what a click would do next. */
function syncWindowControlState(maximized: boolean): void {
  const button = $('win-maximize');
  if (!button) return;
  const label = maximized ? '还原' : '最大化';
  button.classList.toggle('is-maximized', maximized);
  button.title = label;
  button.ariaLabel = label;
}
