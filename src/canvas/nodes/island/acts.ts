import { type Command, canRun, command } from '../../../shell/keys/commands';

/** A button of the island. All that it says and does is its command's; it is there while that can run. */
interface IslandButton {
  command: string;
  /**
   * Where it stands, counted from the left: inpaint 10 · mark 11 · reverse 12 · upscale 13 · background 14 · layers 15 ·
   * panorama 16 · compare 17 · final 18.
   */
  place: number;
  /** It stands in the menu at the island's end. */
  isMore?: true;
}

const buttons = new Map<string, IslandButton>();

/** Puts a command on the island. Its `when` says for which selected pictures it is. */
export function registerIslandButton(button: IslandButton): void {
  buttons.set(button.command, button);
}

/** What can be done with the selected pictures, from left to right. */
export function islandActs(): { shown: Command[]; more: Command[] } {
  const acts = (inMore: boolean) =>
    [...buttons.values()]
      .filter(({ isMore = false }) => isMore === inMore)
      .sort((one, other) => one.place - other.place)
      .flatMap(({ command: id }) => command(id) ?? [])
      .filter(canRun);
  return { shown: acts(false), more: acts(true) };
}
