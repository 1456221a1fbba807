/*
 * Puts a model's sizes and aspect ratios, as getCapabilities tells them, into one line of text.
 */
import { getCapabilities } from '../registry/capabilities';

/** "跟随原图 / 1K / 2K" */
export function sizesText(engine: string, model: string): string {
  const { sizes } = getCapabilities(engine, model);
  return sizes.map((size) => (size === 'auto' ? '跟随原图' : size)).join(' / ');
}

/** "1:1 / 4:3" */
export function aspectsText(engine: string, model: string): string {
  const { aspects } = getCapabilities(engine, model);
  // A list with nothing but 'auto' ends as the dash.
  return aspects.filter((aspect) => aspect !== 'auto').join(' / ') || '—';
}
