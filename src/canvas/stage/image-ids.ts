import { randomBase36 } from '../../contract/ids';

/** The id of a new picture's node: it begins with the time. */
export function newImageId(): string {
  return `n${Date.now()}${randomBase36(4)}`;
}

/** That of a copy, which is as old as its original: it is no newer result. */
export function copiedImageId(original: string): string {
  const made = timeInId(original);
  return `${made ? `n${made}` : 'copy'}${randomBase36(8)}`;
}

/** When the picture of this id was made, in milliseconds since 1970; 0 where the id does not tell. */
export function timeInId(id: string): number {
  // What follows the time can be a digit, too.
  return Number(/^n(\d{13})/.exec(id)?.[1] ?? 0);
}
