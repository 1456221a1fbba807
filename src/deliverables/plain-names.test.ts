import { expect, test } from 'vitest';
import { wordsOfUser } from './plain-names';

test('what a product or a room is called is no file name of a program, also in Latin letters and with a number', () => {
  const names = [
    'Eames Lounge 670',
    'Togo 1973',
    'PP503',
    'IKEA EKTORP 320',
    'Loft 301',
    'Flos Arco',
    'Sea Scene 301',
    '客厅 2024',
    '90 后婚房',
    '图片展示墙',
    '玄关照片 2',
    '场景灯',
    '图片 3 人沙发',
    '王宅客厅-场景 2',
    '客厅 · 视图 1',
  ];
  expect(names.map(wordsOfUser)).toEqual(names);
});

test('names that programs give say nothing', () => {
  const names = [
    'IMG_2041',
    'IMG_E2041 (2)',
    'DSC00012',
    '_MG_1234 (2)',
    'P1000123',
    '20240301_120000',
    'Screenshot 2024-01-01 at 10.00.00',
    'O1CN01xKabcD_!!2208012345-0-cib',
    '3f2a9c1e-77aa-4b1c-9dde-0a1b2c3d4e5f',
    '微信图片_20240301',
    '微信图片_20260614101122(1)',
    '微信图片编辑_20260614101122',
    '微信截图_20260614101122',
    '企业微信截图_17183312345678',
    '企业微信20260614-101122@2x',
    'QQ图片20260614101122',
    'mmexport1718331234567',
    '截屏2026-06-14 10.11.22',
    '截屏2026-06-14 上午10.11.22',
    '屏幕截图 2026-06-14 101122',
    '屏幕截图(12)',
    'Snipaste_2026-06-14_10-11-22',
    'Enscape_2026-03-01-10-20-30',
    'D5_Image_20260301_102030',
    'Camera01',
    '场景 1',
    '场景号1',
    '未命名-1',
    '未标题-1 (2)',
    'IMG_2041 - 副本 (2)',
    '截图',
    'image',
    '3',
  ];
  expect(names.filter((name) => wordsOfUser(name))).toEqual([]);
});

test.each([
  ['微信图片_20260614101122 客厅', '客厅'],
  ['微信图片_20260614 3人沙发', '3人沙发'],
  ['02 IMG_2041 客厅', '客厅'],
  ['客厅_Enscape_2026-03-01-10-20-30', '客厅'],
  ['主卧 - 副本', '主卧'],
  ['主卧 · 正稿', '主卧'],
  ['截屏2026-06-14 10.11.22 Eames Lounge 670', 'Eames Lounge 670'],
])('of %s, the user has written %s', (name, words) => {
  expect(wordsOfUser(name)).toBe(words);
});
