import { parseJSON } from '../../../contract/plain';
import { guarded } from '../../../shell/guarded';
import { registerCanvasSaver } from '../../../shell/lasting-work';
import { followSaves } from '../../stage/delivery';
import type { CanvasNode } from '../../stage/node-kinds';
import { nodeIndex } from '../../stage/node-list';
import { type ProjectScope, requireProject } from '../../stage/project-scope';
import { say } from '../../stage/say';
import { type DraftFile, draftFile } from './draft-file';
import { askToGoOn, askToKeep } from './draft-questions';

/** An editor in which the user works for long, on a copy of what a node holds. */
interface LargeEditor {
  /** All that is being edited, as it is now: plain, with pictures by the names of their files. */
  content(): unknown;
  /** What the node holds of it now. Without it, that is what the editor was opened with. */
  held?(): unknown;
  /** Goes on with the content that an earlier session has left. As in any file, another version can have written it. */
  resume(content: unknown): void;
  /** Writes the content onto the node, which is found by its id, as one undo step. */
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
 * Opens an editor for a node, and keeps on the disk what is being edited there until the node has it. After a crash, the
 * editor offers it again as it opens. One that is open for the node already stays.
 */
export function keepDraft({ vdId: id }: CanvasNode, open: (draft: Draft) => LargeEditor): void {
  const scope = requireProject();
  if (!scope || drafts.has(id)) return;
  const closing = new AbortController();
  const { signal: closed } = closing;
  const file = draftFile(scope.project.path, id);

  const close = () => {
    drafts.delete(id);
    closing.abort();
    editor.close();
  };
  const save = () => {
    if (nodeIndex.has(id)) {
      editor.save();
      // Before that, a crash would take it from the node.
      onceSaved(scope, () => drafts.has(id) || write(null));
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
    void write(null);
    close();
  };
  const changed = everySoOften(() => keep(), closed);
  const editor = open({ changed, save, leave: () => void guarded(leave) });

  const text = () => JSON.stringify(editor.content());
  const before = text();
  const isChanged = () => text() !== (editor.held ? JSON.stringify(editor.held()) : before);
  drafts.set(id, { scope, isChanged, save });
  // Nothing takes the place of what an earlier session has left before the user has decided about that.
  const isFree = offerEarlier(file, editor, before, closed);
  const write = async (kept: string | null) => {
    if (await isFree) await file.write(kept);
  };
  const keep = () => write(isChanged() ? text() : null);
  const leaveWithProject = () => {
    void keep();
    close();
  };
  scope.showing.addEventListener('abort', leaveWithProject, { signal: closed });
}

/** Answers whether the file is free for what is being edited now. */
async function offerEarlier(
  file: DraftFile,
  editor: LargeEditor,
  before: string,
  closed: AbortSignal,
): Promise<boolean> {
  const earlier = await file.read();
  const content = parseJSON(earlier);
  if (content === null) return true;
  // The node has it already when a crash has come between its save and the end of the draft.
  const isOnNode = earlier === before;
  const answer = isOnNode ? 'drop' : closed.aborted ? null : await askToGoOn(closed);
  if (answer === 'drop') await file.write(null);
  if (answer === 'go on') editor.resume(content);
  return answer !== null;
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

function onceSaved(scope: ProjectScope, run: () => unknown): void {
  const unfollow = followSaves((saved) => {
    if (saved !== scope) return;
    unfollow();
    run();
  });
}
