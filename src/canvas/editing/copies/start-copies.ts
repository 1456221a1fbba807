import { html } from 'lit-html';
import { onEnter } from '../../../shell/entering';
import { registerCommand } from '../../../shell/keys/commands';
import { keyCaps } from '../../../shell/keys/key-text';
import { registerShortcut } from '../../../shell/settings/shortcuts';
import {
  copySelectedImages,
  forgetCopies,
  hasCopiedImages,
  hasSelectedImages,
  pasteLastCopied,
} from '../../kinds/image/image-clipboard';
import { registerCanvasMenu } from '../../stage/menu/offers';
import { duplicateSelection } from './duplicate';

/** Lets the user copy nodes with Ctrl+D, and pictures with Ctrl+C and Ctrl+V, also into another project. */
export function startCopies(): void {
  onEnter(forgetCopies);
  registerCommand({ id: 'duplicate', label: '快速复制节点', keys: ['Ctrl+D'], once: true, run: duplicateSelection });
  registerCommand({ id: 'copy', label: '复制', keys: ['Ctrl+C'], when: hasSelectedImages, run: copySelectedImages });
  registerCanvasMenu((at) => [
    { section: 'add', id: 'paste', label: '粘贴剪贴板图片', run: () => pasteLastCopied(at) },
  ]);
  // Without copies of its own, the canvas leaves the key to the page, whose paste event brings the system's clipboard.
  registerCommand({
    id: 'paste',
    label: '粘贴',
    keys: ['Ctrl+V'],
    when: hasCopiedImages,
    once: true,
    run: () => pasteLastCopied(),
  });
  registerShortcut({
    section: 'editing',
    before: 'undo',
    action: '复制 / 粘贴',
    keys: html`${keyCaps('copy')} / ${keyCaps('paste')}`,
  });
  registerShortcut({ command: 'duplicate', section: 'editing', before: 'undo' });
}
