import './mark-editor.css';
import { html, nothing, type TemplateResult } from 'lit-html';
import { choiceButtons, slider } from '../../../canvas/editing/controls/fields';
import { activeMediaNode } from '../../../canvas/editing/selection/selected-media';
import { keepDraft } from '../../../canvas/editing/writing/drafts';
import { isSame } from '../../../canvas/editing/writing/merged';
import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import { mediaOutputDataURL, takeOriginal } from '../../../canvas/stage/media/outputs';
import { loadDataURLImage } from '../../../canvas/stage/media/pictures';
import { nodeById, nodeNow } from '../../../canvas/stage/node-list';
import { type ProjectScope, requireProject } from '../../../canvas/stage/project-scope';
import { say } from '../../../canvas/stage/say';
import { asRecord, failureText } from '../../../contract/plain';
import { changeDrawing } from '../../drawing/drawing';
import { MARK_RED } from '../../drawing/paint-ops';
import { ontoCopies, type StoredOp, storedOps } from '../../drawing/shapes';
import { makeEditor } from '../../workbench/editor-shell';
import { isMarkNode, type MarkNode } from '../cameras';
import { MARK_PENS, markDrawing } from '../mark-tool';
import { type Ink, marksAsSeen, openMarkSheet } from './mark-sheet';
import { addMarkedCopy } from './marked-copy';

/** The most pixels on the longer side of what is drawn on. */
const EDGE = 2048;

/** A picture that the user marks. */
interface Marked {
  scope: ProjectScope;
  source: CanvasNode;
  /** How high its place is on its card; 0 without one. */
  previewHeight: number;
}

/** Where the marks belong, beside the pictures that are saved with them. */
interface Home {
  changed(): void;
  /** Takes the marks, and closes the editor. */
  keep(): void;
  leave(): void;
}

/** Opens the selected picture, to be saved with what is marked on it. */
export async function openMarkup(): Promise<void> {
  const [source, scope] = [activeMediaNode(), requireProject()];
  if (!source) say('请先选中一张图片或变体卡', true);
  else if (scope) await showMarkup({ scope, source, previewHeight: 0 }, []).loaded;
}

/** Opens the picture that a card shows, with its marks, which go back onto the card. */
export function openMarkEditor(card: MarkNode, source: CanvasNode): void {
  const scope = requireProject();
  if (!scope) return;
  const { vdId: id, vdPreviewHeight: previewHeight } = card;
  const { vdId: sourceId } = source;
  const begun = markDrawing.read(card);
  const write = (ops: readonly StoredOp[], place: string) => {
    const live = nodeById(id);
    if (isMarkNode(live)) changeDrawing(live, markDrawing, () => [...ops], place);
  };
  const held = () => ({ [sourceId]: [], ...drawingsOf(nodeNow(card)) });
  keepDraft<Drawings>(card, ({ changed, save, leave }) => {
    const markup = showMarkup({ scope, source, previewHeight }, begun, { changed, keep: save, leave });
    return {
      content: () => ({ ...held(), [sourceId]: markup.ops() }),
      held,
      read(stored) {
        const found = asRecord(stored);
        // Earlier versions have kept what was drawn on one picture.
        const drawings = typeof found.sourceId === 'string' ? { ...held(), [found.sourceId]: found.ops } : found;
        return Object.fromEntries(Object.entries(drawings).map(([id, ops]) => [id, storedOps(ops)]));
      },
      take({ [sourceId]: ops = [], ...others }) {
        markup.take(ops);
        // Another of the card's pictures was open when they were drawn.
        for (const [id, left] of Object.entries(others)) if (!isSame(left, held()[id])) write(left, id);
      },
      save() {
        if (!isSame(markup.ops(), held()[sourceId])) write(markup.ops(), sourceId);
      },
      close: markup.close,
    };
  });
}

/** What is drawn on the pictures of a card, by their nodes. */
type Drawings = Record<string, readonly StoredOp[]>;

function drawingsOf({ vdMarkCameras, vdMarksKept }: MarkNode): Drawings {
  return Object.fromEntries([...vdMarkCameras, ...vdMarksKept].map(({ sourceId, ops }) => [sourceId, ops]));
}

function showMarkup({ scope, source, previewHeight }: Marked, begun: readonly StoredOp[], home?: Home) {
  // The node can show another picture before the user has done: what he marks is the one that he has opened.
  const [read, ontoCopy] = [takeOriginal(source), ontoCopies(source)];
  let isOpen = true;
  let ops = begun;
  /** What has been cleared, until it is taken back. */
  let cleared: readonly StoredOp[] = [];
  let ink: Ink = { type: 'pen', color: MARK_RED, size: 6 };
  let isSaving = false;
  /** Undefined until it is there. */
  let picture: HTMLImageElement | undefined;
  let sheet: ReturnType<typeof openMarkSheet> | undefined;

  const shell = makeEditor({
    title: '标记图片',
    source,
    tools: () => html`
      ${inkTools(ink, choose)}
      <span class="editor-gap"></span>
      <button class="button" type="button" ?disabled=${!canUndo()} @click=${undo}>撤销</button>
      <button class="button" type="button" ?disabled=${!ops.length} @click=${clear}>清空</button>
    `,
    footer: () => html`
      <span>${home ? '标记会写回标记卡，生成时统一为红色；也可以另存为一张新图片，原图不变。' : '标记完成后会另存为一张新图片，原图不变。'}</span>
      <span class="editor-gap"></span>
      <button class="button ${home ? '' : 'primary'}" type="button" ?disabled=${isSaving || !picture} @click=${saveCopy}>
        ${isSaving ? '保存中…' : '保存标记图'}
      </button>
      ${home ? html`<button class="button primary" type="button" @click=${home.keep}>完成</button>` : nothing}
    `,
    commands: [{ id: 'undo-mark', label: '撤销', keys: ['Ctrl+Z'], when: canUndo, run: undo }],
    leave: home?.leave,
    // What is being saved comes onto the canvas all the same.
    lost: () => (isSaving || !ops.length ? '' : '画好的标记不会保留。'),
    closed: () => {
      isOpen = false;
    },
  });
  const loaded = load();

  async function load(): Promise<void> {
    shell.stage.textContent = '正在载入图片…';
    try {
      picture = await loadDataURLImage(await mediaOutputDataURL(source, EDGE));
      shell.stage.textContent = '';
      sheet = openMarkSheet(shell.stage, {
        picture,
        ontoCopy,
        previewHeight,
        ink: () => ink,
        take: (op) => take([...ops, op]),
      });
      sheet.show(ops);
      shell.update();
    } catch (failure) {
      say(failureText(failure), true);
      (home?.leave ?? shell.close)();
    }
  }

  function choose(chosen: Partial<Ink>): void {
    ink = { ...ink, ...chosen };
    shell.update();
  }

  function take(next: readonly StoredOp[]): void {
    ops = next;
    sheet?.show(ops);
    shell.update();
    home?.changed();
  }

  function canUndo(): boolean {
    return ops.length > 0 || cleared.length > 0;
  }

  function undo(): void {
    const back = ops.length ? ops.slice(0, -1) : cleared;
    if (!ops.length) cleared = [];
    take(back);
  }

  function clear(): void {
    cleared = ops;
    take([]);
  }

  async function saveCopy(): Promise<void> {
    if (!picture || isSaving) return;
    isSaving = true;
    shell.update();
    try {
      await addMarkedCopy({ scope, source, read, previewHeight }, marksAsSeen(ops, ontoCopy, picture));
      if (isOpen) (home?.keep ?? shell.close)();
    } catch (failure) {
      say(`保存标记图失败：${failureText(failure)}`, true);
    }
    isSaving = false;
    if (isOpen) shell.update();
  }

  return { loaded, ops: () => ops, take, close: shell.close };
}

function inkTools({ type, color, size }: Ink, choose: (chosen: Partial<Ink>) => void): TemplateResult {
  return html`
    ${choiceButtons({
      name: '选择工具',
      look: 'segments',
      buttons: MARK_PENS.map(([id, name]) => ({ id, name })),
      value: type,
      choose: (id) => choose({ type: MARK_PENS.find(([pen]) => pen === id)?.[0] ?? 'pen' }),
    })}
    <input
      type="color"
      title="颜色"
      aria-label="颜色"
      .value=${color}
      @input=${({ currentTarget }: Event) => {
        if (currentTarget instanceof HTMLInputElement) choose({ color: currentTarget.value });
      }}
    />
    ${slider({
      name: '粗细',
      value: size,
      range: { least: 2, most: 28 },
      shown: String(size),
      move: (wider) => choose({ size: wider }),
    })}
  `;
}
