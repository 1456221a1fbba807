import { registerCanvasMenu, registerNodeMenu } from '../../engine/menu/offers';
import { registerNodeKind } from '../../engine/node-kinds';
import { deleteEntry, sourceEntry } from '../menus/common-entries';
import { addNote, addNoteAtCenter } from './add-note';
import { noteKind } from './note-kind';

/** Lets the user write notes on the canvas. */
export function startNotes(): void {
  registerNodeKind(noteKind);
  // By key there is no point under the pointer.
  registerCanvasMenu((at) => [
    { place: 20, id: 'note', label: '新建便签', run: () => (at ? addNote(at) : addNoteAtCenter()) },
  ]);
  registerNodeMenu([noteKind.type], (note) => [sourceEntry(note, 10), deleteEntry(note, '删除这张卡')]);
}
