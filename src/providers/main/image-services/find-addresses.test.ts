/*
 * Checks that `findAddresses` puts the preferred fields first and leaves out texts that are no
 * address.
 */
import { expect, test } from 'vitest';
import { findAddresses } from './find-addresses';

test('addresses are found in their order, also in an answer that was made to be slow', () => {
  const search = { first: ['url', 'output'] };
  const answer = { other: 'https://a.example/2', output: [{ url: 'https://a.example/1' }], url: 'no address' };
  expect(findAddresses(answer, search)).toEqual(['https://a.example/1', 'https://a.example/2']);
  // Sixty records nested under `url`: visiting that field twice per level would take 2^60 visits.
  const nested = Array.from({ length: 60 }).reduce<unknown>((url) => ({ url }), 'https://a.example/1');
  expect(findAddresses(nested, search)).toEqual(['https://a.example/1']);
});
