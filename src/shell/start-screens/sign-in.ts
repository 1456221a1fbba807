import { html, render } from 'lit-html';
import type { Outcome } from '../../contract/outcome';
import { failureText } from '../../contract/plain';
import { request } from '../../desktop/seam';
import { enterApp, leaveApp } from '../entering';
import { hide, part, show } from '../page-elements';
import { register, signIn } from '../session';
import { bootAnswer } from './boot-answer';

type AuthMode = 'login' | 'register';

/** Without an account, nobody can sign in. */
let usualMode: AuthMode = 'login';
/** What the user has switched to stays as long as the window is open. */
let chosenMode: AuthMode | undefined;
let submitting = false;

/** Makes the sign-in screen work. */
export function startSignIn(): void {
  showMode();
  part('btn-auth-go', HTMLButtonElement).onclick = submit;
  input('in-pass').addEventListener('keydown', (event) => {
    if (event.key === 'Enter') void submit();
  });
}

/** Offers the e-mail addresses of the local accounts, and puts the last one used into its field. */
export async function initAuthMemory(): Promise<void> {
  const accounts = await bootAnswer('账号列表读取失败', request('account:list'), undefined);
  // A list that cannot be read says nothing.
  usualMode = accounts?.length === 0 ? 'register' : 'login';
  showMode();
  render(
    accounts?.map(({ email, name }) => html`<option value=${email} label=${name}></option>`),
    part('email-list', HTMLDataListElement),
  );
  const { lastEmail } = await bootAnswer('设置读取失败', request('settings:read'), {});
  if (lastEmail) input('in-email').value = lastEmail;
}

/** Shows the sign-in screen with the cursor where the typing begins. */
export function showSignIn(): void {
  show('screen-auth');
  focusFirstField();
}

/** Leaves the app for the sign-in screen, unless something there could not be saved. */
export async function switchAccount(): Promise<void> {
  if (!(await leaveApp())) return;
  await initAuthMemory();
  showSignIn();
}

async function submit(): Promise<void> {
  // A second press while the first is on its way would register or enter twice.
  if (submitting) return;
  submitting = true;
  const answer = await sendCredentials();
  submitting = false;
  writeError(answer.ok ? '' : answer.msg);
  if (!answer.ok) return;
  input('in-pass').value = '';
  hide('screen-auth');
  await enterApp();
}

async function sendCredentials(): Promise<Outcome> {
  const credentials = {
    email: input('in-email').value,
    password: input('in-pass').value,
    name: input('in-name').value,
  };
  try {
    return await (authMode() === 'register' ? register(credentials) : signIn(credentials));
  } catch (failure) {
    return { ok: false, msg: failureText(failure) };
  }
}

function authMode(): AuthMode {
  return chosenMode ?? usualMode;
}

function toggleMode(): void {
  chosenMode = authMode() === 'login' ? 'register' : 'login';
  showMode();
  focusFirstField();
}

function focusFirstField(): void {
  const fields = authMode() === 'register' ? ['in-name', 'in-email'] : ['in-email'];
  input(fields.find((id) => !input(id).value) ?? 'in-pass').focus();
}

function showMode(): void {
  const registering = authMode() === 'register';
  if (registering) show('f-name');
  else hide('f-name');
  part('btn-auth-go', HTMLButtonElement).textContent = registering ? '注 册 并 进 入' : '登 录';
  render(
    html`${registering ? '已有账号？' : '还没有账号？'}<button class="link" type="button" @click=${toggleMode}>
        ${registering ? '直接登录' : '注册一个'}
      </button>`,
    part('auth-switch', HTMLElement),
  );
  writeError('');
}

function writeError(text: string): void {
  part('auth-err', HTMLElement).textContent = text;
}

function input(id: string): HTMLInputElement {
  return part(id, HTMLInputElement);
}
