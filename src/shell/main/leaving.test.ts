/*
 * Plays quits, close questions and closed windows as sequences of events and checks whether the
 * application ends. The listeners are registered once and their flags outlive a case, so each case
 * must leave them cleared.
 */
import { app } from 'electron';
import { expect, test, vi } from 'vitest';
import { noteCloseQuestion, quitWithLastWindow } from './leaving';

const quit = vi.spyOn(app, 'quit').mockImplementation(() => {});
const steps = {
  quit: () => app.emit('before-quit', {}),
  asked: noteCloseQuestion,
  closed: () => app.emit('window-all-closed'),
};
quitWithLastWindow();

test.each<[string, Array<keyof typeof steps>, boolean]>([
  ['a quit', ['quit', 'asked', 'closed'], true],
  ['a quit that nobody is asked about', ['quit', 'closed'], true],
  ['a closed window', ['asked', 'closed'], false],
  ['a window closed after a quit that was taken back', ['quit', 'asked', 'asked', 'closed'], false],
  ['a quit after a closed window that was taken back', ['asked', 'quit', 'asked', 'closed'], true],
])('on macOS, %s: %o ends the application: %s', (_, wishes, ends) => {
  // Elsewhere than on macOS any last window ends the application, which would hide the flags.
  vi.stubGlobal('process', Object.create(process, { platform: { value: 'darwin' } }));
  quit.mockClear();
  for (const wish of wishes) steps[wish]();
  expect(quit).toHaveBeenCalledTimes(ends ? 1 : 0);
  vi.unstubAllGlobals();
  // As in a new process.
  noteCloseQuestion();
  // The first call moves a pending quit into the second flag, this one clears that too.
  noteCloseQuestion();
});
