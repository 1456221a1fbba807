import type { Account, Credentials } from '../contract/accounts';
import type { Outcome } from '../contract/outcome';
import { request } from '../desktop/seam';

let current: Account | null = null;

/** The signed-in account; null until a session is resumed or a sign-in succeeds, and again after signing out. */
export function account(): Account | null {
  return current;
}

/** Takes up the session that the last sign-in left for seven days; answers whether there was one. */
export async function resumeSession(): Promise<boolean> {
  const answer = await request('account:session');
  // An answer that comes too late must not take the place of whoever has signed in meanwhile.
  if (answer.ok) current ??= answer.account;
  return answer.ok;
}

export function signIn(credentials: Credentials): Promise<Outcome> {
  return enter('account:login', credentials);
}

/** Makes a local account and signs it in. */
export function register(credentials: Credentials): Promise<Outcome> {
  return enter('account:register', credentials);
}

export async function signOut(): Promise<void> {
  await request('account:logout');
  current = null;
}

async function enter(name: 'account:login' | 'account:register', credentials: Credentials): Promise<Outcome> {
  const answer = await request(name, credentials);
  if (answer.ok) current = answer.account;
  return answer;
}
