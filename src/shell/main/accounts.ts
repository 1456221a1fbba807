import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import type { Account, AccountProfile } from '../../contract/accounts';
import { changeJSON, readJSON, userDataPath, writeJSON } from '../../desktop/main/files';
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

/** All accounts in the order of their registration. */
export function listAccounts(): AccountRecord[] {
  return readEntries().filter(isAccount);
}

export function accountById(id: string): AccountRecord | undefined {
  return listAccounts().find((account) => account.id === id);
}

export function accountByEmail(email = ''): AccountRecord | undefined {
  const wanted = normalEmail(email);
  return listAccounts().find((account) => account.email === wanted);
}

export const ALREADY_REGISTERED = '该邮箱已注册，请直接登录';

/** Why nobody can register with these; null when they can. */
export function registrationRefusal(email = '', password = ''): string | null {
  if (!/^\S+@\S+\.\S+$/.test(normalEmail(email))) return '邮箱格式不正确';
  if (accountByEmail(email)) return ALREADY_REGISTERED;
  if (password.length < 6) return '密码至少 6 位';
  return null;
}

/** Stores a new account with an empty project list; null when there is one with this address by now. */
export function addAccount(email = '', name = '', password: PasswordRecord): AccountRecord | null {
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
  changeEntries((entries) => {
    isTaken = entries.some((entry) => isAccount(entry) && entry.email === address);
    return isTaken ? undefined : [...entries, account];
  });
  if (isTaken) return null;
  writeJSON(userDataPath('workspaces', account.id, 'projects.json'), []);
  return account;
}

export function accountProfile(id: string): AccountProfile | null {
  const account = accountById(id);
  return account ? { avatar: account.avatar ?? null, name: account.name, email: account.email } : null;
}

/** Answers whether there is such an account. */
export function saveAvatar(id: string, avatar: string): boolean {
  let isThere = false;
  changeEntries((entries) => {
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
function readEntries(): unknown[] {
  const entries = readJSON(userDataPath('accounts.json'));
  return Array.isArray(entries) ? entries : [];
}

function changeEntries(change: (entries: unknown[]) => unknown[] | undefined): void {
  changeJSON(userDataPath('accounts.json'), Array.isArray, (entries: unknown[] = []) => change(entries));
}

function isAccount(entry: unknown): entry is AccountRecord {
  return accountRecord.safeParse(entry).success;
}
