import { html } from 'lit-html';
import { onEnter } from '../../../shell/entering';
import { registerCommand } from '../../../shell/keys/commands';
import { keyCaps } from '../../../shell/keys/key-text';
import { registerShortcut } from '../../../shell/settings/shortcuts';
import { registerCanvasMenu } from '../../stage/menu/menu-offers';
import {
  copySelectedImages,
  forgetCopies,
  hasCopiedImages,
  hasNodesToCopy,
  noteOtherCopy,
  pasteLastCopied,
} from './image-clipboard';

/** Lets the user copy pictures, also into another project. */
export function startImageClipboard(): void {
  onEnter(forgetCopies);
  for (const event of ['blur', 'copy', 'cut']) addEventListener(event, noteOtherCopy);
  // Of this key, which copies the screen, Windows tells the end only.
  addEventListener('keyup', ({ key }) => key === 'PrintScreen' && noteOtherCopy());
  registerCommand({ id: 'copy', label: '复制', keys: ['Ctrl+C'], when: hasNodesToCopy, run: copySelectedImages });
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
    before: 'duplicate',
    action: '复制 / 粘贴',
    keys: html`${keyCaps('copy')} / ${keyCaps('paste')}`,
  });
}
