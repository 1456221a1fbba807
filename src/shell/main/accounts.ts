import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import type { Account, AccountProfile } from '../../contract/accounts';
import { failureText, parseJSON } from '../../contract/plain';
import { changeJSON, readText, userDataPath, writeJSON } from '../../desktop/main/files';
import type { PasswordRecord } from './passwords';

const accountRecord = z.looseObject({
  id: z.string(),
  email: z.string(),
  name: z.string(),
  salt: z.string(),
  passHash: z.string(),
  createdAt: z.number(),
  avatar: z.string().optional(),
});

/** An account as it is stored. */
export type AccountRecord = z.infer<typeof accountRecord>;

export function publicAcc({ id, email, name }: AccountRecord): Account {
  return { id, email, name };
}

/** All accounts in the order of their registration; none while their file cannot be read. */
export function listAccounts(): Promise<AccountRecord[]> {
  return readAccounts().catch(() => []);
}

export async function accountById(id: string): Promise<AccountRecord | undefined> {
  return (await listAccounts()).find((account) => account.id === id);
}

/** Fails while the accounts cannot be read: that there is none cannot be said then. */
export async function accountByEmail(email = ''): Promise<AccountRecord | undefined> {
  const wanted = normalEmail(email);
  return (await readAccounts()).find((account) => account.email === wanted);
}

export const ALREADY_REGISTERED = '该邮箱已注册，请直接登录';

/** Why nobody can register with these; null when they can. */
export async function registrationRefusal(email = '', password = ''): Promise<string | null> {
  if (!/^\S+@\S+\.\S+$/.test(normalEmail(email))) return '邮箱格式不正确';
  if (await accountByEmail(email)) return ALREADY_REGISTERED;
  if (password.length < 6) return '密码至少 6 位';
  return null;
}

/** Stores a new account with an empty project list; null when there is one with this address by now. */
export async function addAccount(email = '', name = '', password: PasswordRecord): Promise<AccountRecord | null> {
  const address = normalEmail(email);
  const account: AccountRecord = {
    id: randomUUID(),
    email: address,
    name: name.trim() || address.slice(0, address.indexOf('@')),
    salt: password.salt,
    passHash: password.passHash,
    createdAt: Date.now(),
  };
  let isTaken = false;
  await changeEntries((entries) => {
    isTaken = entries.some((entry) => isAccount(entry) && entry.email === address);
    return isTaken ? undefined : [...entries, account];
  });
  if (isTaken) return null;
  // From here on, the account is there. A missing list is an empty one.
  await writeJSON(userDataPath('workspaces', account.id, 'projects.json'), []).catch((failure) =>
    console.warn('[accounts] no list of projects yet:', failureText(failure)),
  );
  return account;
}

export async function accountProfile(id: string): Promise<AccountProfile | null> {
  const account = await accountById(id);
  return account ? { avatar: account.avatar ?? null, name: account.name, email: account.email } : null;
}

/** Answers whether there is such an account. */
export async function saveAvatar(id: string, avatar: string): Promise<boolean> {
  let isThere = false;
  await changeEntries((entries) => {
    const isWanted = (entry: unknown) => isAccount(entry) && entry.id === id;
    isThere = entries.some(isWanted);
    return isThere
      ? entries.map((entry) => (isWanted(entry) ? Object.assign({}, entry, { avatar }) : entry))
      : undefined;
  });
  return isThere;
}

function normalEmail(email: string): string {
  return email.trim().toLowerCase();
}

// Entries that are not accounts to this version stay in the file as they are.
async function readAccounts(): Promise<AccountRecord[]> {
  const entries = parseJSON(await readText(userDataPath('accounts.json')));
  return Array.isArray(entries) ? entries.filter(isAccount) : [];
}

function changeEntries(change: (entries: unknown[]) => unknown[] | undefined): Promise<void> {
  return changeJSON(userDataPath('accounts.json'), Array.isArray, (entries: unknown[] = []) => change(entries));
}

function isAccount(entry: unknown): entry is AccountRecord {
  return accountRecord.safeParse(entry).success;
}
