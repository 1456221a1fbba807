/*
 * Checks what `wordsOfUser` leaves of a picture's name, from both sides: names made up by programs
 * must come out empty, and names written by users must come out unchanged. A third table mixes
 * both in one name and expects the user's words alone. The last test bounds the time that reading
 * takes. A pattern widened to catch one more program's name can swallow a user's, so the first two
 * tables belong together.
 */
import { expect, test } from 'vitest';
import { withoutTools, wordsOfUser } from './plain-names';

test.each([
  [
    'cameras',
    [
      'IMG_2041',
      'IMG_E2041 (2)',
      'IMG_20260301_102030_HDR',
      'DSC00012',
      '_MG_1234 (2)',
      'P1000123',
      '20240301_120000',
      'Camera01',
      '_DSF1234',
      '_DSF1234 (2)',
      '5D4A1234',
      'PXL_20260301_102030123.MP',
    ],
  ],
  ['scanners', ['scan0001', 'EPSON001', 'CCF_012']],
  [
    'chat programs',
    [
      'WechatIMG87',
      'signal-2026-03-01-10-20',
      '微信图片_20240301',
      '微信图片_20260614101122(1)',
      '微信图片编辑_20260614101122',
      '企业微信截图_17183312345678',
      '企业微信20260614-101122@2x',
      'QQ图片20260614101122',
      'mmexport1718331234567',
      'IMG-20260301-WA0001',
      'WhatsApp Image 2026-03-01 at 10.20.30',
      '3f2a9c1e-77aa-4b1c-9dde-0a1b2c3d4e5f',
      '1040g2sg31c5k8qv0ma005n',
      'ChatGPT Image 2026年3月1日 10_20_30',
    ],
  ],
  [
    'screenshots',
    [
      'Screenshot 2024-01-01 at 10.00.00',
      'Screenshot_2026-03-01-10-20-30-123_com.tencent.mm',
      '微信截图_20260614101122',
      '截屏2026-06-14 10.11.22',
      '截屏2026-06-14 上午10.11.22',
      '屏幕截图 2026-06-14 101122',
      '屏幕截图(12)',
      'Snipaste_2026-06-14_10-11-22',
      '截图',
    ],
  ],
  [
    'renderers and editors',
    [
      'Enscape_2026-03-01-10-20-30',
      'D5_Image_20260301_102030',
      'RenderCam01',
      'vray_0001',
      '场景 1',
      '场景号1',
      '未命名-1',
      '未标题-1 (2)',
      'image',
    ],
  ],
  ['shops', ['O1CN01xKabcD_!!2208012345-0-cib']],
  ['copies, and numbers alone', ['IMG_2041 - 副本 (2)', 'DSC00012的副本', '3']],
])('names that are nothing but those of %s say nothing', (_, names) => {
  // Filtered instead of mapped, so that a failure shows the very names that were kept. `IMG_2041 -
  // 副本 (2)` loses its copy ending first and is then a camera's eight characters; `3` comes out
  // empty because no letter is in it.
  expect(names.filter((name) => wordsOfUser(name))).toEqual([]);
});

test('what the user has written stays whole, with its numbers, whatever stands in it', () => {
  const names = [
    '01户型',
    '02户型',
    '10 书房',
    '2-卧室',
    '90 后婚房',
    '00后婚房',
    '12 栋外立面',
    '客厅 2024',
    '现场 (1)',
    '截图2.4m沙发',
    '图片 3 人沙发',
    '图片展示墙',
    '玄关照片 2',
    '场景灯',
    '王宅客厅-场景 2',
    '客厅 · 视图 1',
    '客厅_Enscape_2026-03-01',
    'Eames Lounge 670',
    'Togo 1973',
    'PP503',
    'IKEA EKTORP 320',
    'ektorp320',
    'livingroom2024_final',
    'Loft 301',
    'Flos Arco',
    'Sea Scene 301',
    'Image Lounge 3',
    '地毯 2000x3000',
    'rug-2000x3000-beige',
    'living-room-a1b2',
    'villa-3F-v2',
    'kitchen-0301',
    'LOFT2024',
    'sofa2.4x0.9m',
    '客厅20260301',
    'Loft 12345',
  ];
  // `LOFT2024` is as long as a camera's name, but has neither digit nor underscore among its first
  // four characters. `01户型` keeps its number because no separator follows it.
  expect(names.map(wordsOfUser)).toEqual(names);
});

test.each([
  ['微信图片_20260614101122 客厅', '客厅'],
  ['微信图片_20260614 3人沙发', '3人沙发'],
  ['微信图片_20260614 3 人沙发', '3 人沙发'],
  ['主卧 IMG_2041', '主卧'],
  ['截屏2026-06-14 10.11.22 Eames Lounge 670', 'Eames Lounge 670'],
  ['屏幕截图 2026-06-14 101122 客厅', '客厅'],
  ['沙发 O1CN01xKabcD_!!2208012345-0-cib', '沙发'],
  ['01 客厅', '客厅'],
  ['02-主卧', '主卧'],
  ['001-kitchen', 'kitchen'],
  ['02 IMG_2041 客厅', '客厅'],
  ['主卧 - 副本', '主卧'],
  ['主卧 · 正稿', '主卧'],
])('what stands apart from the words of the user goes: %s is called %s', (name, words) => {
  // In `02 IMG_2041 客厅` the camera's part goes first, and then the `02` that is left in front of
  // 客厅.
  expect(wordsOfUser(name)).toBe(words);
});

test('no name takes long to read', () => {
  // The names in the loop have 254 repeated characters and one more: 255 is the longest that is
  // still searched, where a pattern that backtracks would show.
  const began = performance.now();
  for (const part of ['0', 'a1', '微信', 'IMG_', '-a', '!!123456.', 'Screenshot', 'a1-', 'com.a.'])
    wordsOfUser(`${part.repeat(254).slice(0, 254)}厅`);
  // At 100,002 characters this is over the limit, so both give it back unsearched. Otherwise the
  // run of blanks would be tried again from each of its places.
  for (const read of [wordsOfUser, withoutTools]) read(`客厅${' '.repeat(99_999)}1`);
  expect(performance.now() - began).toBeLessThan(200);
});
