import { expect, test } from 'vitest';
import { isPlainName } from './plain-names';

test('what a product or a room is called is no file name of a camera, also in Latin letters and with a number', () => {
  const names = ['Eames Lounge 670', 'Togo 1973', 'PP503', 'IKEA EKTORP 320', 'Loft 301', '客厅 2024', 'Flos Arco'];
  expect(names.filter(isPlainName)).toEqual([]);
  const plain = [
    'IMG_2041',
    'DSC00012',
    '_MG_1234 (2)',
    'P1000123',
    '20240301_120000',
    'Screenshot 2024-01-01 at 10.00.00',
    '微信图片_20240301',
    'O1CN01xKabcD_!!2208012345-0-cib',
    '3f2a9c1e-77aa-4b1c-9dde-0a1b2c3d4e5f',
  ];
  expect(plain.filter((name) => !isPlainName(name))).toEqual([]);
});
