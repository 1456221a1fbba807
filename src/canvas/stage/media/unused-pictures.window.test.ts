/*
 * Follows three bitmaps through being shown, cached and held, and expects none to close before the
 * last of these ends. Fake timers drive the delayed sweep, so each check comes after `settle`. A
 * closed bitmap is known by its width of 0.
 */
import Konva from 'konva';
import { expect, test, vi } from 'vitest';
import { layers } from '../stage';
import { openTestCanvas } from '../test-canvas';
import { createPictureCache } from './picture-cache';
import { holdPicture, letGoOfPicture, releasePicture } from './unused-pictures';

openTestCanvas();

const bitmap = () => createImageBitmap(new ImageData(10, 10));

test('a picture is closed when nothing shows it any more, and never before', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const cache = createPictureCache(800);
  const [first, second, third] = [await bitmap(), await bitmap(), await bitmap()];
  const areOpen = () => [first, second, third].map(({ width }) => width > 0);
  const settle = () => vi.advanceTimersByTime(60_000);
  const one = new Konva.Image({ image: first });
  const copy = new Konva.Image({ image: first });
  const card = new Konva.Group().add(new Konva.Image({ image: second }));
  cache.put('first', first);
  layers().main.add(one, copy, card);

  one.image(third);
  letGoOfPicture(first);
  letGoOfPicture(second);
  // An undo step can bring them back.
  copy.remove();
  card.remove();
  settle();
  expect(areOpen()).toEqual([true, true, true]);

  copy.image(third);
  letGoOfPicture(first);
  settle();
  expect(areOpen()).toEqual([true, true, true]);
  // Until here the cache holds `first`. At 400 bytes each, two bitmaps fill its 800, so the third
  // entry pushes `first` out, and that release alone starts the sweep.
  cache.put('second', await bitmap());
  cache.put('third', await bitmap());
  settle();
  expect(areOpen()).toEqual([false, true, true]);

  card.findOne<Konva.Image>('Image')?.image(third);
  holdPicture(second);
  // The first sweep found `second` still shown and struck it off, so it must be let go of anew.
  letGoOfPicture(second);
  settle();
  expect(areOpen()).toEqual([false, true, true]);
  releasePicture(second);
  settle();
  expect(areOpen()).toEqual([false, false, true]);
  vi.useRealTimers();
});
