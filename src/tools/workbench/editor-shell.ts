import './editor-shell.css';
import { html, type TemplateResult } from 'lit-html';
import { pictureName } from '../../canvas/kinds/image/image-node';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { mediaNodeSizeForOutput } from '../../canvas/stage/media/outputs';
import { askAppConfirm, closeButton, openDialog } from '../../shell/dialogs';
import { guarded } from '../../shell/guarded';
import type { Command } from '../../shell/keys/commands';
import { beginWork } from '../../shell/lasting-work';

/** What an editor shows around what is edited. */
interface Editor {
  title: string;
  /** Whose picture it is, or what else there is to say beside the title. */
  source: CanvasNode | string;
  tools(): TemplateResult;
  footer(): TemplateResult;
  /** What would be lost with the editor now, as a sentence, or nothing: neither it nor the window closes without a question then. */
  lost?(): string;
  /** Sees to all of that in its place, and closes the editor in the end. */
  leave?(): void;
  closed?(): void;
  /** What can be done by key. */
  commands?: readonly Command[];
}

interface EditorShell {
  mask: HTMLElement;
  /** For what is edited, and all that is done with it. */
  stage: HTMLElement;
  /** The tools or the footer have something else to say. */
  update(): void;
  close(): void;
}

/** Fills the window with an editor. It is left by its cross, or by a press beside it, and never by a key. */
export function makeEditor({ title, source, tools, footer, commands, closed, ...given }: Editor): EditorShell {
  const about = typeof source === 'string' ? source : aboutPicture(source);
  const lost = () => (given.leave ? '' : (given.lost?.() ?? ''));
  const leave = async () => {
    const message = lost();
    if (given.leave) given.leave();
    else if (!message || (await askAppConfirm({ title: `关闭${title}？`, message, confirmLabel: '关闭' }))) close();
  };
  const content = () => html`
    <header>
      <h2>${title}</h2>
      <span>${about}</span>
      ${closeButton(() => guarded(leave))}
    </header>
    <div class="editor-tools">${tools()}</div>
    <div class="editor-stage"></div>
    <footer>${footer()}</footer>
  `;
  const dialog = openDialog({ content: content(), onBackdrop: () => void guarded(leave), commands });
  const { element: mask } = dialog;
  mask.classList.add('editor-shell');
  const stage = mask.querySelector<HTMLElement>('.editor-stage');
  if (!stage) throw new Error('the editor has no stage');
  let isOpen = true;
  const end = beginWork({
    scope: null,
    get lost() {
      return lost();
    },
  });

  function close(): void {
    if (!isOpen) return;
    isOpen = false;
    end();
    try {
      closed?.();
    } finally {
      dialog.close();
    }
  }
  return { mask, stage, update: () => dialog.update(content()), close };
}

function aboutPicture(source: CanvasNode): string {
  const { w, h } = mediaNodeSizeForOutput(source);
  return `${pictureName(source) || '图片'}${w ? ` · ${w}×${h}` : ''}`;
}
