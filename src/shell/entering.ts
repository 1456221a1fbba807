import type { Account } from '../contract/accounts';
import { failureText } from '../contract/plain';
import { request } from '../desktop/seam';
import { logBoot } from './boot-log';
import { $, hide, show } from './page-elements';
import { account, signOut } from './session';
import { toast } from './toast';

type Follower<Argument> = (argument: Argument) => void | Promise<void>;

const entered: Follower<Account>[] = [];
const left: Follower<Account>[] = [];

/** `run` follows once the app frame is shown for an account. */
export function onEnter(run: Follower<Account>): void {
  entered.push(run);
}

/** `run` is awaited before an account signs out: save what is open, then let go of it. */
export function onLeave(run: Follower<Account>): void {
  left.push(run);
}

/** Opens the app frame for the signed-in account. */
export async function enterApp(): Promise<void> {
  const signedIn = account();
  if (!signedIn) return;
  show('screen-app');
  const name = $('um-name');
  if (name) name.textContent = `${signedIn.name} · 已登录`;
  void refreshAvatar();
  await tellAll(entered, signedIn);
}

/** Lets go of what is open, signs the account out and closes the app frame. */
export async function leaveApp(): Promise<void> {
  const signedIn = account();
  if (signedIn) await tellAll(left, signedIn);
  await signOut();
  hide('screen-app');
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
async function tellAll(followers: Follower<Account>[], signedIn: Account): Promise<void> {
  for (const run of followers) {
    try {
      await run(signedIn);
    } catch (failure) {
      logBoot(`ERROR: ${failureText(failure)}`);
      toast(`操作失败：${failureText(failure)}`, true);
    }
  }
}
