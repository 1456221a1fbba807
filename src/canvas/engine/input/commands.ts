import { canvasHasKeys } from './input';

/** Something that the user can do on the canvas, by a key, in a menu or on a toolbar. */
export interface Command {
  id: string;
  label: string;
  /**
   * The key combinations: `Ctrl+Z`, `Ctrl+Shift+Z`, `Shift+F`, `Delete`. "Ctrl" is the Control key
   * only. A letter matches in either case, and other keys by what they type or by their place (`Slash`).
   */
  keys: string[];
  /** Whether it can be done now; when not, its keys are left to the next command and to the page. */
  when?(): boolean;
  /** A key that is held down runs it only once. */
  once?: true;
  run(): unknown;
}

const list: Command[] = [];

export function registerCommand(command: Command): void {
  list.push(command);
}

/** Every command in the order of registration, for menus, toolbars and the sheet of shortcuts. */
export function commands(): readonly Command[] {
  return list;
}

/** Runs the first command that has the pressed keys and can be done now. */
export function bindKeyboard(): void {
  addEventListener('keydown', (event) => {
    if (event.defaultPrevented || !canvasHasKeys()) return;
    const command = list.find(
      (candidate) => candidate.keys.some((keys) => isPressed(keys, event)) && (candidate.when?.() ?? true),
    );
    if (!command) return;
    event.preventDefault();
    if (!event.repeat || !command.once) command.run();
  });
}

function isPressed(keys: string, event: KeyboardEvent): boolean {
  const parts = keys.toLowerCase().split('+');
  const key = parts.pop();
  return (
    event.ctrlKey === parts.includes('ctrl') &&
    event.shiftKey === parts.includes('shift') &&
    event.altKey === parts.includes('alt') &&
    !event.metaKey &&
    (event.key.toLowerCase() === key || event.code.toLowerCase() === key)
  );
}
