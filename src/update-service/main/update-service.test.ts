import { createHash } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { app } from 'electron';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { removeFolder } from '../../../dev/remove-folder.js';
import type { UpdateManifest } from '../../contract/updates';
import { readJSON, userDataPath } from '../../desktop/main/files';
import { releasePictures } from './releases/release-pictures';
import { UpdateService } from './update-service';

const INSTALLER = Buffer.from('the installer');
const sha256 = createHash('sha256').update(INSTALLER).digest('hex');

/** What the servers answer, by the path. */
let answers: Record<string, (response: ServerResponse) => unknown>;
let asked: string[];
const server = createServer(({ url = '' }, response) => {
  const [path = ''] = url.split('?');
  asked.push(path);
  const answer = answers[path];
  if (answer) answer(response);
  else response.writeHead(404).end();
});
await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
const web = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
afterAll(() => server.close().closeAllConnections());

const release = (more = {}) => ({
  version: '0.5.0',
  channel: 'beta',
  url: `${web}/setup.exe`,
  sha256,
  size: INSTALLER.length,
  manualUrl: 'https://disk.example/',
  ...more,
});
const json = (value: unknown) => (response: ServerResponse) => response.end(JSON.stringify(value));

let folder: string;
const exit = vi.spyOn(app, 'exit').mockImplementation(async () => {});

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'updates-'));
  vi.stubEnv('XDG_CONFIG_HOME', folder);
  vi.stubEnv('SystemRoot', folder);
  // The servers of this test are on this computer.
  vi.stubEnv('VD_UPDATE_DEV', '1');
  vi.spyOn(app, 'getVersion').mockReturnValue('0.4.0');
  vi.spyOn(app, 'getAppPath').mockReturnValue(join(folder, 'resources', 'app.asar'));
  Object.assign(app, { isPackaged: true });
  configure({ manifestUrl: `${web}/version.json` });
  answers = { '/version.json': json(release()), '/setup.exe': (response) => response.end(INSTALLER) };
  asked = [];
  exit.mockClear();
  return () => {
    Object.assign(app, { isPackaged: false });
    vi.useRealTimers();
    vi.unstubAllEnvs();
    removeFolder(folder);
  };
});

function configure(config: object): void {
  writeFileSync(join(folder, 'update-config.json'), JSON.stringify({ enabled: false, ...config }));
}

async function start(): Promise<UpdateService> {
  const service = new UpdateService();
  await service.start();
  return service;
}

async function downloaded(): Promise<UpdateService> {
  const service = await start();
  await service.check();
  expect(await service.download()).toMatchObject({ phase: 'ready', error: '' });
  return service;
}

const stored = () => readJSON(userDataPath('update-state.json'));
const installer = () => userDataPath('updates', '0.5.0', 'setup.exe');

test('only what is newer, in the user’s channel and not skipped is offered', async () => {
  const service = await start();
  const found = async (more: object, version = '0.4.0') => {
    answers['/version.json'] = json(release(more));
    vi.mocked(app.getVersion).mockReturnValue(version);
    const { phase, release: offered } = await service.check();
    return offered ? [phase, offered.force] : phase;
  };
  expect(await found({})).toEqual(['available', false]);
  // An old manifest, as a server on the way may have kept it, leads nobody back.
  expect(await found({ version: '0.3.9', force: true })).toBe('idle');
  expect(await found({ version: '0.4.0' })).toBe('idle');
  expect(await found({ minVersion: '0.4.1' })).toEqual(['available', true]);
  await service.skip();
  expect(await found({})).toBe('idle');
  expect(await found({ minVersion: '0.4.1' })).toEqual(['available', true]);
  expect(await found({ version: '0.5.1' })).toEqual(['available', false]);

  configure({ manifestUrl: `${web}/version.json`, channel: 'stable' });
  expect(await (await start()).check()).toMatchObject({ phase: 'idle', error: '' });
});

test('the first server decides, also when it is the last to answer; the others stand in for it', async () => {
  configure({ manifestUrl: `${web}/first`, manifestUrls: [`${web}/old`, `${web}/gone`] });
  answers['/old'] = json(release({ version: '0.4.5' }));
  answers['/first'] = (response) => setTimeout(json(release()), 100, response);
  const service = await start();
  expect((await service.check()).release?.version).toBe('0.5.0');
  delete answers['/first'];
  expect((await service.check()).release?.version).toBe('0.4.5');
  delete answers['/old'];
  const { error, phase } = await service.check({ manual: true });
  expect([phase, error]).toEqual(['idle', `更新清单获取失败：${web}/first -> HTTP 404`]);
});

test('a picture that a server keeps elsewhere comes on a safe way only', async () => {
  const banner = 'https://a.example/banner.png';
  vi.stubEnv('STAND_IN_WEB', web);
  const picture = (response: ServerResponse) => response.end(Buffer.from('89504e470d0a1a0a', 'hex'));
  Object.assign(answers, { '/http://a.example/b.png': picture, '/https://a.example/b.png': picture });
  const route = releasePictures(() => ({ ...release(), banner }) as UpdateManifest);
  for (const [protocol, status] of [
    ['https', 200],
    ['http', 404],
  ]) {
    answers[`/${banner}`] = (response) => response.writeHead(302, { location: `${protocol}://a.example/b.png` }).end();
    const answer = route([banner], new Request('app://page/'));
    expect(
      await Promise.resolve(answer).then(
        ({ status }) => status,
        () => 404,
      ),
    ).toBe(status);
  }
});

test('a server that others on the way can speak for is not asked', async () => {
  vi.stubEnv('VD_UPDATE_DEV', '');
  const { error } = await (await start()).check({ manual: true });
  expect([error, asked]).toEqual(['更新清单获取失败：更新源的地址必须是 https', []]);
});

test('an installer comes from the first place that has it unchanged', async () => {
  configure({
    manifestUrl: `${web}/version.json`,
    assetMirrors: [`${web}/{version}`, `${web}/{version}/setup`],
  });
  answers['/setup.exe'] = (response) => response.writeHead(206).end(INSTALLER);
  answers['/0.5.0'] = (response) => response.end(INSTALLER.toString().toUpperCase());
  answers['/0.5.0/setup'] = (response) => response.end(INSTALLER);
  await downloaded();
  expect(asked).toEqual(['/version.json', '/setup.exe', '/0.5.0', '/0.5.0/setup']);
  expect(readFileSync(installer())).toEqual(INSTALLER);

  // The next start knows it, and one at this version needs it no more.
  expect(await (await start()).check()).toMatchObject({ phase: 'ready', progress: { percent: 100 } });
  vi.mocked(app.getVersion).mockReturnValue('0.5.0');
  await start();
  expect(readdirSync(userDataPath('updates'))).toEqual([]);
});

test('with an installer that cannot be removed, new versions are found all the same', async () => {
  mkdirSync(userDataPath(), { recursive: true });
  symlinkSync(folder, userDataPath('updates'), 'junction');
  expect((await (await start()).check()).phase).toBe('available');
});

test('where the disk is what fails, no other place is asked', async () => {
  configure({ manifestUrl: `${web}/version.json`, assetMirrors: [`${web}/{version}`] });
  answers['/setup.exe'] = (response) => {
    mkdirSync(join(installer(), 'in the way'), { recursive: true });
    response.end(INSTALLER);
  };
  const service = await start();
  await service.check();
  expect((await service.download()).phase).toBe('error');
  expect(asked).toEqual(['/version.json', '/setup.exe']);
});

test('a download that fails says why; one that is cancelled is on offer again', async () => {
  const service = await start();
  await service.check();
  answers['/setup.exe'] = (response) => response.end('something');
  expect(await service.download()).toMatchObject({
    phase: 'error',
    error: '安装包校验失败（SHA256 不匹配），已删除下载文件',
  });
  expect(readdirSync(dirname(installer()))).toEqual([]);

  const begun = new Promise<void>((resolve) => {
    answers['/setup.exe'] = (response) => {
      response.write('the');
      resolve();
    };
  });
  const download = service.download();
  await begun;
  // A check that comes meanwhile changes nothing.
  expect((await service.check({ manual: true })).phase).toBe('downloading');
  expect((await service.cancelDownload()).phase).toBe('available');
  expect((await download).error).toBe('');

  writeFileSync(userDataPath('file'), '');
  rmSync(userDataPath('updates'), { recursive: true });
  renameSync(userDataPath('file'), userDataPath('updates'));
  expect((await service.download()).phase).toBe('error');
});

test('a check that ends late takes nothing from a download that has begun meanwhile', async () => {
  const service = await start();
  await service.check();
  let end = () => {};
  answers['/version.json'] = (response) => {
    end = () => json(release({ version: '0.4.0' }))(response);
  };
  const late = service.check();
  await vi.waitFor(() => expect(asked).toHaveLength(2));
  await service.download();
  end();
  expect(await late).toMatchObject({ phase: 'ready', release: { version: '0.5.0' } });
  // Neither does a server that cannot be reached.
  delete answers['/version.json'];
  expect(await service.check()).toMatchObject({ phase: 'ready', error: '' });
});

/** Takes the place of PowerShell: notes what it is to do, and says `answer`. */
function standForLauncher(answer: string): () => string {
  const place = join(folder, 'System32', 'WindowsPowerShell', 'v1.0');
  const note = join(folder, 'script');
  mkdirSync(place, { recursive: true });
  const program = `#!${process.execPath}
const script = Buffer.from(process.argv.at(-1), 'base64').toString('utf16le');
require('node:fs').writeFileSync(${JSON.stringify(note)}, script);
${answer}`;
  writeFileSync(join(place, 'powershell.exe'), program, { mode: 0o755 });
  return () => (existsSync(note) ? readFileSync(note, 'utf8') : '');
}

// Windows runs no such program in its place.
const onOthers = test.skipIf(process.platform === 'win32');

onOthers('the application hands over to the installer and ends; the next start knows how it went', async () => {
  const script = standForLauncher('console.log("VDOK 0 4711")');
  const service = await downloaded();
  expect((await service.install()).phase).toBe('installing');
  const target = dirname(app.getPath('exe'));
  expect(script()).toContain(
    `$line = '${installer()} --silent ${target} --no-shortcuts --launch --wait-pid ${process.pid}'`,
  );
  expect(script()).toContain(sha256);
  await vi.waitFor(() => expect(exit).toHaveBeenCalledWith(0));

  // The installer has changed nothing: that is said, and the version can still be had.
  const failed = await start();
  expect(failed.snapshot()).toMatchObject({
    phase: 'error',
    failedInstallVersion: '0.5.0',
    lastInstallError: '自动更新未能完成，当前仍是 0.4.0',
  });
  expect(await failed.check()).toMatchObject({ phase: 'ready', failedInstallVersion: '0.5.0' });
  await failed.install();
  await vi.waitFor(() => expect(exit).toHaveBeenCalledTimes(2));

  vi.mocked(app.getVersion).mockReturnValue('0.5.0');
  expect((await start()).snapshot()).toMatchObject({ phase: 'idle', lastInstallError: '', failedInstallVersion: '' });
  expect(await stored()).toMatchObject({ installedVersion: '0.5.0', pendingInstallVersion: '', downloadedPath: '' });
});

onOthers.each<[what: string, change: () => void, error: string]>([
  ['has other bytes', () => writeFileSync(installer(), 'THE INSTALLER'), '安装包已被更改，已将它删除，请重新下载'],
  [
    'has company',
    () => writeFileSync(join(dirname(installer()), 'version.dll'), ''),
    '安装包已被更改，已将它删除，请重新下载',
  ],
  ['has gone', () => rmSync(installer()), '安装包丢失，请重新下载'],
  ['lies behind a link', () => moveAway(installer()), '没能启动安装程序'],
  ['lies in a folder behind a link', () => moveAway(userDataPath('updates')), '没能启动安装程序'],
])('an installer that %s is not started', async (_what, change, error) => {
  const script = standForLauncher('console.log("VDOK 0 4711")');
  const service = await downloaded();
  change();
  const state = await service.install();
  expect(state.phase).not.toBe('installing');
  expect(state.error).toContain(error);
  expect([script(), exit.mock.calls]).toEqual(['', []]);
});

function moveAway(path: string): void {
  const elsewhere = join(folder, 'elsewhere');
  renameSync(path, elsewhere);
  symlinkSync(elsewhere, path);
}

onOthers.each([
  ['console.log("VDCHANGED")', '安装包已被更改'],
  ['console.log("VDFAIL 8")', '系统拒绝创建安装进程（Win32_Process.Create 返回 8）'],
  ['console.log("VDERR 没有权限 | 拒绝访问\\nmore")', '系统启动器失败：没有权限 | 拒绝访问'],
  ['console.error("x".repeat(300))', `系统启动器失败：${'x'.repeat(200)}`],
  ['', '系统启动器失败：没有任何输出'],
  ['setTimeout(() => {}, 1e6)', '系统启动器没有及时回应'],
])('after a launcher that does %s, the application stays open', async (answer, reason) => {
  const script = standForLauncher(answer);
  const service = await downloaded();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const install = service.install();
  if (answer.startsWith('setTimeout')) {
    while (!script()) await new Promise((resolve) => setImmediate(resolve));
    vi.advanceTimersByTime(30_000);
  }
  expect(await install).toMatchObject({
    phase: 'error',
    manualError: true,
    error: `没能启动安装程序（${reason}）。请点下方「下载慢？用网盘」手动安装`,
  });
  await vi.advanceTimersByTimeAsync(10_000);
  expect(exit).not.toHaveBeenCalled();
  expect(await stored()).toMatchObject({ pendingInstallVersion: '' });
});

test('a build that was not installed is not replaced', async () => {
  const service = await downloaded();
  Object.assign(app, { isPackaged: false });
  expect(await service.install()).toMatchObject({
    phase: 'error',
    error: '无法自动安装（开发版不支持自动更新），请手动下载安装',
  });
  await expect(service.install()).rejects.toThrow('安装包尚未就绪');
  vi.stubEnv('VD_UPDATE_DEV', '');
  expect((await service.check({ manual: true })).error).toBe('开发版不参与自动更新，请运行安装版后再检查');
});
