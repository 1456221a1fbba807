/*
 * Checks that what is written in an editor, but not yet saved to its node, survives closed
 * canvases, failing requests and changes from elsewhere. `editBook` builds a small editor of pages
 * over the text of one note, one page to a line, and hands it to `keepDraft`, which keeps its
 * content as a draft beside the project. The tests write pages, wait until the draft is stored,
 * disturb something, and look at what the next editor offers. `disk.before` is the place where
 * requests are held up, and it is emptied after each test.
 */
import { html } from 'lit-html';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { changeFields } from '../../canvas/editing/history/fields';
import { keepDraft } from '../../canvas/editing/writing/drafts';
import { isNote, type NoteNode } from '../../canvas/kinds/note/note-node';
import { undo } from '../../canvas/stage/history/history';
import { nodeById } from '../../canvas/stage/node-list';
import type { ProjectRecord } from '../../contract/projects';
import { request } from '../../desktop/seam';
import { openDialog } from '../../shell/dialogs';
import { unsavedProjects } from '../../shell/lasting-work';
import { closeCanvas, openOnCanvas } from './loading';
import { saveCanvasNow, saveOpenProject } from './saving';
import { openDesigner } from './test-designer';
import { canvasOf } from './test-storage';

const disk = await openDesigner();
document.body.style.opacity = '1';

/** Longer than any form. */
const LONG = '客厅以暖木色为主。'.repeat(10_000);

let villa: ProjectRecord;
let flat: ProjectRecord;

// Both projects hold a note with the same id, so a draft that went by the node alone would turn up
// in the wrong project.
beforeEach(async () => {
  const book = canvasOf([{ id: 'book', type: 'note', x: 0, y: 0, text: '封面' }]);
  [villa, flat] = [await disk.project('别墅', book), await disk.project('公寓', book)];
  await openOnCanvas(villa);
});

afterEach(() => {
  disk.before = () => {};
});

/**
 * Looked up afresh at each call, since the node may be another object once the project was opened
 * again.
 */
const book = () => nodeById('book') as NoteNode;
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
const isAsked = (title: string) =>
  vi.waitFor(() => expect(page.getByRole('dialog', { name: title }).query()).not.toBeNull());
const kept = ({ path }: ProjectRecord) => request('draft:read', { projectPath: path, nodeId: 'book' });

/**
 * Drafts are stored some time after a change. Whoever wants to disturb things afterwards waits
 * here first, or there would be no draft to come back to.
 */
const isKept = (text: string) =>
  vi.waitFor(async () => expect((await kept(villa))?.includes(text)).toBe(true), { timeout: 5000 });
/** Such requests do not get through for now. */
const holdUp = (requests: RegExp) => {
  // Holds until `disk.before` is set again, by `comeBack` or after the test. For other names the
  // answer is false and nothing is rejected.
  disk.before = (name) => requests.test(name) && Promise.reject(new Error('网络磁盘没有回应'));
};
const comeBack = async () => {
  // Closed while requests are still held up, so that whatever is sent on closing does not get
  // through either. After that the disk answers again.
  closeCanvas();
  disk.before = () => {};
  await openOnCanvas(villa);
};

/** An editor of pages, as it could stand in any feature. */
function editBook() {
  const editor = {
    pages: book().vdText.split('\n'),
    isOpen: true,
    // These three do nothing until `keepDraft` calls back and real ones take their place.
    write: (_text: string) => {},
    save: () => {},
    leave: () => {},
  };
  keepDraft(book(), ({ changed, save, leave }) => {
    const dialog = openDialog({ label: '画册', content: html``, onEscape: leave });
    Object.assign(editor, { save, leave });
    editor.write = (text) => {
      editor.pages.push(text);
      // Called after the page was added, so that whoever reads `content` in answer to it finds the
      // new page.
      changed();
    };
    // `content` is what is being written and `held` what the node has now. From the two it can be
    // told whether there is anything to lose. `read` makes pages of a stored draft, none if it is
    // not a list, and `take` puts pages into the editor.
    return {
      content: () => editor.pages,
      held: () => book().vdText.split('\n'),
      read: (stored) => (Array.isArray(stored) ? stored.map(String) : []),
      take: (pages) => Object.assign(editor, { pages }),
      save() {
        const node = nodeById('book');
        // The node is looked up by its id at the time of saving; if it is gone or no note, nothing
        // is written.
        if (isNote(node)) changeFields(node, { vdText: editor.pages.join('\n') }, '画册已更新');
      },
      close() {
        editor.isOpen = false;
        dialog.close();
      },
    };
  });
  return editor;
}

test('hours of work in an editor outlast its page, are offered again there only, and reach the node', async () => {
  const first = editBook();
  expect(unsavedProjects()).toEqual([]);
  first.write(LONG);
  expect(unsavedProjects()).toEqual([villa.name]);
  await vi.waitFor(async () => expect((await kept(villa))?.includes(LONG)).toBe(true), { timeout: 5000 });

  closeCanvas();
  expect(first.isOpen).toBe(false);
  await openOnCanvas(flat);
  editBook().leave();
  await openOnCanvas(villa);
  expect(book().vdText).toBe('封面');
  const second = editBook();
  await isAsked('继续上次的编辑？');
  await press('继续编辑');
  // The cover has 2 characters, the second page is the long text.
  await vi.waitFor(() => expect(second.pages.map(({ length }) => length)).toEqual([2, LONG.length]));

  // As before another project, and before the window closes.
  expect(await saveOpenProject()).toBe(true);
  // Saving the project also saves and closes the open editor. The text is then the cover with 2
  // characters, a line break, and the long page: 3 more than that page.
  expect([second.isOpen, unsavedProjects(), book().vdText.length]).toEqual([false, [], LONG.length + 3]);
  await saveCanvasNow();
  expect(JSON.stringify(await disk.read(villa)).includes(LONG)).toBe(true);
  // The draft has done its work once the text is on the disk, but it goes a little later, hence
  // the waiting.
  await vi.waitFor(async () => expect(await kept(villa)).toBeNull());
  await undo();
  expect(book().vdText).toBe('封面');
});

test('what another computer has saved comes into an open editor, beside what is being written there', async () => {
  const editor = editBook();
  const saveElsewhere = async (text: string) => {
    const state = await disk.read(villa);
    const nodes = state.nodes.map((record) => ({ ...record, text }));
    // Changes the stored project behind the page's back. The focus event that follows gives the
    // page its occasion to notice.
    await disk.replace(villa, { ...state, nodes });
    dispatchEvent(new Event('focus'));
    await vi.waitFor(() => expect(book().vdText).toBe(text), { timeout: 5000 });
  };
  // Untouched, it has nothing to say against that.
  await saveElsewhere('封面\n他们的');
  expect([editor.pages, unsavedProjects()]).toEqual([['封面', '他们的'], []]);
  editor.write('我的');
  await saveElsewhere('封面\n他们的\n又一页');
  // Both sides began with two pages. One was added here and one elsewhere, and the editor ends up
  // with both, its own first.
  expect([editor.isOpen, editor.pages]).toEqual([true, ['封面', '他们的', '我的', '又一页']]);
  editor.save();
  expect(book().vdText).toBe('封面\n他们的\n我的\n又一页');
});

test('closing asks when there is something to lose, and what is dropped does not come back', async () => {
  const editor = editBook();
  editor.write('第一页');
  // Without a stored draft, the check further down that it is gone would prove nothing.
  await vi.waitFor(async () => expect(await kept(villa)).not.toBeNull());
  editor.leave();
  await isAsked('保存这次编辑？');
  await press('继续编辑');
  expect(editor.isOpen).toBe(true);
  editor.leave();
  await press('不保存');
  await vi.waitFor(async () => expect([editor.isOpen, await kept(villa)]).toEqual([false, null]));
  expect(book().vdText).toBe('封面');

  const next = editBook();
  next.write('第二页');
  next.leave();
  await press('保存');
  expect([next.isOpen, book().vdText]).toEqual([false, '封面\n第二页']);
});

type Editor = ReturnType<typeof editBook>;

test.each<[what: string, steps: (first: Editor) => Promise<Editor>, pages: string[]]>([
  [
    'a crash before what was saved is on the disk, while more is being written',
    async (first) => {
      // The save reaches the node but not the disk, so after coming back the draft has to supply
      // the first two pages as well as the third.
      holdUp(/^canvas:save/);
      first.save();
      editBook().write('三');
      await isKept('三');
      await comeBack();
      return editBook();
    },
    ['封面', '一', '二', '三'],
  ],
  [
    'a project that is left while its disk takes no save, and saved when it is back',
    async (first) => {
      holdUp(/^canvas:save/);
      first.save();
      await isKept('二');
      await comeBack();
      // Writing the whole project must not do away with a draft that has not been taken up yet.
      await saveCanvasNow({ full: true });
      return editBook();
    },
    ['封面', '一', '二'],
  ],
  [
    'a crash, and a disk that does not answer as the editor is opened again',
    async () => {
      await isKept('二');
      await comeBack();
      // The old draft cannot be read while a new page is already being written. Once reading works
      // again, it must still be offered, and the new page must not have replaced it.
      holdUp(/^draft:read/);
      const editor = editBook();
      editor.write('三');
      await new Promise((resolve) => setTimeout(resolve, 100));
      disk.before = () => {};
      return editor;
    },
    ['封面', '一', '二', '三'],
  ],
])('all that was written outlasts %s', async (_, steps, pages) => {
  const first = editBook();
  first.write('一');
  first.write('二');
  const editor = await steps(first);
  await vi.waitFor(() => expect(page.getByRole('dialog', { name: '继续上次的编辑？' }).query()).not.toBeNull(), 5000);
  await press('继续编辑');
  // Sorted, because what counts is that no page is missing or doubled, not where the joined pages
  // stand.
  await vi.waitFor(() => expect(editor.pages.toSorted()).toEqual(pages.toSorted()));
});

test('an editor that is opened again at once has what was saved, and offers nothing older', async () => {
  const first = editBook();
  first.write('一');
  await isKept('一');
  // Set without a call of `changed`, so the stored draft still has the older page when the editor
  // is saved. That draft must not be offered to the next editor.
  first.pages = ['封面', '二'];
  first.save();
  await new Promise(requestAnimationFrame);
  const editor = editBook();
  // Whatever is asked is asked before this is written.
  editor.write('三');
  await isKept('三');
  expect([editor.pages, document.querySelector('[role=dialog][aria-label="继续上次的编辑？"]')]).toEqual([
    ['封面', '二', '三'],
    null,
  ]);
});
