/*
 * Plays a crash by putting an earlier state back into `localStorage`, and checks that restoring
 * merges it with the main process's copy, which `kept` stands for here.
 */
import { expect, test } from 'vitest';
import { openTestNodes } from '../../canvas/test-nodes';
import { conversationsOf, restoreConversations, storeConversation } from './stored-conversations';

const answers = openTestNodes();
let kept = '';
window.desktop.tell = (name, payload) => {
  if (name === 'conversations:keep') kept = String(payload);
};
answers['conversations:kept'] = () => kept;

test('what a crash has taken from the page’s storage is there again, beside what was said since', async () => {
  // More texts give a later `updatedAt`, so the longer state of `one` wins even within the same
  // millisecond.
  const talk = (id: string, ...texts: string[]) => ({
    id,
    startedAt: 1,
    updatedAt: Date.now() + texts.length,
    title: id,
    projectPath: '',
    messages: texts.map((text) => ({ role: 'user' as const, text, at: 1 })),
  });
  storeConversation(talk('one', '渲染'));
  const early = localStorage.getItem('vd_copilot_conversations_v1') ?? '';
  storeConversation(talk('one', '渲染', '哪张更好？', '第二张'));
  storeConversation(talk('two', '你好', '在吗'));
  const before = kept;
  localStorage.setItem('vd_copilot_conversations_v1', early);
  storeConversation(talk('three', '新的一天'));
  // Storing `three` has overwritten `kept` with a list without `two`, so the fuller copy is put
  // back.
  kept = before;
  await restoreConversations();
  const all = conversationsOf(undefined).map(({ id, messages }) => [id, messages.length]);
  expect(Object.fromEntries(all)).toEqual({ one: 3, two: 2, three: 1 });
});
