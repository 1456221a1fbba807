/*
 * Lays out failure cards of several sizes and checks that no text overlaps the next and that
 * reason and caution can be read in full. Each failure goes the whole way: explain words it,
 * errorFields stores it, errorFace places it and typeset breaks it into lines.
 */
import Konva from 'konva';
import { expect, test } from 'vitest';
import { typeset } from '../../canvas/cards/typesetting';
import { advised, EngineError } from '../../providers/engine-error';
import { errorFace } from './error-face';
import { type ErrorNode, errorFields } from './error-node';
import { explain } from './explanation';

/**
 * At 282 characters this is over the 220 that explain lets through, so its reason ends in an
 * ellipsis.
 */
const LONG = '返回 500：the upstream channel has returned an empty response, please contact the administrator. '.repeat(
  3,
);
const LATE = new EngineError('time-out', '请求超时', true);
const KEY = new EngineError('key', '返回 403：No access', true);
const NO_PATH = new EngineError('service', '返回 404', true, true, 'address');
const PERSON = new EngineError('refused', '返回 400：may contain a real person', true);

/** As of lying, square and upright pictures, and of older projects. */
test.each([
  [585, 390],
  [390, 390],
  [293, 390],
  [220, 390],
  [380, 214],
])('a card of %i × %i has room for the reason and for the caution', (width, height) => {
  // Answers what can be read of each text on the card, top to bottom, as typeset leaves it.
  const lines = (failure: EngineError) => {
    const fields = errorFields({ id: 'card', type: 'error', message: explain(failure), batchTotal: 4 });
    const card = Object.assign(new Konva.Group({ width, height }), fields) as unknown as ErrorNode;
    const words = errorFace(card).flatMap((piece) => ('text' in piece ? piece : []));
    for (const [place, { y, height: own }] of words.entries()) {
      const next = words[place + 1];
      if (next) expect(Math.round(y + own)).toBeLessThanOrEqual(Math.round(next.y));
    }
    return words.map((each) =>
      typeset(each)
        .map(({ text }) => text)
        .join(''),
    );
  };
  for (const failure of [LATE, PERSON, KEY, NO_PATH]) {
    // With a batch of four, the place and the title come first, so the reason and the caution are
    // at 2 and 3.
    expect(lines(failure).slice(2, 4).join('\n')).toBe(explain(failure));
  }
  const [, , reason, caution] = lines(advised(new EngineError('service', LONG, true), LONG));
  // Long advice leaves room for what the service says.
  expect(lines(new EngineError('service', LONG, true, true, 'address'))[2]?.length).toBeGreaterThan(40);
  // The reason may be cut, the caution must stay whole.
  expect([reason?.slice(-1), caution]).toEqual(['…', explain(new EngineError('service', LONG, true)).split('\n')[1]]);
});
