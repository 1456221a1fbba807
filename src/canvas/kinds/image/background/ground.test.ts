/*
 * Tests `groundOf` on tiny pictures drawn as rows of letters, one letter for each pixel.
 * `withoutGround` turns the rows into RGBA bytes and blanks the letters that are marked as ground,
 * so an expected result reads like the picture itself.
 */
import { expect, test } from 'vitest';
import { groundOf } from './ground';

/**
 * The three light shades lie 8 apart in each channel, which makes a soft shadow. `_` and `@` are
 * nearly the same black and differ mainly in alpha.
 */
const COLOURS: Record<string, number[]> = {
  '.': [240, 238, 235],
  ',': [232, 230, 227],
  ';': [224, 222, 219],
  '#': [90, 110, 80],
  '~': [120, 90, 60],
  _: [0, 0, 0],
  '@': [8, 8, 8],
};

/** A picture drawn with letters; the answer has a blank wherever its ground is. */
function withoutGround(...rows: string[]): string[] {
  // Rows must be equally long, as the first one sets the width: with 8 letters to a row, row 1,
  // column 2 is entry 10.
  const letters = rows.join('');
  const width = rows[0]?.length ?? 0;
  const data = new Uint8ClampedArray(
    [...letters].flatMap((letter) => [...(COLOURS[letter] ?? []), letter === '_' ? 0 : 255]),
  );
  const ground = groundOf({ data, width, height: rows.length });
  return rows.map((row, place) => [...row].map((letter, at) => (ground[place * width + at] ? ' ' : letter)).join(''));
}

test('the ground goes from the edges inwards, with the shadow on it; the same colour within the subject stays', () => {
  expect(withoutGround('........', '..####..', '..#..#..', '..####..', '.,;;;;,.', '........')).toEqual([
    '        ',
    '  ####  ',
    '  #..#  ',
    '  ####  ',
    '        ',
    '        ',
  ]);
});

test('a wall and a floor are both ground; a subject that is cut off by the edge is none', () => {
  expect(withoutGround('..........', '..........', '..........', '~~~~##~~~~', '~~~~##~~~~')).toEqual([
    '          ',
    '          ',
    '          ',
    '    ##    ',
    '    ##    ',
  ]);
});

test('a dark product on a transparent ground is kept whole', () => {
  expect(withoutGround('______', '_@@@@_', '_@##@_', '______')).toEqual(['      ', ' @@@@ ', ' @##@ ', '      ']);
});
