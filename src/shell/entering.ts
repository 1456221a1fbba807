import type { Account } from '../contract/accounts';
import { failureText } from '../contract/plain';
import { request } from '../desktop/seam';
import { logBoot } from './boot-log';
import { $, hide, show } from './page-elements';
import { account, signOut } from './session';
import { toast } from './toast';

const entered: Array<(account: Account) => void | Promise<void>> = [];
const leaving: Array<() => Promise<boolean>> = [];

/** `run` follows once the app frame is shown for an account. */
export function onEnter(run: (account: Account) => void | Promise<void>): void {
  entered.push(run);
}

/** `run` is awaited before an account signs out: it saves what is open and lets go of it, or answers false to stay. */
export function onLeave(run: () => Promise<boolean>): void {
  leaving.push(run);
}

/** Opens the app frame for the signed-in account. */
export async function enterApp(): Promise<void> {
  const signedIn = account();
  if (!signedIn) return;
  show('screen-app');
  const name = $('um-name');
  if (name) name.textContent = `${signedIn.name} · 已登录`;
  void refreshAvatar();
  for (const run of entered) await guarded(() => run(signedIn));
}

/** Lets go of what is open, signs the account out and closes the app frame; false when it has to stay. */
export async function leaveApp(): Promise<boolean> {
  for (const run of leaving) if (!(await run())) return false;
  await signOut();
  hide('screen-app');
  return true;
}

/** Shows the signed-in account's picture in the app frame. */
export async function refreshAvatar(): Promise<void> {
  const image = $('tb-avatar-img');
  const signedIn = account();
  if (!(image instanceof HTMLImageElement) || !signedIn) return;
  const profile = await request('account:profile', signedIn.id).catch(() => null);
  if (account() === signedIn) image.src = profile?.avatar || 'avatar-default.png';
}

// One failing follower must not keep the others from the account.
async function guarded(run: () => void | Promise<void>): Promise<void> {
  try {
    await run();
  } catch (failure) {
    logBoot(`ERROR: ${failureText(failure)}`);
    toast(`操作失败：${failureText(failure)}`, true);
  }
}
