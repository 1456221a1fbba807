import { render } from 'lit-html';
import { request } from '../../desktop/seam';
import { keepInFront } from '../dialogs';
import { hide, isShown, part, show } from '../page-elements';
import { agreementText } from './agreement-text';
import { bootAnswer } from './boot-answer';
import { startSplash } from './splash';

/** More than this share of the text must have been scrolled by before it can be accepted. */
const ENOUGH_READ = 0.95;

/** Fills the agreement screen and makes it work. */
export function startAgreement(): void {
  render(agreementText, body());
  body().addEventListener('scroll', followReading);
  addEventListener('resize', acceptUnscrollable);
  acceptButton().onclick = accept;
  part('btn-eula-quit', HTMLButtonElement).onclick = () => request('window:close');
  addEventListener('keydown', (event) => {
    if (event.key === 'Escape' && isShown('screen-eula')) event.preventDefault();
  });
}

/** The agreement before the first use. */
export function showAgreement(): void {
  show('screen-eula');
  acceptUnscrollable();
  body().focus();
}

/** The agreement once more, over whatever is open; `hint` tells where to look. */
export function rereadAgreement(hint: string): void {
  const opener = document.querySelector<HTMLElement>(':focus-visible');
  const button = acceptButton();
  button.disabled = false;
  button.textContent = '关 闭';
  button.onclick = () => {
    putAway();
    letGo();
    opener?.focus();
  };
  writeHint(hint);
  show('screen-eula');
  const letGo = keepInFront(part('eula-sheet', HTMLElement));
  body().focus();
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

/** The next reading starts at the top. */
function putAway(): void {
  body().scrollTop = 0;
  hide('screen-eula');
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
