import { html, type TemplateResult } from 'lit-html';
import { joined } from '../texts';
import { type Command, command } from './commands';

const SHOWN: Partial<Record<string, string>> = {
  Escape: 'Esc',
  ArrowUp: '↑',
  ArrowDown: '↓',
  ArrowLeft: '←',
  ArrowRight: '→',
};

/** A command's keys as tips and menus show them: `Ctrl+O`, `↑`. Empty when it has none. */
export function keyText({ keys = [] }: Command): string {
  return partsOf(keys[0]).join('+');
}

/** What a button says of its command: "导入图片 · Ctrl+O". */
export function tipOf(shown: Command): string {
  return joined(shown.label, keyText(shown));
}

/** A command's keys as assistive technology wants them: `Control+O`. */
export function ariaKeys({ keys = [] }: Command): string | undefined {
  return keys[0]?.replace('Ctrl', 'Control');
}

/** The keys of the command with this id, each as a key cap; `which` counts its combinations. */
export function keyCaps(id: string, which = 0): TemplateResult {
  const caps = partsOf(command(id)?.keys?.[which]);
  return html`${caps.map((cap, place) => html`${place > 0 ? '+' : ''}<kbd>${cap}</kbd>`)}`;
}

function partsOf(keys?: string): string[] {
  return keys?.split('+').map((key) => SHOWN[key] ?? key) ?? [];
}
