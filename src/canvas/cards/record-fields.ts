import { isRecord } from '../../contract/plain';
import { isUpright } from '../../contract/turned';
import type { MediaTransform } from '../stage/media/pictures';

// Records come from files, where anything can stand: what is not of the right type counts as missing.

export function text(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined;
}

export function number(value: unknown): number | undefined {
  return typeof value === 'number' ? value : undefined;
}

/** A size or a count: never below 0. */
export function amount(value: unknown): number | undefined {
  return typeof value === 'number' && value >= 0 ? value : undefined;
}

/** How a picture is turned and mirrored; undefined where it is as it is stored. */
export function storedTransform(value: unknown): MediaTransform | undefined {
  if (!isRecord(value)) return undefined;
  const turned = { rotation: number(value.rotation) || 0, flipX: value.flipX === true, flipY: value.flipY === true };
  return isUpright(turned) ? undefined : turned;
}

/** The fields that say something: a written record leaves out what is empty, 0, false or not set. */
export function filled(fields: Record<string, unknown>): Record<string, unknown> {
  const kept: Record<string, unknown> = {};
  for (const name in fields) if (fields[name]) kept[name] = fields[name];
  return kept;
}
