import { expect, test } from 'vitest';
import { validateManifest } from './manifest';
import { updateConfig } from './update-config';
import { channelAccepts, compareVersions } from './versions';

test('versions come in their order, and what is none is compared with nothing', () => {
  const inOrder = [
    '0.4.9',
    '0.4.30-1',
    '0.4.30-2.x',
    '0.4.30-Beta',
    '0.4.30-beta',
    '0.4.30-beta.2',
    '0.4.30-beta.10',
    '0.4.30-beta.10.x',
    '0.4.30-beta.x',
    '0.4.30',
    '0.4.31-alpha',
    '0.10.0',
    '1.0.0',
  ];
  for (const [place, version] of inOrder.entries())
    for (const [other, next] of inOrder.entries())
      expect([version, next, compareVersions(version, next)]).toEqual([version, next, Math.sign(place - other)]);
  expect(compareVersions(' 01.2.3 ', '1.2.3')).toBe(0);
  for (const none of ['v0.0.1', '0.1', '0.0.0.1', '0.0.1+build', '0.0.1-', '0.0.1-.x', ''])
    expect([none, compareVersions(none, '9.9.9')]).toEqual([none, 0]);
});

test('a user of released versions is offered no other', () => {
  const offered = (['stable', 'beta'] as const).map((own) =>
    (['stable', 'beta'] as const).filter((released) => channelAccepts(own, released)),
  );
  expect(offered).toEqual([['stable'], ['stable', 'beta']]);
});

const SOUND = {
  version: ' 0.5.0 ',
  channel: 'beta',
  url: 'https://updates.example/setup.exe',
  sha256: 'AB'.repeat(32),
  size: 100,
};

test.each([
  ['清单不是对象', []],
  ['清单缺少合法的 version', { ...SOUND, version: 'v0.5.0' }],
  ['清单缺少合法的 version', { ...SOUND, version: '../../0.5.0' }],
  ['清单 channel 非法', { ...SOUND, channel: 'toString' }],
  ['清单下载地址必须是 https', { ...SOUND, url: 'http://127.0.0.1:80/setup.exe' }],
  ['清单 sha256 非法', { ...SOUND, sha256: 'a'.repeat(63) }],
  ['清单 size 非法', { ...SOUND, size: '100' }],
  ['清单 size 非法', { ...SOUND, size: 10.5 }],
  ['清单 notes 必须是数组', { ...SOUND, notes: 'all' }],
  ['清单 highlights 必须是数组', { ...SOUND, highlights: {} }],
])('%s', (error, manifest) => {
  expect(validateManifest(manifest)).toEqual({ ok: false, error });
});

test('of a manifest only what can be used is kept', () => {
  const read = validateManifest({
    ...SOUND,
    notes: [...Array(25).keys()],
    highlights: ['bare', { title: '字'.repeat(50), text: 7, image: 'http://a.example/b.png' }, ...Array(9).fill(null)],
    banner: 'javascript:alert()',
    manualUrl: 'HTTPS://disk.example/',
    minVersion: 'soon',
    force: 'true',
  });
  expect(read).toMatchObject({
    ok: true,
    manifest: {
      version: '0.5.0',
      sha256: 'ab'.repeat(32),
      notes: [...Array(20).keys()].map(String),
      banner: '',
      manualUrl: 'HTTPS://disk.example/',
      releaseDate: '',
      minVersion: '',
      force: false,
    },
  });
  const { highlights = [] } = read.ok ? read.manifest : {};
  expect(highlights).toHaveLength(8);
  expect(highlights.slice(0, 2)).toEqual([
    { title: '更新 1', text: '', image: '' },
    { title: '字'.repeat(40), text: '', image: '' },
  ]);
});

test('servers of this computer count for developers only, and never as a page for the user', () => {
  const own = { ...SOUND, url: 'http://localhost:8080/setup.exe', manualUrl: 'http://localhost/' };
  expect(validateManifest(own, { allowInsecure: true })).toMatchObject({ ok: true, manifest: { manualUrl: '' } });
  const others = ['http://localhost:8080', 'http://localhost.a.example/setup.exe', 'http://localhost@a.example/x'];
  for (const url of others)
    expect(validateManifest({ ...SOUND, url }, { allowInsecure: true })).toMatchObject({ ok: false });
});

test('a configuration with other values than it should have is as good as none', () => {
  const usual = {
    manifestUrls: [],
    assetMirrors: [],
    channel: 'beta',
    enabled: true,
    checkDelayMs: 8000,
    checkIntervalMs: 21_600_000,
  };
  const strange = {
    manifestUrl: 7,
    manifestUrls: 'x',
    channel: 'nightly',
    enabled: 0,
    checkDelayMs: '5',
    checkIntervalMs: 0.5,
  };
  expect([null, strange].map((stored) => updateConfig(stored))).toEqual([usual, usual]);
  const stored = {
    manifestUrl: ' https://a.example ',
    manifestUrls: ['https://b.example', null, '', 'https://a.example'],
    assetMirrors: ['https://c.example/{version}', 'https://c.example/'],
    checkDelayMs: 0,
    checkIntervalMs: 60_000,
  };
  expect(updateConfig(stored)).toMatchObject({
    manifestUrls: ['https://a.example', 'https://b.example'],
    assetMirrors: ['https://c.example/{version}'],
    checkDelayMs: 1000,
    checkIntervalMs: 600_000,
  });
  // A longer time is none at all to a timer.
  expect(updateConfig({ checkIntervalMs: 1e10 }).checkIntervalMs).toBe(2 ** 31 - 1);
  expect(updateConfig(stored, 'https://b.example').manifestUrls).toEqual(['https://b.example', 'https://a.example']);
});
