import { clonePlain, isRecord, parseJSON } from '../../../contract/plain';
import { guarded } from '../../../shell/guarded';
import { registerCanvasSaver } from '../../../shell/lasting-work';
import { followMutations } from '../../stage/after-mutation';
import type { CanvasNode } from '../../stage/canvas-node';
import { followSaves } from '../../stage/into-project';
import { nodeIndex } from '../../stage/node-list';
import { type ProjectScope, requireProject } from '../../stage/project-scope';
import { say } from '../../stage/say';
import { draftFile } from './draft-file';
import { askToGoOn, askToKeep } from './draft-questions';
import { isSame, type Merge, merged } from './merged';

/** An editor in which the user works for long, on a copy of what a node holds. */
interface LargeEditor<Content> {
  /** All that is being edited, as it is now: plain, with pictures by the names of their files. */
  content(): Content;
  /** What the node holds of it now. As long as the user changes nothing, the editor has the same. */
  held(): Content;
  /** What a file says of such content: another version can have written it. */
  read(stored: unknown): Content;
  /** Goes on with this content: something has come for the node, or an earlier session has left it. */
  take(content: Content): void;
  /** How that comes together with the user's changes, where fields and items are not enough. */
  merge?: Merge<Content>;
  /** Writes what the user has changed onto the node, which is found by its id, as one undo step. */
  save(): void;
  /** Takes the editor off the page. */
  close(): void;
}

/** What an editor tells of the user's work in it. */
interface Draft {
  /** After each change. */
  changed(): void;
  /** Writes the content onto the node, and closes the editor. */
  save(): void;
  /** Closes the editor, and asks first when there is something to lose. */
  leave(): void;
}

interface OpenDraft {
  scope: ProjectScope;
  isChanged(): boolean;
  save(): void;
}

/** The newest changes are on the disk after so long, in milliseconds. */
const REST = 1500;

/** By the ids of their nodes. */
const drafts = new Map<string, OpenDraft>();

/** What nodes held before an editor wrote onto them, until that is on the disk: a crash would bring it back. */
const unsaved = new WeakMap<CanvasNode, unknown>();

/** What is being edited is not lost with the project or the window: it counts as unsaved. */
export function startDrafts(): void {
  const changed = () => [...drafts].flatMap(([id, draft]) => (nodeIndex.has(id) && draft.isChanged() ? [draft] : []));
  registerCanvasSaver({
    unsaved: () => changed().map(({ scope }) => scope.project.name),
    async save() {
      for (const draft of changed()) draft.save();
      return true;
    },
  });
}

/**
 * Opens an editor for a node. What comes for the node meanwhile, from a generator, a model or another computer, comes into the
 * editor, too, and the user's changes stay. These are kept on the disk until the node has them: after a crash, the editor
 * offers them again as it opens. One that is open for the node already stays.
 */
export function keepDraft<Content>(node: CanvasNode, open: (draft: Draft) => LargeEditor<Content>): void {
  const { vdId: id } = node;
  const scope = requireProject();
  if (!scope || drafts.has(id)) return;
  const closing = new AbortController();
  const { signal: closed } = closing;
  const file = draftFile(scope.project.path, id);

  const close = () => {
    drafts.delete(id);
    closing.abort();
    unfollow();
    editor.close();
  };
  const save = () => {
    if (nodeIndex.has(id)) {
      unsaved.set(node, startOfDraft());
      editor.save();
      void keep(editor.held());
      onceSaved(scope, () => {
        unsaved.delete(node);
        if (!drafts.has(id)) void write(null);
      });
    } else {
      void keep();
      say('节点已不在画布上，这次编辑已为你保留。撤销删除后再打开它，可以继续', true);
    }
    close();
  };
  const leave = async () => {
    const answer = isChanged() ? await askToKeep(closed) : 'drop';
    if (answer === 'save') save();
    if (answer !== 'drop') return;
    void keep(editor.held());
    close();
  };
  const changed = everySoOften(() => keep(), closed);
  const editor = open({ changed, save, leave: () => void guarded(leave) });

  const { merge = merged } = editor;
  /** What the node held when the editor has last taken that over. */
  let before = clonePlain(editor.held());
  const isChanged = () => !isSame(editor.content(), editor.held());
  const startOfDraft = () => unsaved.get(node) ?? before;
  /** What a crash would take of this content. */
  const draftOf = (content: Content) => {
    const start = startOfDraft();
    return isSame(content, start) ? null : JSON.stringify({ before: start, content });
  };
  const unfollow = followMutations('overlays', () => {
    const held = editor.held();
    if (!nodeIndex.has(id) || isSame(held, before)) return;
    const mine = editor.content();
    const next = tellingOfClash((clash) => merge(before, mine, held, clash));
    before = clonePlain(held);
    if (!isSame(next, mine)) editor.take(next);
    void changed();
  });
  drafts.set(id, { scope, isChanged, save });

  /** Answers whether the file is free for what is being edited now; undefined while that cannot be known. */
  const offerEarlier = async () => {
    const text = await file.read();
    if (text === undefined) return undefined;
    const left = parseJSON(text);
    if (!isRecord(left)) return true;
    // Earlier versions have kept what was edited, and not what the node held before.
    const { before: start = editor.held(), content = left } = left;
    // What has been typed since the editor was opened is newer.
    const goOn = (clash?: () => void) => {
      const held = editor.held();
      return merge(held, editor.content(), merge(editor.read(start), editor.read(content), held, clash), clash);
    };
    // The node has it already when it was saved a moment ago, or a crash has come between its save and the end of the draft.
    const isOnNode = isSame(goOn(), editor.content());
    const answer = isOnNode ? 'drop' : closed.aborted ? null : await askToGoOn(closed);
    if (answer === 'drop') await file.write(draftOf(editor.held()));
    if (answer === 'go on') editor.take(tellingOfClash(goOn));
    return answer !== null;
  };
  // Nothing takes the place of what an earlier session has left before the user has decided about that.
  let isFree = offerEarlier();
  const write = async (kept: string | null) => {
    const asked = isFree;
    if ((await asked) === undefined && isFree === asked) isFree = offerEarlier();
    if (await isFree) await file.write(kept);
  };
  const keep = (content = editor.content()) => write(draftOf(content));
  const leaveWithProject = () => {
    void keep();
    close();
  };
  scope.showing.addEventListener('abort', leaveWithProject, { signal: closed });
}

function tellingOfClash<Content>(merge: (clash: () => void) => Content): Content {
  let isClash = false;
  const content = merge(() => {
    isClash = true;
  });
  if (isClash) say('这里改过的内容，别处也改了。保存后以这里的为准，撤销可找回别处的', true);
  return content;
}

/** Answers the function that has `run` follow, never twice at once: after each letter would be too often. */
function everySoOften(run: () => Promise<unknown>, ended: AbortSignal): () => void {
  let isDue = false;
  let isRunning = false;
  return async () => {
    isDue = true;
    if (isRunning) return;
    isRunning = true;
    while (isDue && !ended.aborted) {
      await new Promise((resolve) => setTimeout(resolve, REST));
      isDue = false;
      if (!ended.aborted) await run();
    }
    isRunning = false;
  };
}

/** Not when the project leaves unsaved, and comes back as it was. */
function onceSaved(scope: ProjectScope, run: () => void): void {
  const { showing } = scope;
  const unfollow = followSaves((saved) => {
    if (saved !== scope) return;
    unfollow();
    if (!showing.aborted) run();
  });
}
