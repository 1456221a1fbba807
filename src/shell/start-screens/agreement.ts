import { render } from 'lit-html';
import { request } from '../../desktop/seam';
import { openLayer } from '../keys/layers';
import { hide, part, show } from '../page-elements';
import { agreementText } from './agreement-text';
import { bootAnswer } from './boot-answer';
import { startSplash } from './splash';

/** More than this share of the text must have been scrolled by before it can be accepted. */
const ENOUGH_READ = 0.95;

/** Takes the keys from the agreement again. */
let letGo = () => {};

/** Fills the agreement screen and makes it work. */
export function startAgreement(): void {
  render(agreementText, body());
  body().addEventListener('scroll', followReading);
  addEventListener('resize', acceptUnscrollable);
  acceptButton().onclick = accept;
  part('btn-eula-quit', HTMLButtonElement).onclick = () => request('window:close');
}

/** The agreement before the first use. */
export function showAgreement(): void {
  bringUp();
  acceptUnscrollable();
}

/** The agreement once more, over whatever is open; `hint` tells where to look. */
export function rereadAgreement(hint: string): void {
  const button = acceptButton();
  button.disabled = false;
  button.textContent = '关 闭';
  button.onclick = putAway;
  writeHint(hint);
  bringUp();
}

function followReading(): void {
  const { scrollTop, scrollHeight, clientHeight } = body();
  const distance = scrollHeight - clientHeight;
  const share = distance > 0 ? scrollTop / distance : 1;
  if (share > ENOUGH_READ) acceptButton().disabled = false;
  writeHint(share > ENOUGH_READ ? '感谢阅读' : `请阅读协议（${Math.round(share * 100)}%）`);
}

/** On a screen so tall that the whole text shows, there is nothing to scroll. */
function acceptUnscrollable(): void {
  const { scrollHeight, clientHeight } = body();
  if (clientHeight > 0 && scrollHeight <= clientHeight && acceptButton().disabled) followReading();
}

async function accept(): Promise<void> {
  acceptButton().onclick = null;
  // Should the answer get lost, the next start asks again; the user has agreed and goes on.
  await bootAnswer('协议签署记录失败', request('eula:accept'), true);
  putAway();
  await startSplash();
}

function bringUp(): void {
  show('screen-eula');
  // Escape does nothing here, not even what it does in a browser.
  letGo = openLayer({ element: part('eula-sheet', HTMLElement), kind: 'screen', close: () => {} });
  body().focus();
}

/** The next reading starts at the top. */
function putAway(): void {
  body().scrollTop = 0;
  hide('screen-eula');
  letGo();
}

function writeHint(text: string): void {
  part('eula-hint', HTMLElement).textContent = text;
}

function body(): HTMLElement {
  return part('eula-body', HTMLElement);
}

function acceptButton(): HTMLButtonElement {
  return part('btn-eula-ok', HTMLButtonElement);
}
