/*
 * Drives the cards, dialogs and notes of the asking tools in a browser, against an engine whose
 * replies the tests supply. A test queues a reply, presses what a user would press, and then reads
 * the card's text, the request that was sent or the nodes on the canvas. Replies are used up in
 * the order in which they were queued, so each has to be queued before its question is asked.
 * Tests about leaving a project or restarting also look into the replies that the engine has kept,
 * or put some there themselves.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { clickOn, pointOf, textsOn } from '../../canvas/cards/test-cards';
import { showAddUpstreamNodeMenu } from '../../canvas/editing/connecting/add-node-menus';
import { changeFields } from '../../canvas/editing/history/fields';
import { graphInputNodeForPort } from '../../canvas/graph/connected';
import { removeEdges } from '../../canvas/graph/edge-changes';
import { connect } from '../../canvas/graph/open-graph';
import { isNote } from '../../canvas/kinds/note/note-node';
import { afterMutation } from '../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { clearScene } from '../../canvas/stage/clearing';
import { redo, undo } from '../../canvas/stage/history/history';
import { tellOfSave } from '../../canvas/stage/into-project';
import { loadDataURLImage } from '../../canvas/stage/media/pictures';
import { colorAt } from '../../canvas/stage/media/test-photographs';
import { nodeKind } from '../../canvas/stage/node-kinds';
import { canvasNodes, nodeById } from '../../canvas/stage/node-list';
import { projectScope } from '../../canvas/stage/project-scope';
import { setView } from '../../canvas/stage/view/view';
import { hands } from '../../canvas/test-hands';
import { openProject, pictureURL, putNode, toasts } from '../../canvas/test-nodes';
import type { ServiceCall, ServiceFailure } from '../../contract/services';
import { promptTextFromTool } from '../../generation/connected';
import { createTextToImageNode } from '../../generation/generator/create-generator';
import { createTextToImageFromPrompt } from '../../generation/generator/prompt-tools';
import { wordsOf } from '../../generation/runs/missing-input';
import { saveConfig } from '../../providers/engine-configs';
import { createToolNode } from '../create-tool';
import { openTestTools } from '../test-tools';
import { type AnswerNode, isAnswerNode } from './answer-node';
import { openChat } from './chat-dialog';
import { openReversePrompt } from './reverse-dialog';
import type { ChatMessage } from './vision-question';

const { engine, answers } = openTestTools();

// A test below empties both of these keys, so they are set anew before each one.
beforeEach(() => {
  saveConfig('openai', { apiKey: 'any', model: 'gpt-5' });
  // An engine for pictures is set up, too: it is not asked.
  saveConfig('custom', { apiKey: 'any', baseURL: 'https://own.example', model: 'flux-pro' });
});

/** What a model says next. */
function says(words: string, until: Promise<unknown> = Promise.resolve()): void {
  // A test that has to act while the model is still thinking passes a promise here and resolves it
  // itself.
  engine.fates.push(async () => {
    await until;
    const text = JSON.stringify({ choices: [{ message: { content: words } }] });
    return { ok: true, reply: { status: 200, type: 'application/json', text, pictures: [] } };
  });
}

async function photo(id = '客厅', width = 1200): Promise<CanvasNode> {
  // Upright in its file, it is seen lying on its side: blue on the left.
  const src = pictureURL(width, 2400, '#0000c0');
  // ow and oh are the measures of the file before it is turned: 1200 by 2400 by default, which is
  // seen as 2400 by 1200.
  return putNode({ id, type: 'image', x: -2000, y: 0, ow: width, oh: 2400, src, label: id, rotation: 90 });
}

async function card(kind: string, source?: CanvasNode): Promise<AnswerNode> {
  const made = createToolNode(kind, source ?? (await photo()), { at: { x: 0, y: 0 } });
  if (!isAnswerNode(made)) throw new Error('it answers');
  lookAt(made);
  return made;
}

/**
 * Moves the view by the negated position of the card, so that its corner comes to the origin and
 * its buttons can be pressed.
 */
const lookAt = (made: AnswerNode) => setView({ x: -made.x(), y: -made.y(), scale: 1 });

const bodyOf = (call?: ServiceCall) => call?.body as { model: string; messages: ChatMessage[] };
/** Before that, a press can be the second half of a double click. */
const aMoment = () => new Promise((resolve) => setTimeout(resolve, 600));
/**
 * Call this once the card is busy: one that has not begun lacks the busy text as well, and the
 * wait would end at once.
 */
const idle = (made: AnswerNode) => expect.poll(() => textsOn(made)).not.toContain('处理中…');

test('a picture is put into words by the vision model, once for a double click; a connected generator goes by them', async () => {
  says('暖光客厅，胡桃木地板');
  const made = await card('reverse');
  const button = pointOf(made, '分析图片');
  hands.click(button);
  // By now the same button cancels. The second half of a double click must neither do that nor ask
  // again.
  hands.click(button);
  expect(textsOn(made)).toContain('处理中…');
  await idle(made);
  expect(textsOn(made)).toContain('暖光客厅，胡桃木地板');
  expect([engine.calls.length, document.querySelector('.dialog-card')]).toEqual([1, null]);

  const { model, messages } = bodyOf(engine.calls[0]);
  expect([model, messages.map(({ role }) => role)]).toEqual(['gpt-5', ['system', 'user']]);
  // In a question with a picture the words are the first part and the picture is the second.
  const [, sent] = messages[1]?.content ?? [];
  const url = typeof sent === 'object' && 'image_url' in sent ? sent.image_url.url : '';
  const picture = await loadDataURLImage(url);
  // The picture is sent as it is seen, and smaller: 2400 by 1200 times 0.64 is 1536 by 768.
  expect([picture.width, picture.height, colorAt(picture, 0.5, 0.5)]).toEqual([1536, 768, 'b']);

  const generator = createTextToImageFromPrompt(made, { x: 800, y: 0 });
  says('冷光客厅');
  await aMoment();
  lookAt(made);
  clickOn(made, '分析图片');
  await idle(made);
  // The generator was made from the first answer, yet its own prompt has followed the second one
  // without a further step.
  expect([promptTextFromTool(made), generator?.vdPrompt]).toEqual(['冷光客厅', '冷光客厅']);
  expect(nodeKind('tool')?.write(made).result).toBe('冷光客厅');
  // putAnswer writes an answer as a single step, so one undo brings back the whole answer before
  // it.
  await undo();
  expect(promptTextFromTool(made)).toBe('暖光客厅，胡桃木地板');
});

test.each([
  ['typed words of a generator count again', '海边木屋', '海边木屋'],
  ['a generator without words keeps those of its tool', '', '冷光客厅'],
])('once a tool is taken off, %s', async (_, typed, left) => {
  const made = await card('reverse');
  const generator = createTextToImageNode({ x: 800, y: 0 }, undefined, { prompt: typed });
  if (!generator) throw new Error('there is no generator');
  connect({ from: made.vdId, to: generator.vdId, port: 'prompt' });
  for (const words of ['暖光客厅', '冷光客厅']) {
    changeFields(made, { vdToolResult: words });
    expect(wordsOf(generator)).toBe(words);
  }
  // Both answers are undone, while the connection, which was made before them, stays: a tool
  // without words leaves the typed ones in force.
  await undo();
  await undo();
  expect(wordsOf(generator)).toBe(typed);
  await redo();
  await redo();
  removeEdges(({ from }) => from === made.vdId);
  afterMutation();
  // The tool last said 冷光客厅. A generator with 海边木屋 of its own goes back to that; one with nothing
  // typed keeps 冷光客厅.
  expect(wordsOf(generator)).toBe(left);
  // What the tool has found meanwhile counts once it is connected again, and nothing older comes back after it.
  changeFields(made, { vdToolResult: '暖木书房' });
  connect({ from: made.vdId, to: generator.vdId, port: 'prompt' });
  afterMutation();
  expect(wordsOf(generator)).toBe('暖木书房');
  removeEdges(({ from }) => from === made.vdId);
  afterMutation();
  // Without typed words the generator keeps what it received last, 暖木书房, and not the 冷光客厅 that it
  // had kept after the first separation.
  expect(wordsOf(generator)).toBe(typed || '暖木书房');
  // Another tool that has no words yet takes nothing away.
  connect({ from: (await card('reverse')).vdId, to: generator.vdId, port: 'prompt' });
  afterMutation();
  expect(wordsOf(generator)).toBe(typed || '暖木书房');
});

test.each(['card', 'note'])(
  'what is undone while a model thinks can be redone once its %s has the answer',
  async (place) => {
    const picture = await photo();
    const made = place === 'card' ? await card('reverse', picture) : undefined;
    const answers = () => (made ? promptTextFromTool(made) : canvasNodes().find(isNote)?.vdText);
    // A promise runs its executor at once, so this already holds the real resolver when the
    // question is asked.
    let answer = () => {};
    says('暖光客厅', new Promise<void>((resolve) => (answer = resolve)));
    // This new label is the step that is undone while the model thinks.
    changeFields(picture, { vdLabel: '北卧' });
    if (made) clickOn(made, '分析图片');
    else openReversePrompt(picture);
    // The undo has to fall between question and answer: the call is awaited first, and the reply
    // is released after the undo.
    await vi.waitFor(() => expect(engine.calls.length).toBe(1));
    await undo();
    answer();
    await expect.poll(answers).toBe('暖光客厅');
    // The answer arrived after the undo. It must not clear what can be redone, and the redo must
    // not take the answer away.
    await redo();
    expect([picture.vdLabel, answers()]).toEqual(['北卧', '暖光客厅']);
    // Where the answer went into a note, a dialog is still open and would remain for the next
    // test.
    hands.press('Escape');
  },
);

// The second value is either what the model says or the name of a failure of the service. Words
// with a picture link arrive as a good reply, and it is checkedAnswer that refuses them.
test.each<[string, string | ServiceFailure, string]>([
  ['a picture instead of words', '好的 ![图](https://cdn.example/1.png)', '视觉模型返回了图片链接而不是提示词'],
  ['a service that is out of reach', 'unreachable', '无法连接视觉模型接口'],
  ['a model that thinks for too long', 'time-out', '120 秒内没有收到数据。问题已经送到，可能已计费'],
])('%s: the card says so and keeps its last answer', async (_, answer, reason) => {
  // The spy takes the place of the real clipboard, which a page may be refused, and records what
  // was copied.
  const copied = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  const made = await card('reverse');
  clickOn(made, '复制');
  expect(toasts().at(-1)).toBe('还没有可复制的提示词');
  says('暖光客厅');
  clickOn(made, '分析图片');
  await idle(made);

  if (answer === 'unreachable' || answer === 'time-out')
    engine.fates.push(async () => ({ ok: false, failure: answer, msg: '120 秒内没有收到数据' }));
  else says(answer);
  await aMoment();
  clickOn(made, '分析图片');
  await expect.poll(() => textsOn(made).join()).toContain(`请求失败：${reason}`);
  // The face shows the failure now, but copying still gives the last good answer.
  clickOn(made, '复制');
  await expect.poll(() => copied.mock.lastCall).toEqual(['暖光客厅']);
  expect(made.vdToolResult).toBe('暖光客厅');
  // Typing in the large view goes through typeAnswer, which empties vdFailedAnswer: the card shows
  // its words again instead of the reason.
  nodeKind('tool')?.open?.(made);
  await userEvent.type(field('提示词') as HTMLElement, '，俯视');
  button('关闭')?.click();
  expect(textsOn(made)).toContain('暖光客厅，俯视');
});

test('a generator gets a card that finds its words, also before there is a picture', async () => {
  const generator = createTextToImageNode({ x: 0, y: 0 });
  if (!generator) throw new Error('there is a project');
  showAddUpstreamNodeMenu(100, 100, generator, { x: -200, y: 100 });
  document.querySelector<HTMLElement>('#ctxmenu [data-up="reverse"]')?.click();
  const made = graphInputNodeForPort(generator, 'prompt');
  if (!isAnswerNode(made)) throw new Error('nothing is connected');
  // The x given to the menu becomes the right edge of the card, which so ends 200 to the left of
  // the generator. It has no picture yet, hence the empty source.
  expect([made.vdSourceId, made.x() + made.width()]).toEqual(['', -200]);
  connect({ from: (await photo()).vdId, to: made.vdId, port: 'image' });
  expect(made.vdSourceId).toBe('客厅');
  // One undo takes away the card that the menu made, even though a picture has been connected with
  // it since.
  await undo();
  expect(canvasNodes().some(isAnswerNode)).toBe(false);
});

test('a question is asked in the words of the user; blanks are none, and a cancelled one is not asked', async () => {
  const made = await card('chat');
  // Hides the helper of the same name further down: here the text area is found without its label.
  const field = () => document.querySelector<HTMLTextAreaElement>('.dialog-card textarea');
  const enter = (value: string, shiftKey = false) => {
    const now = field();
    if (!now) throw new Error('nothing is asked');
    now.value = value;
    now.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', shiftKey, bubbles: true, cancelable: true }));
  };
  clickOn(made, '快捷提问');
  await expect.poll(field).toBeTruthy();
  // Neither blanks with Enter nor a real question with Shift+Enter may send anything, so the
  // dialog is still there for Escape to cancel.
  enter(' \n ');
  enter('地板是什么材质', true);
  expect(field()).toBeTruthy();
  hands.press('Escape');
  await expect.poll(field).toBeNull();
  expect([engine.calls.length, textsOn(made).includes('处理中…')]).toEqual([0, false]);

  says('胡桃木');
  clickOn(made, '快捷提问');
  await expect.poll(field).toBeTruthy();
  enter(' 地板是什么材质 ');
  await expect.poll(() => made.vdToolResult).toBe('胡桃木');
  // The blanks around the question are cut off before it is sent.
  expect(bodyOf(engine.calls[0]).messages[1]?.content[0]).toEqual({ type: 'text', text: '地板是什么材质' });
});

test('an answer reaches its card when the project has been left, and after a crash', async () => {
  let answer = () => {};
  says('暖光客厅', new Promise<void>((resolve) => (answer = resolve)));
  const made = await card('reverse');
  // The record is taken before the question, so its result is empty: words that show up on a card
  // restored from it come from the kept reply.
  const record = nodeKind('tool')?.write(made);
  if (!record) throw new Error('it has a record');
  clickOn(made, '分析图片');
  await expect.poll(() => engine.calls.length).toBe(1);
  clearScene();
  openProject('茶室');
  // This card has the same id but lies in another project. Going by the id alone would overwrite
  // its words.
  const other = await putNode({ ...record, result: '别的' });
  answer();
  // The reply has to be kept before the first project is opened again, or there would be nothing
  // to hand out.
  await vi.waitFor(() => expect([...engine.kept.values()][0]?.reply).toBeTruthy());
  expect(promptTextFromTool(other)).toBe('别的');

  // The card is put on the canvas before the event is sent, because kept answers look for their
  // card after it.
  const comeBack = async () => {
    clearScene();
    openProject('别墅');
    await putNode(record);
    dispatchEvent(new Event('project-ready'));
  };
  await comeBack();
  await expect.poll(() => promptTextFromTool(nodeById(record.id))).toBe('暖光客厅');
  const scope = projectScope();
  // Once a save is reported the answer lies in the project, and the kept reply can go.
  if (scope) tellOfSave(scope);
  await vi.waitFor(() => expect(engine.kept.size).toBe(0));

  // What an application had asked that has ended lies on the disk.
  const text = JSON.stringify({ choices: [{ message: { content: '冷光客厅' } }] });
  // The note names the project and the place of the answer, which is enough to deliver it without
  // anything left in memory.
  const note = JSON.stringify({ projectId: '别墅', answer: { tool: 'reverse', nodeId: record.id } });
  engine.kept.set('earlier', { note, reply: { status: 200, type: 'application/json', text, pictures: [] } });
  await comeBack();
  await expect.poll(() => promptTextFromTool(nodeById(record.id))).toBe('冷光客厅');
});

test('what was asked in a project does not go to a backup of it, as long as the project itself is there', async () => {
  const record = nodeKind('tool')?.write(await card('reverse'));
  if (!record) throw new Error('it has a record');
  const text = JSON.stringify({ choices: [{ message: { content: '暖光客厅' } }] });
  const answer = { tool: 'reverse', nodeId: record.id };
  // A backup has the same project id as its original, so the note also names the folder in which
  // the question was asked.
  engine.kept.set('original', {
    note: JSON.stringify({ projectId: '别墅', folder: '/projects/原件', answer }),
    reply: { status: 200, type: 'application/json', text, pictures: [] },
  });
  const open = async (isOriginalThere: boolean) => {
    answers['project:isThere'] = () => isOriginalThere;
    clearScene();
    openProject('别墅');
    await putNode(record);
    dispatchEvent(new Event('project-ready'));
  };
  await open(true);
  // That nothing happens cannot be polled for; the pause gives a wrong delivery the time to show.
  await aMoment();
  // The card is still empty, and the reply is still kept for the original.
  expect([promptTextFromTool(nodeById(record.id)), engine.kept.size]).toEqual(['', 1]);
  await open(false);
  await expect.poll(() => promptTextFromTool(nodeById(record.id))).toBe('暖光客厅');
});

/**
 * Tests further up use this and the next helper as well, which works because their bodies run
 * after the whole module has been evaluated.
 */
const field = (label: string) => document.querySelector<HTMLTextAreaElement>(`.dialog-card [aria-label="${label}"]`);
const button = (label: string) =>
  [...document.querySelectorAll<HTMLElement>('.dialog-card button')].find(
    (each) => each.ariaLabel === label || each.textContent?.trim() === label,
  );

test('the large view of a card shows its words without asking anew; others, asked for there, are the card’s', async () => {
  says('暖光客厅');
  const made = await card('reverse');
  clickOn(made, '分析图片');
  await idle(made);
  nodeKind('tool')?.open?.(made);
  expect([field('提示词')?.value, engine.calls.length]).toEqual(['暖光客厅', 1]);
  says('冷光客厅');
  button('重新分析')?.click();
  await expect.poll(() => field('提示词')?.value).toBe('冷光客厅');
  // There is a card for these words, so no note is made beside the picture.
  expect([promptTextFromTool(made), canvasNodes().filter(isNote)]).toEqual(['冷光客厅', []]);
  // What the user makes of them is theirs, too.
  const words = field('提示词');
  // Setting the value from a script sends no event, so the dialog learns of it by the one that
  // follows.
  if (words) words.value = '冷光客厅，俯视';
  words?.dispatchEvent(new InputEvent('input'));
  // The window can be closed over it.
  expect(promptTextFromTool(made)).toBe('冷光客厅，俯视');
  button('关闭')?.click();
  // This takes back what was typed and not the answer under it, since the two are separate steps.
  await undo();
  expect(promptTextFromTool(made)).toBe('冷光客厅');

  // Without a card, they come into a note, which shows them again.
  const other = await photo('卧室');
  says('暖光卧室');
  openReversePrompt(other);
  await expect.poll(() => canvasNodes().filter(isNote)[0]?.vdText).toBe('暖光卧室');
  button('关闭')?.click();
  const [note] = canvasNodes().filter(isNote);
  if (note) nodeKind('note')?.open?.(note);
  // Three calls in all: two for the card and one for 卧室. Opening the note has added none.
  expect([field('提示词')?.value, engine.calls.length]).toEqual(['暖光卧室', 3]);
  button('关闭')?.click();
});

test('a long answer on a card, or in a note, is read to its end in the conversation, which goes on from it', async () => {
  openProject('书房');
  const source = await photo();
  // Six characters 200 times make 1200, far more than the face of a card can show.
  const long = '胡桃木地板，'.repeat(200);
  const record = { id: 'card', type: 'tool', toolKind: 'chat', source: source.vdId, x: 0, y: 0, result: long };
  const made = await putNode(record);
  nodeKind('tool')?.open?.(made);
  const turns = () => [...document.querySelectorAll('.chat-turns section')].map((turn) => turn.textContent?.trim());
  // The answer stands there as a turn with an empty question, so the text of its section is the
  // answer alone.
  expect(turns()).toEqual([long]);
  const input = field('问题');
  if (input) input.value = '换成橡木呢';
  input?.dispatchEvent(new InputEvent('input'));
  says('可以');
  button('发送')?.click();
  await expect.poll(() => canvasNodes().find(isNote)?.vdText).toBe('可以');
  // The answer from the card joins the conversation as a finished turn. It has no question of its
  // own, so messagesFor puts a general one before it: that is the first user message.
  expect(bodyOf(engine.calls[0]).messages.map(({ role }) => role)).toEqual(['system', 'user', 'assistant', 'user']);
  button('关闭')?.click();

  // After a restart, and without any engine.
  const note = canvasNodes().find(isNote);
  const stored = note && nodeKind('note')?.write(note);
  saveConfig('openai', { apiKey: '' });
  saveConfig('custom', { apiKey: '' });
  clearScene();
  openProject('茶室');
  const again = stored && (await putNode(stored));
  if (again) nodeKind('note')?.open?.(again);
  // A conversation belongs to the scope of its project. In this new one, the words stored with the
  // note are all there is to show.
  expect(turns()).toEqual(['可以']);
  button('关闭')?.click();
  openChat(null);
  expect(toasts().at(-1)).toContain('配置至少一个 API Key');
  // This engine has a key but is not in TALKING, so the notice changes from a missing key to
  // engines that cannot talk.
  saveConfig('volc', { apiKey: 'any' });
  openChat(null);
  expect(toasts().at(-1)).toContain('只能生图，不能对话');
});

test('a conversation goes on from one picture to the next, each sent when its turn comes; other projects have their own', async () => {
  clearScene();
  openProject('公寓');
  // The second picture has another width, so the two do not share the same file.
  const [living, bedroom] = [await photo('客厅'), await photo('卧室', 900)];
  const talk = async (source: CanvasNode | null, question: string, answer: string) => {
    openChat(source);
    const input = field('问题');
    if (!input) throw new Error('nothing can be asked');
    input.value = question;
    input.dispatchEvent(new InputEvent('input'));
    says(answer);
    button('发送')?.click();
    await expect.poll(() => document.querySelector('.chat-turns')?.textContent).toContain(answer);
    // The dialog is closed after each question: what carries the conversation on is the project,
    // not the window.
    button('关闭')?.click();
  };
  await talk(living, '地板？', '胡桃木');
  await talk(living, '墙面？', '微水泥');
  await talk(bedroom, '窗帘？', '亚麻');
  const { model, messages } = bodyOf(engine.calls[2]);
  const shape = messages.map(({ content }) => (typeof content === 'string' ? content : `图+${textIn(content)}`));
  // The third request holds the whole conversation. 墙面？ goes as plain text because the picture of
  // 地板？ was still the last one talked about, while 窗帘？ brings the picture of the bedroom.
  expect([model, shape.slice(1)]).toEqual(['gpt-5', ['图+地板？', '胡桃木', '墙面？', '微水泥', '图+窗帘？']]);
  // Three answers make two notes: the second one about the living room went into the note that was
  // already there.
  expect(canvasNodes().filter(isNote)).toHaveLength(2);

  openChat(living);
  await userEvent.fill(field('问题') as HTMLElement, '落地灯移到哪里？');
  // A press on the dialog element itself counts as one beside its card and closes it. The unsent
  // question is kept for the project, so it is there again for the other picture.
  document.getElementById('chat-dialog')?.dispatchEvent(new MouseEvent('mousedown'));
  openChat(bedroom);
  expect(field('问题')?.value).toBe('落地灯移到哪里？');
  button('关闭')?.click();

  clearScene();
  openProject('会所');
  await talk(null, '你好', '您好');
  // Nothing of the other project is sent along, and without a picture the content is a plain
  // string instead of a list of parts.
  expect(bodyOf(engine.calls[3]).messages.slice(1)).toEqual([{ role: 'user', content: '你好' }]);
  // An answer that is about no picture stays in the dialog and makes no note.
  expect(canvasNodes()).toEqual([]);
});

function textIn([part]: Exclude<ChatMessage['content'], string>): string {
  return part?.type === 'text' ? part.text : '';
}
