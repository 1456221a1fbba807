import { followersOf } from '../../contract/followers';
import { guarded } from '../guarded';
import type { IconName } from '../icons';

/**
 * Something that the user can do: by a key, in a menu, on a toolbar. These name the command, and take their words, keys
 * and icon from this record.
 */
export interface Command {
  id: string;
  /** What it does, as short as on a button. */
  label: string;
  /** What it is called in a menu, where that differs: what asks something first ends with "…" there. */
  menuLabel?: string;
  icon?: IconName;
  /**
   * Each of them does it, and the first is shown: `Ctrl+Z`, `Shift+F`, `Delete`, `?`. "Ctrl" is the Control key only,
   * but on a Mac, where Command does its work.
   * A key is named by what it types, or by its place (`Slash`).
   */
  keys?: readonly string[];
  /** Whether it can be done now; when not, menus show it greyed out, and its keys are another command's. */
  when?(): boolean;
  /** Whether it is on, for what is switched on and off. */
  isOn?(): boolean;
  /** A key that is held down runs it only once. */
  once?: true;
  /**
   * Where its keys work besides: in typing `fields`, which keep all other keys to themselves, or `everywhere`, whatever
   * lies over the canvas.
   */
  reach?: 'fields' | 'everywhere';
  /** A failure, thrown or awaited, is told to the user. */
  run(): unknown;
}

const registered = new Map<string, Command>();
const changes = followersOf('the commands');

/** `run` is called whenever a command has come, gone or changed. */
export const followCommands = changes.follow;

/**
 * Adds what can be done on the canvas, in place of an earlier command with the same id; answers the function that takes
 * it away. Of several with the same keys that can be done now, the one registered last is done.
 */
export function registerCommand(added: Command): () => void {
  // At the end, also when its id is known.
  registered.delete(added.id);
  registered.set(added.id, added);
  changes.tell();
  return () => {
    if (registered.get(added.id) !== added) return;
    registered.delete(added.id);
    changes.tell();
  };
}

/** All that can be done on the canvas, in the order of registration. */
export function commands(): readonly Command[] {
  return [...registered.values()];
}

export function command(id: string): Command | undefined {
  return registered.get(id);
}

/** Does what the command stands for, if it can be done now. */
export function runCommand(id: string): void {
  const wanted = command(id);
  if (wanted && canRun(wanted)) void guarded(wanted.run);
}

export function canRun({ when }: Command): boolean {
  return when?.() ?? true;
}
