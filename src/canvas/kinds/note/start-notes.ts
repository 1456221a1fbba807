import { deleteEntry, sourceEntry } from '../../editing/menus/common-entries';
import { select } from '../../editing/selection/selection';
import { type NodeEntry, registerCanvasMenu, registerNodeMenu } from '../../stage/menu/menu-offers';
import { registerNodeKind } from '../../stage/node-kinds';
import { addNote, addNoteAtCenter } from './add-note';
import { switchNoteStatus, tickTask } from './note-changes';
import { noteKind } from './note-kind';
import { isNote, type NoteNode, shownTasks } from './note-node';

/** Lets the user write notes on the canvas. */
export function startNotes(): void {
  registerNodeKind(noteKind);
  // By key there is no point under the pointer, and no other way to select the note and write on it.
  const addByKey = async () => select(await addNoteAtCenter());
  registerCanvasMenu((at) => [
    { section: 'create', id: 'note', label: '新建便签', run: at ? () => addNote(at) : addByKey },
  ]);
  registerNodeMenu([noteKind.type], (note) => [
    sourceEntry(note),
    ...(isNote(note) ? controlEntries(note) : []),
    deleteEntry(note, '删除这张卡'),
  ]);
}

/** What else only a press on the card does. */
function controlEntries(note: NoteNode): NodeEntry[] {
  const { vdNoteKind, vdNoteStatus, vdNoteTodoDone } = note;
  if (vdNoteKind === 'feedback') {
    const label = vdNoteStatus === 'done' ? '恢复待处理' : '标记为已处理';
    return [{ section: 'content', id: 'status', icon: 'check', label, run: () => switchNoteStatus(note) }];
  }
  if (vdNoteKind !== 'todo') return [];
  return shownTasks(note).map((text, line) => ({
    section: 'content',
    id: 'task',
    icon: 'check',
    label: `${vdNoteTodoDone[line] ? '恢复' : '完成'}：${text}`,
    run: () => tickTask(note, line),
  }));
}
