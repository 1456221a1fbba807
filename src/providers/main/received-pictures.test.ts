/*
 * Checks how holdReceived makes room for new pictures.
 */
import { expect, test } from 'vitest';
import { holdReceived, receivedPicture } from './received-pictures';

test('pictures that come at once wait until each is taken; then the oldest make room', () => {
  const large = Buffer.alloc(2 ** 25);
  const addresses = Array.from({ length: 12 }, () => holdReceived(large).address);
  const areThere = () => addresses.map((address) => !!receivedPicture(address));
  expect(areThere()).not.toContain(false);
  holdReceived(large);
  // Taken pictures may fill 2^28 bytes, eight of 2^25: the new one and seven older ones, so five
  // go.
  expect(areThere()).toEqual([...Array(5).fill(false), ...Array(7).fill(true)]);
});
