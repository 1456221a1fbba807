import { randomBytes } from 'node:crypto';
import { rmSync } from 'node:fs';
import type { Account, Credentials } from '../../contract/accounts';
import type { Available, Outcome } from '../../contract/outcome';
import { failureText, isRecord } from '../../contract/plain';
import { fileFailureText, patiently } from '../../desktop/main/disk-troubles';
import { readJSON, userDataPath, writeJSON } from '../../desktop/main/files';
import {
  type AccountRecord,
  ALREADY_REGISTERED,
  accountByEmail,
  accountById,
  addAccount,
  publicAcc,
  registrationRefusal,
} from './accounts';
import { isPasswordOf, protectPassword } from './passwords';
import { changeSettings } from './settings';

/** Who has signed in, in this run or before it. */
let signedIn = '';

const SESSION_LIFE = 7 * 24 * 3600 * 1000;

type SignedIn = Outcome<{ account: Account }>;

export function register(credentials: Credentials): Promise<SignedIn> {
  return unlessUnreadable(() => registerNow(credentials));
}

export function signIn(credentials: Credentials): Promise<SignedIn> {
  return unlessUnreadable(() => signInNow(credentials));
}

/** Says why the accounts cannot be read or written, in place of what would be wrong otherwise. */
async function unlessUnreadable(run: () => Promise<SignedIn>): Promise<SignedIn> {
  try {
    return await run();
  } catch (failure) {
    return { ok: false, msg: `账号文件无法读写：${fileFailureText(failure)}` };
  }
}

async function registerNow({ email, name, password }: Credentials): Promise<SignedIn> {
  const refusal = await registrationRefusal(email, password);
  if (refusal) return { ok: false, msg: refusal };
  // While the hash is computed, the same address may be registered by a second press of the button.
  const account = await addAccount(email, name, await protectPassword(password ?? ''));
  return account ? makeSession(account) : { ok: false, msg: ALREADY_REGISTERED };
}

async function signInNow({ email, password = '' }: Credentials): Promise<SignedIn> {
  const account = await accountByEmail(email);
  if (!account || !(await isPasswordOf(account, password))) return { ok: false, msg: '邮箱或密码不正确' };
  return makeSession(account);
}

/** The account signed in last, within the session's life from its sign-in on. */
export async function resumeSession(): Promise<Available<{ account: Account }>> {
  const session = await readJSON(userDataPath('session.json'));
  if (!isRecord(session) || typeof session.accountId !== 'string') return { ok: false };
  if (typeof session.expires !== 'number' || session.expires < Date.now()) return { ok: false };
  const account = await accountById(session.accountId);
  if (!account) return { ok: false };
  signedIn = account.id;
  return { ok: true, account: publicAcc(account) };
}

/** The id of the account that works here now; empty when none does. */
export function currentAccountId(): string {
  return signedIn;
}

export async function signOut(): Promise<void> {
  signedIn = '';
  try {
    await patiently(() => rmSync(userDataPath('session.json'), { force: true }));
  } catch (failure) {
    console.warn(`[accounts] ${failureText(failure)}`);
  }
}

/** Without room on the disk, the account works here all the same, until the application ends. */
async function makeSession(account: AccountRecord): Promise<SignedIn> {
  signedIn = account.id;
  try {
    await writeJSON(userDataPath('session.json'), {
      accountId: account.id,
      token: randomBytes(24).toString('hex'),
      expires: Date.now() + SESSION_LIFE,
    });
    await changeSettings({ lastEmail: account.email });
  } catch (failure) {
    console.warn('[accounts] the session is not remembered:', failureText(failure));
  }
  return { ok: true, account: publicAcc(account) };
}
