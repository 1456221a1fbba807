/*
 * Holds the installer's launch and the choice of its name and source to exact results. The quoting
 * cases are checked twice, against the expected text and by splitting the line again, while the
 * script for PowerShell is only read as text. The last test starts a real process, so it runs on
 * Windows alone.
 */
import { createHash } from 'node:crypto';
import { copyFileSync, mkdirSync, mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { installerPlaces } from './bring-installer';
import { installerName } from './installer-files';
import { launchInstallerOutsideJob } from './launch-installer';
import { buildInstallerCommandLine, buildWmiCreateScript, quoteWindowsArgument } from './launcher-script';

test.each([
  ['', '""'],
  ['--silent', '--silent'],
  ['D:\\岚筑\\100%^&', 'D:\\岚筑\\100%^&'],
  ['C:\\Program Files\\岚筑', '"C:\\Program Files\\岚筑"'],
  ['D:\\my folder\\', '"D:\\my folder\\\\"'],
  ['say "hi"', '"say \\"hi\\""'],
  ['a\\"b', '"a\\\\\\"b"'],
])('%j stands in a command line as %s', (value, quoted) => {
  expect(quoteWindowsArgument(value)).toBe(quoted);
  // The word after the value shows that a trailing backslash does not escape the closing quote and
  // swallow what follows.
  expect(splitAsWindows(`setup.exe ${quoted} last`)).toEqual(['setup.exe', value, 'last']);
});

/** As a Windows program takes its command line apart. */
function splitAsWindows(line: string): string[] {
  const parts: string[] = [];
  let [part, isQuoted, isOpen] = ['', false, false];
  // The empty match at the end of the line has no letter, and so pushes the last argument.
  for (const [, slashes = '', letter = ''] of line.matchAll(/(\\*)("|[^\\]|$)/gs)) {
    if (letter === '"') {
      // `repeat` drops the fraction: three backslashes before a quote give one backslash, and the
      // odd one makes the quote a plain character.
      part += '\\'.repeat(slashes.length / 2);
      if (slashes.length % 2) part += '"';
      else isQuoted = !isQuoted;
      // Without this, `""` would leave no argument at all.
      isOpen = true;
      continue;
    }
    part += slashes;
    if (letter && (isQuoted || !/[ \t]/.test(letter))) {
      part += letter;
      isOpen = true;
    } else if (isOpen || part) {
      parts.push(part);
      [part, isOpen] = ['', false];
    }
  }
  return parts;
}

test('no name of a folder ends a text of the launcher before its end', () => {
  const path = 'C:\\Users\\小林’s "家" $(calc) `\'\\setup.exe';
  const script = buildWmiCreateScript(buildInstallerCommandLine(path, ['--silent']), { path, sha256: 'ab'.repeat(32) });
  // PowerShell ends such a text at any single quote, straight or not, that stands alone.
  const texts = [...script.matchAll(/'((?:[^'‘’‚‛]|['‘’‚‛]{2})*)'/g)].map(([, text = '']) =>
    text.replace(/(['‘’‚‛])['‘’‚‛]/g, '$1'),
  );
  // The command line comes first, then the path that is opened, then the path among those checked
  // for links.
  expect(texts.filter((text) => text.includes('setup.exe'))).toEqual([
    buildInstallerCommandLine(path, ['--silent']),
    path,
    path,
  ]);
});

// Escapes are decoded before the cut at the last separator, so `%2f` and `%5c` separate too. A
// broken escape leaves no name, and the version gives one.
test.each([
  ['https://a.example/v1/Setup%201.exe?x=/y.exe', 'Setup 1.exe'],
  ['https://a.example/%2e%2e%2f..%5cevil.exe', 'evil.exe'],
  ['https://a.example/a.exe%3Astream.exe', 'a.exe-stream.exe'],
  ['https://a.example/..', 'virda-setup-0.5.0.exe'],
  ['https://a.example/%E0%A4%A', 'virda-setup-0.5.0.exe'],
  ['https://a.example/con.exe', 'con_.exe'],
  ['https://a.example/setup.exe.', 'virda-setup-0.5.0.exe'],
])('the installer from %s is called %s', (url, name) => {
  expect(installerName({ url, version: '0.5.0' })).toBe(name);
});

test('GitHub is asked last for what lies there', () => {
  const url = 'https://github.com/studio/releases/setup.exe';
  // The bare `{url}` becomes the address itself and is dropped from the mirrors.
  const mirrors = ['https://fast.example/{url}', '{url}', 'https://b.example/v{version}/{version}.exe'];
  const others = [`https://fast.example/${url}`, 'https://b.example/v0.5.0/0.5.0.exe'];
  expect(installerPlaces({ url, version: '0.5.0' }, mirrors)).toEqual([...others, url]);
  const own = 'https://notgithub.com/setup.exe';
  expect(installerPlaces({ url: own, version: '0.5.0' }, mirrors)[0]).toBe(own);
});

test.runIf(process.platform === 'win32')('Windows starts a program only as it was known', async () => {
  const folder = join(mkdtempSync(join(tmpdir(), 'updates-')), "小林’s 家 100% ^&'");
  mkdirSync(folder);
  const path = join(folder, 'setup.exe');
  copyFileSync('C:\\Windows\\System32\\hostname.exe', path);
  // This digest is in lower case and the script's in upper case; PowerShell's `-ne` ignores the
  // difference.
  const sha256 = createHash('sha256').update(readFileSync(path)).digest('hex');
  expect(await launchInstallerOutsideJob({ path, sha256 }, [folder])).toEqual({ ok: true, pid: expect.any(Number) });
  const other = { path, sha256: 'ab'.repeat(32) };
  expect(await launchInstallerOutsideJob(other, [])).toEqual({ ok: false, error: '安装包已被更改' });
});
