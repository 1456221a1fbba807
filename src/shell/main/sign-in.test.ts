/*
 * Runs registration, sign-in, sessions and avatars against real files in a temporary folder. Each
 * test gets a folder of its own through `XDG_CONFIG_HOME`, so it starts without accounts or a
 * session. The functions of `node:fs` are spied on but work as usual, until a test replaces one to
 * act out a full disk or a file that is held. Such a test has to restore the function itself,
 * because `afterEach` resets only the clock, the environment and the folder.
 */
import * as fs from 'node:fs';
import { existsSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { removeFolder } from '../../../dev/remove-folder.js';
import { closeUserData, readJSON, userDataPath, writeJSON } from '../../desktop/main/files';
import { accountProfile, listAccounts, publicAcc, saveAvatar } from './accounts';
import { register, resumeSession, signIn, signOut } from './sign-in';

// With `spy` the real functions stay in place, and a single one can be replaced later, which the
// exports of a module do not allow otherwise.
vi.mock('node:fs', { spy: true });

const DAY = 24 * 3600 * 1000;
const lin = { email: 'lin@studio.example', password: 'secret 1', name: '林' };
const chen = { email: 'chen@studio.example', password: 'secret 2' };
let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'virda-accounts-'));
  vi.stubEnv('XDG_CONFIG_HOME', folder);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  removeFolder(folder);
});

test('an account is registered once, whatever the letters and blanks of its address', async () => {
  const first = await register({ email: '  Lin@Studio.Example ', password: 'secret 1', name: ' ' });
  // The address is trimmed and put in small letters. The blank name gives way to what stands
  // before the @, here `lin`.
  expect(first).toMatchObject({ ok: true, account: { email: 'lin@studio.example', name: 'lin' } });
  expect(await register(lin)).toEqual({ ok: false, msg: '该邮箱已注册，请直接登录' });
  expect(await signIn({ email: 'LIN@studio.example ', password: 'secret 1' })).toEqual(first);

  const id = (await listAccounts())[0]?.id ?? '';
  expect(await readJSON(userDataPath('workspaces', id, 'projects.json'))).toEqual([]);
  expect(await readJSON(userDataPath('settings.json'))).toEqual({ lastEmail: 'lin@studio.example' });
  // The stored record also holds the salt and the hash of the password; neither may be in the
  // answer.
  expect(Object.keys(first.ok ? first.account : {})).toEqual(['id', 'email', 'name']);
});

// Windows does not keep these permission bits.
test.skipIf(process.platform === 'win32')(
  'other users of the computer read neither accounts nor sessions',
  async () => {
    await register(lin);
    const { id } = (await listAccounts())[0] ?? {};
    for (const name of ['accounts.json', 'session.json', `workspaces/${id}/projects.json`]) {
      // The mask drops the bits for the kind of file. What remains, 0o600, lets only the owner
      // read and write.
      expect(fs.statSync(userDataPath(name)).mode & 0o777, name).toBe(0o600);
    }
    // Opens the folder to others first, so that `closeUserData` has something to take back.
    fs.chmodSync(userDataPath(), 0o755);
    closeUserData();
    expect(fs.statSync(userDataPath()).mode & 0o777).toBe(0o700);
  },
);

test('two presses of the button register one account', async () => {
  // Both calls can get past the first check while no account is stored yet. `addAccount` then
  // turns the later one away.
  const answers = await Promise.all([register(lin), register(lin)]);
  // Either call may win, so the answers are sorted; `false` comes before `true`.
  expect(answers.map(({ ok }) => ok).sort()).toEqual([false, true]);
  expect(await listAccounts()).toHaveLength(1);
});

// The first case has both an unfit address and a short password, and shows that the address is
// judged first. `a@b` lacks a dot, and `12345` is one character short.
test.each([
  [{ email: 'no address', password: '123' }, '邮箱格式不正确'],
  [{ email: 'a@b', password: '123456' }, '邮箱格式不正确'],
  [{ email: 'a@b.c', password: '12345' }, '密码至少 6 位'],
  [{}, '邮箱格式不正确'],
])('%j is refused, and nothing is written', async (credentials, msg) => {
  expect(await register(credentials)).toEqual({ ok: false, msg });
  // Not even the folder for the user data has been made.
  expect(readdirSync(folder)).toEqual([]);
});

test('a wrong password and an unknown address get the same answer', async () => {
  await register(lin);
  const refusal = { ok: false, msg: '邮箱或密码不正确' };
  expect(await signIn({ ...lin, password: 'secret 2' })).toEqual(refusal);
  expect(await signIn(chen)).toEqual(refusal);
});

test('an account stored earlier signs in: the salt is taken as text', async () => {
  // The hash was computed from the salt's characters as they stand here. Decoding them from hex
  // first would give another hash and lock such accounts out. The password goes beyond ASCII, so a
  // change of its encoding would show as well.
  const stored = {
    id: 'a1',
    email: 'old@studio.example',
    name: 'old',
    salt: '00112233445566778899aabbccddeeff',
    passHash:
      '2bd82e1aa9369d7770d517b6a5bbfa8651711d192632261987c4a365516802a4' +
      'd9481c99722ad2ff7840623fe70a9166a94a457117dccd23cf0363f8df7801d0',
    createdAt: 1,
  };
  await writeJSON(userDataPath('accounts.json'), [stored]);
  expect(await signIn({ email: stored.email, password: '密码 123' })).toMatchObject({
    ok: true,
    account: { id: 'a1' },
  });
});

test('the account signed in last is remembered for seven days from its sign-in, until it signs out', async () => {
  expect(await resumeSession()).toEqual({ ok: false });
  await register(lin);
  await register(chen);
  // Only the date is held still. The timers stay real, since hashing and writing must go on.
  vi.useFakeTimers({ toFake: ['Date'] });
  const signedIn = Date.now();
  await signIn(lin);
  // A session ends when `expires` is smaller than now, so exactly seven days later it still
  // counts, and one millisecond more ends it.
  vi.setSystemTime(signedIn + 7 * DAY);
  expect(await resumeSession()).toMatchObject({ ok: true, account: { email: lin.email } });
  vi.setSystemTime(signedIn + 7 * DAY + 1);
  expect(await resumeSession()).toEqual({ ok: false });

  await signIn(chen);
  expect(await resumeSession()).toMatchObject({ ok: true, account: { email: chen.email } });
  await signOut();
  // The second time there is no session file left, and that must not fail.
  await signOut();
  expect(await resumeSession()).toEqual({ ok: false });
});

test('an avatar is kept with its account, and unknown entries of the file stay', async () => {
  // This entry is no account: `listAccounts` passes over it, but writing the file must keep it.
  await writeJSON(userDataPath('accounts.json'), ['from elsewhere']);
  await register(lin);
  const [account] = (await listAccounts()).map(publicAcc);
  expect(await saveAvatar('nobody', 'data:,')).toBe(false);
  expect(await saveAvatar(account?.id ?? '', 'data:,x')).toBe(true);
  expect(await accountProfile(account?.id ?? '')).toEqual({ avatar: 'data:,x', name: '林', email: lin.email });
  expect(await accountProfile('nobody')).toBeNull();
  expect(await readJSON(userDataPath('accounts.json'))).toMatchObject(['from elsewhere', { id: account?.id }]);
});

test('a new account never takes the place of accounts that cannot be read', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  await register(lin);
  // Without its last 20 characters the file is no longer valid JSON.
  const cut = readFileSync(userDataPath('accounts.json'), 'utf8').slice(0, -20);
  writeFileSync(userDataPath('accounts.json'), cut);
  expect(await listAccounts()).toEqual([]);
  await register(chen);
  const kept = readdirSync(userDataPath()).filter((name) => name.startsWith('accounts.json.'));
  // The damaged text was set aside under another name, unchanged, before the new account was
  // written.
  expect(kept.map((name) => readFileSync(userDataPath(name), 'utf8'))).toEqual([cut]);
});

test('an account that there was just room for on the disk is there, and works', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // The disk counts as full from the moment the accounts file exists: the first account still
  // fits, its session does not.
  const isFull = () => existsSync(userDataPath('accounts.json'));
  // The unspied function; calling the spied one from its own replacement would never end.
  const { writeFileSync: write } = await vi.importActual<typeof fs>('node:fs');
  vi.mocked(fs.writeFileSync).mockImplementation((...file) => {
    if (isFull()) throw Object.assign(new Error('full'), { code: 'ENOSPC' });
    write(...file);
  });
  expect(await register(lin)).toMatchObject({ ok: true, account: { email: lin.email } });
  expect(await register(chen)).toEqual({ ok: false, msg: '账号文件无法读写：磁盘空间不足' });
  // Signing in only needs to read the accounts. That the session cannot be stored is merely
  // logged.
  expect(await signIn(lin)).toMatchObject({ ok: true });
  vi.mocked(fs.writeFileSync).mockRestore();
});

test('an avatar and a new account fail while another program holds the accounts, and take none away', async () => {
  await register(lin);
  const id = (await listAccounts())[0]?.id ?? '';
  vi.mocked(fs.readFileSync).mockImplementation(() => {
    throw Object.assign(new Error('held'), { code: 'EBUSY' });
  });
  // The failure is passed on, as `false` would mean that there is no such account.
  await expect(saveAvatar(id, 'data:,x')).rejects.toThrow('held');
  const refusal = { ok: false, msg: '账号文件无法读写：文件正被其他程序占用' };
  expect([await register(chen), await signIn(lin)]).toEqual([refusal, refusal]);
  // Reading has to work again before the test can look at what is left.
  vi.mocked(fs.readFileSync).mockRestore();
  expect((await listAccounts()).map(({ email, avatar }) => [email, avatar])).toEqual([[lin.email, undefined]]);
});
