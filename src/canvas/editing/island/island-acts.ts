import { type Command, canRun, command } from '../../../shell/keys/commands';
import { inSections, type Placed } from '../../../shell/list-sections';

/** From the left: what changes a part of the picture, what changes all of it, and what chooses. */
const SHOWN = ['edit', 'improve', 'choose'] as const;

/** It stands in the menu at the island's end. */
const MORE = ['more'] as const;

/** A button of the island. All that it says and does is its command's; it is there while that can run. */
interface IslandButton extends Placed<(typeof SHOWN | typeof MORE)[number]> {
  command: string;
}

const buttons = new Map<string, IslandButton>();

/** Puts a command on the island. Its `when` says for which selected pictures it is. */
export function registerIslandButton(button: IslandButton): void {
  buttons.set(button.command, button);
}

/** What can be done with the selected pictures, from left to right. */
export function islandActs(): { shown: Command[]; more: Command[] } {
  const acts = (sections: readonly IslandButton['section'][]) =>
    inSections(sections, [...buttons.values()])
      .flat()
      .flatMap(({ command: id }) => command(id) ?? [])
      .filter(canRun);
  return { shown: acts(SHOWN), more: acts(MORE) };
}
