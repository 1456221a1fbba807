/*
 * Plays an update from the offer to the installer's launch, and then a start at which the update
 * turns out not to have happened. The application runs from an installed layout, a local server
 * answers for the update addresses, and a small script stands where PowerShell is looked for. Work
 * is begun between download and installation, and the second start must still have it.
 */
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, onTestFinished, test, vi } from 'vitest';
import { type Studio, startStudio } from './driver';

const ROOT = fileURLToPath(new URL('..', import.meta.url));
/**
 * Four mebibytes, filled with the repeated word. The release below takes its checksum and size
 * from these same bytes, so the download agrees with its description.
 */
const INSTALLER = Buffer.alloc(2 ** 22, 'installer');
const RELEASE = {
  version: '99.0.0',
  channel: 'beta',
  url: 'https://updates.example/99/setup.exe',
  sha256: createHash('sha256').update(INSTALLER).digest('hex'),
  size: INSTALLER.length,
  notes: ['更快'],
  banner: 'https://updates.example/99/banner.png',
};

/** The application as it is installed: its archive in a folder, and its configuration where its user can change it. */
function install(): { folder: string; main: string } {
  const folder = mkdtempSync(join(tmpdir(), 'installed-'));
  const archive = join(folder, 'resources', 'app.asar');
  mkdirSync(join(folder, 'resources'));
  // A link takes the archive's place, so the path of `main` runs through `app.asar` to the built
  // files of this checkout without a copy.
  symlinkSync(ROOT, archive, 'junction');
  const config = { manifestUrl: 'https://updates.example/update/version.json', checkDelayMs: 1000 };
  writeFileSync(join(folder, 'update-config.json'), JSON.stringify(config));
  return { folder, main: join(archive, 'out', 'main', 'index.js') };
}

/** Answers for all servers. */
async function standForUpdateServer(): Promise<string> {
  // Each key is a slash followed by the whole address wanted, so one server can stand for several
  // hosts.
  const answers: Record<string, string | Buffer> = {
    [`/${RELEASE.url}`]: INSTALLER,
    [`/${RELEASE.banner}`]: readFileSync(join(ROOT, 'resources', 'icon.png')),
    '/https://updates.example/update/version.json': JSON.stringify(RELEASE),
  };
  const server = createServer(({ url = '' }, response) => {
    // The query is cut off before the lookup: `version.json?t=1` finds the same answer as
    // `version.json`. An address that is not listed gets 404 and an empty body.
    const answer = answers[url.replace(/\?.*/, '')];
    response.writeHead(answer ? 200 : 404).end(answer);
  });
  // Port 0 lets the system pick a free port, which is known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  // Connections that are kept alive would hold the server open, so they are cut as well.
  onTestFinished(() => void server.close().closeAllConnections());
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

/** Takes the place of PowerShell, and notes what it was to do. */
function standForLauncher(folder: string): string {
  const place = join(folder, 'System32', 'WindowsPowerShell', 'v1.0');
  const note = join(folder, 'script');
  mkdirSync(place, { recursive: true });
  // The first line names the running Node by its path, so the system can execute this text despite
  // the `.exe` ending. The last argument is decoded from base64 and UTF-16LE, the form in which
  // PowerShell takes an encoded command.
  const program = `#!${process.execPath}
require('node:fs').writeFileSync(${JSON.stringify(note)}, Buffer.from(process.argv.at(-1), 'base64').toString('utf16le'));
console.log('VDOK 0 4711');`;
  writeFileSync(join(place, 'powershell.exe'), program, { mode: 0o755 });
  // From here on the system folder is the prepared one, which already contains the script under
  // the usual path.
  vi.stubEnv('SystemRoot', folder);
  onTestFinished(() => void vi.unstubAllEnvs());
  return note;
}

// Windows runs no such program in its place.
test.skipIf(process.platform === 'win32')(
  'a new version is offered, fetched and installed; no work is lost by it',
  async () => {
    const { folder, main } = install();
    const note = standForLauncher(folder);
    const web = await standForUpdateServer();
    const studio = await startStudio({ main, web });
    await studio.acceptAgreement();
    await studio.register();
    // Whoever names a first project is left to it.
    await studio.page.evaluate(() => document.activeElement instanceof HTMLElement && document.activeElement.blur());
    const update = (later: Studio) => later.page.locator('#update-mask');
    await update(studio).getByRole('heading', { name: '发现新版本 99.0.0' }).waitFor();
    // The natural width is 0 until an image has loaded, so this shows that the banner arrived and
    // not only that its element exists.
    await expect
      .poll(() =>
        update(studio)
          .locator('img')
          .evaluate((image: HTMLImageElement) => image.naturalWidth),
      )
      .toBe(1024);
    await update(studio).getByRole('button', { name: '立即更新' }).click();
    await update(studio).getByRole('button', { name: '立即安装并重启' }).waitFor();
    await update(studio).getByRole('button', { name: '稍后' }).click();

    await studio.createProject('样板间', folder);
    await studio.beginNote('客户周三看房');
    // Fetching the installer and putting it off must not start anything.
    expect(existsSync(note)).toBe(false);
    await studio.page.evaluate(() => window.VD_checkForUpdates());
    // The note is still unsaved at this point, so the installation has to pass through the
    // question about saving.
    await update(studio).getByRole('button', { name: '立即安装并重启' }).click();
    await studio.leaveBy('text=保存并退出');
    // The installer is given the id of the main process to wait for, so that it does not replace
    // files still in use.
    expect(readFileSync(note, 'utf8')).toContain(`--no-shortcuts --launch --wait-pid ${studio.processes.main}'`);

    // The installer was none.
    const later = await startStudio({ main, web, userData: studio.userData });
    await update(later).getByRole('heading', { name: '继续完成更新 99.0.0' }).waitFor();
    expect(await update(later).innerText()).toContain('自动更新未能完成，当前仍是 ');
    await later.page.keyboard.press('Escape');
    await later.projectOpen('样板间');
    await later.page.getByText('1 个对象').waitFor();
    // Selecting everything brings the note's text into the title that is checked next, which
    // proves more than the count does.
    await later.page.keyboard.press('Control+a');
    await later.page.locator('#st-sel[title="便签：客户周三看房"]').waitFor();
  },
);
