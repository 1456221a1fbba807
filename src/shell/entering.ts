import type { Account } from '../contract/accounts';
import { guarded } from './guarded';
import { hide, show } from './page-elements';
import { account, signOut } from './session';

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
  // One failing follower must not keep the others from the account.
  for (const run of entered) await guarded(() => run(signedIn));
}

/** Lets go of what is open, signs the account out and closes the app frame; false when it has to stay. */
export async function leaveApp(): Promise<boolean> {
  for (const run of leaving) if (!(await run())) return false;
  await signOut();
  hide('screen-app');
  return true;
}
