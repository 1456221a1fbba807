/*
 * Drives the panel as a user does: words typed into the field, buttons found by their text,
 * pictures selected on a real canvas, with a test engine in place of the paid services. The panel,
 * the engine and the registered node kinds are set up once and shared, while each test gets a
 * project and graph of its own. Most assertions come in pairs: what the plan card or the thread
 * says, and how many orders the engine has received by then. Helpers read the DOM afresh at every
 * call, because the thread is drawn again as plans and runs change.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { buildCard, cardRecord } from '../../canvas/cards/card';
import { discardNodes } from '../../canvas/editing/history/detached';
import { setSelection } from '../../canvas/editing/selection/selection';
import { newGraphStore } from '../../canvas/graph/open-graph';
import { toggleCollapseSelection } from '../../canvas/kinds/groups/collapse';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { clearScene } from '../../canvas/stage/clearing';
import { registerNodeKind } from '../../canvas/stage/node-kinds';
import { canvasNodes, nodeById } from '../../canvas/stage/node-list';
import { changeProject, projectScope, scopeOf } from '../../canvas/stage/project-scope';
import { fastVisualNodeRect, isWithin } from '../../canvas/stage/view/boxes';
import { besidePanel, seenWorld } from '../../canvas/stage/view/on-screen';
import { hands } from '../../canvas/test-hands';
import { openFreshProject, openProject, openTestNodes, pictureURL, putNode, toasts } from '../../canvas/test-nodes';
import type { ServiceCall } from '../../contract/services';
import { changeParams } from '../../generation/controls/edits';
import { createTextToImageNode } from '../../generation/generator/create-generator';
import { isGeneratorNode } from '../../generation/generator/generator-node';
import { replaceRecipe } from '../../generation/recipes/current-recipe';
import { recipeDefaults } from '../../generation/recipes/recipe';
import { generationResultContext, storedContext } from '../../generation/results/generation-context';
import { startGeneration } from '../../generation/start-generation';
import { putPhotograph } from '../../generation/test-photographs';
import { readCosts } from '../../orders/log/generation-log';
import { openTestEngine, picture, refusal } from '../../orders/test-engine';
import { saveConfig } from '../../providers/engine-configs';
import { isTypingField } from '../../shell/keys/focus';
import { startReplies } from '../chat/chat-reply';
import { contextPictures } from '../context/image-context';
import { bringConversationsAlong } from '../conversation/stored-conversations';
import { startPanel } from './panel';

/**
 * These calls run once, when the module loads. The panel listens for project events from here on,
 * which is how the dispatches in beforeEach reach it.
 */
const answers = openTestNodes();
const engine = openTestEngine(answers);
startGeneration();
startReplies();
/**
 * Stands in for the button outside the panel. `setOpen` and `setBusy` are spies, so a test can ask
 * what the panel last reported; the click handler is the toggle that startPanel hands over.
 */
const launcher = { button: document.createElement('button'), setOpen: vi.fn(), setBusy: vi.fn() };
startPanel((toggle) => {
  launcher.button.onclick = toggle;
  return launcher;
});

const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(`#copilot-panel ${selector}`)];
const texts = (selector: string) => all(selector).map(({ textContent }) => textContent?.trim());
/**
 * The last match wins, so with several plan cards in the thread it is the newest that gets
 * pressed. Text may match in part, a title has to match whole. It throws when nothing is found,
 * which lets `vi.waitFor` try again.
 */
const button = (name: string) => {
  const found = all('button').findLast(({ textContent, title }) => textContent?.includes(name) || title === name);
  if (!found) throw new Error(`there is no ${name}`);
  return found;
};
/**
 * Reads the newest card's list as an object, each `dt` as key and the element after it as value,
 * such as 生成数量 to 9 张.
 */
const details = () =>
  Object.fromEntries(
    all('.plan-card:last-child dt').map((dt) => [dt.textContent, (dt.nextElementSibling as HTMLElement).textContent]),
  );
/**
 * Undefined as long as no card has a status; otherwise that of the last one in the thread.
 */
const status = () => texts('.plan-status').at(-1);
const lastSaid = () => texts('.said > p').at(-1);

async function say(text: string): Promise<void> {
  const field = document.querySelector<HTMLTextAreaElement>('#copilot-input');
  if (!field) throw new Error('there is no field');
  field.value = text;
  // Counted before the key is pressed. With 4 entries the wait ends at 6 or more: the user's words
  // and a reply to them. It doesn't wait for a run or for a model's later answer.
  const before = all('.said').length;
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }));
  await vi.waitFor(() => expect(all('.said').length).toBeGreaterThan(before + 1));
}

/** Photographs on the canvas, all selected, with the panel open. */
async function putSelected(count: number): Promise<void> {
  // Ids run from `photo 0`, and rooms alternate, beginning with 客厅. The second argument is a
  // six-digit colour just for places 0 to 9, so a count above ten would need another pattern.
  for (let place = 0; place < count; place += 1) {
    await putPhotograph({ id: `photo ${place}`, x: place * 300, room: place % 2 ? '主卧' : '客厅' }, `#${place}a7c99`);
  }
  setSelection(canvasNodes(), true);
}

// Without a stored mode, copilotMode falls back to `confirm`, so nothing runs unasked unless a
// test sets `auto`. The random project name keeps conversations of earlier tests out of this one.
beforeEach(() => {
  localStorage.removeItem('vd_copilot_mode');
  openFreshProject();
  newGraphStore();
  openProject(`别墅 ${Math.random()}`);
  dispatchEvent(new CustomEvent('project-opened'));
  // Set after the project has been opened, so that each test plans with the same engine and model
  // whatever the one before has chosen.
  replaceRecipe({ ...recipeDefaults(), engineId: 'custom', model: 'flux-pro' });
  // The launcher toggles, and the panel stays open from test to test: a click without this check
  // would close it every second time.
  if (!document.querySelector('#copilot-panel.open')) launcher.button.click();
});

/**
 * What was sent, as one string to search, whether it went as a body or as a form. For a call that
 * was not made it gives undefined, and `toMatch` fails on that.
 */
const promptOf = ({ body, form }: ServiceCall & { form?: unknown } = {} as never) => JSON.stringify(body ?? form);

test('an order is shown with what it buys before anything is ordered, and is carried out once', async () => {
  await putSelected(9);
  await say('把这9张图渲成4K新中式夜景');
  expect(details()).toMatchObject({
    上下文图片: '9 张',
    生成数量: '9 张',
    // What no model makes is not promised.
    清晰度: '跟随原图（当前模型做不出 4K）',
    风格: '新中式',
    时段天气: '夜晚 · 灯光',
  });
  expect(details().模型).toContain('FLUX Pro');
  // Nothing ordered, and the 9 nodes are the photographs themselves: showing a plan doesn't touch
  // the canvas.
  expect([engine.calls.length, canvasNodes().length]).toEqual([0, 9]);
  // A correction changes what it names, style and size, and keeps the rest: nine pictures, at
  // night. The earlier card is marked as planned anew.
  await say('不对，要侘寂的，2K就行');
  expect(details()).toMatchObject({ 生成数量: '9 张', 清晰度: '2K', 风格: '侘寂', 时段天气: '夜晚 · 灯光' });
  expect(texts('.plan-status')[0]).toBe('已按新的要求重新规划。');
  // The element is held, so both clicks hit the same button even if the card is drawn again in
  // between. Nine calls below, not eighteen, show that the second did nothing.
  const run = button('确认运行 · 9 张');
  run.click();
  run.click();
  await vi.waitFor(() => expect(status()).toBe('运行完成 · 已生成 9 张结果'));
  expect(engine.calls.length).toBe(9);
  // The ninth order is looked at, so the corrected style has reached the last picture as well. The
  // pattern wants the style before the time of day.
  expect(promptOf(engine.calls[8])).toMatch(/侘寂.*夜晚/);
  expect(lastSaid()).toContain('已生成 9 张结果');
  expect(all('[data-act=run]')).toEqual([]);
});

// Goes through what "this picture" can mean: a fresh result, a picture selected since, and one
// that a lock keeps out.
test('after a plan, the selected picture is that which it has made; one that is locked out is not taken for another', async () => {
  await putSelected(2);
  await say('渲染');
  button('确认运行 · 2 张').click();
  await vi.waitFor(() => expect(status()).toBe('运行完成 · 已生成 2 张结果'));
  // The photographs are images too and have ids beginning with `photo`; what is left are the two
  // results.
  const made = canvasNodes().filter(({ vdId, vdType }) => vdType === 'image' && !vdId.startsWith('photo'));
  // Results have to land in the part of the canvas that the open panel leaves visible.
  for (const picture of made) expect(isWithin(fastVisualNodeRect(picture), besidePanel(seenWorld()))).toBe(true);
  setSelection(made.slice(0, 1));
  await say('把这张再放大到4K');
  expect(contextPictures().map(({ id }) => id)).toEqual([made[0]?.vdId]);
  setSelection(made.slice(1));
  await say('把选中的图渲成夜景');
  expect(contextPictures().map(({ id }) => id)).toEqual([made[1]?.vdId]);
  // This press locks the attachments with the second result in them. Selecting the first one
  // afterwards doesn't attach it, and the reply says so instead of rendering the locked picture in
  // its place.
  button('跟随选择').click();
  setSelection(made.slice(0, 1));
  await say('把选中的图渲成夜景');
  expect(lastSaid()).toContain('选中的图片不在附件中');
  // A new conversation drops the lock and follows the selection again, so the picture that was
  // refused a moment ago is now the one planned for.
  button('新对话').click();
  await say('渲成夜景');
  expect(details().上下文图片).toBe('1 张');
  button('新对话').click();
  await say('排版');
  expect(details().效果图).toBe('1 张');
});

test('a single picture is the one that the user has selected since, also while a plan for another one waits', async () => {
  await putSelected(2);
  // `nodeById` may find nothing; flatMap then leaves an empty selection instead of one that holds
  // undefined.
  const select = (id: string) => setSelection([nodeById(id)].flatMap((node) => node ?? []));
  select('photo 0');
  await say('渲染这张');
  select('photo 1');
  await say('把这张渲成夜景');
  expect(contextPictures().map(({ id }) => id)).toEqual(['photo 1']);
  // What it has made is selected now, and another version of the photograph is wanted.
  button('确认运行 · 1 张').click();
  // The wait matters: once the run is over its result is selected, and the next request still has
  // to mean photograph 1.
  await vi.waitFor(() => expect(status()).toContain('运行完成'));
  await say('把这张渲成雪景');
  expect(contextPictures().map(({ id }) => id)).toEqual(['photo 1']);
});

test('what a later plan would buy anew can only be bought once; what else was planned stays', async () => {
  await putSelected(4);
  const offered = () => texts('[data-act=run]');
  await say('渲染第1张');
  await say('渲染第2张');
  expect(offered()).toEqual(['确认运行 · 1 张', '确认运行 · 1 张']);
  // The first three pictures include the first and the second, so both waiting cards give way to
  // one for 3. Were the old buttons left, those pictures could be paid for twice.
  await say('把前三张渲成夜景');
  expect([offered(), texts('.plan-status')[0]]).toEqual([['确认运行 · 3 张'], '已按新的要求重新规划。']);
  // Nobody has agreed to what was planned before.
  await say('运行，但是第2张不要');
  // Three less the second picture makes 2. The sentence begins with 运行, yet it changes the plan,
  // so the changed card is shown and no order goes out.
  expect([offered(), engine.calls.length]).toEqual([['确认运行 · 2 张'], 0]);
  // A further version in another style is an extra, not a correction: the card for 2 stays and one
  // for 1 joins it.
  await say('第一张再来一版侘寂的');
  expect(offered()).toEqual(['确认运行 · 2 张', '确认运行 · 1 张']);
  button('放到画布').click();
  await vi.waitFor(() => expect(button('已放到画布')).toBeTruthy());
  // The plan's nodes lie on the canvas by now. An order to run that also asks for another size is
  // answered with 没有运行, and the engine is left alone.
  await say('运行，4K');
  expect([lastSaid(), engine.calls.length]).toEqual([expect.stringContaining('没有运行'), 0]);
});

test('a generator that lacks something is told of before its workflow runs, and not counted', async () => {
  await putSelected(1);
  await say('渲染');
  button('放到画布').click();
  await vi.waitFor(() => expect(button('已放到画布')).toBeTruthy());
  // A text-to-image node whose prompt has been left empty, which is what it lacks in order to run.
  const worded = createTextToImageNode();
  // Two generators are selected, the planned one and the one without a prompt. The card counts 1
  // automatic node and 1 picture, and its status names what the other needs.
  setSelection(
    canvasNodes().filter(({ vdType }) => vdType === 'generator'),
    true,
  );
  await say('运行选中的工作流');
  expect(details()).toMatchObject({ 自动节点: '1 个', 人工关卡: '1 个', 将生成: expect.stringContaining('1 张') });
  expect(status()).toBe('「文生图」请先在节点面板填写提示词。');
  // With the incomplete generator alone there is nothing to run, so the reason comes as a reply in
  // the thread.
  setSelection([worded].flatMap((node) => node ?? []));
  await say('运行选中的工作流');
  expect(lastSaid()).toContain('请先在节点面板填写提示词');
});

test('it can be stopped, and 继续 buys only what is missing', async () => {
  await putSelected(6);
  await say('全部渲染');
  // Four orders are answered at once, the fifth hangs until `answer` is called, and the sixth has
  // no fate listed and still brings a picture. That gives the 6 calls and 5 results awaited below.
  engine.fates = [0, 1, 2, 3].map((number) => async () => picture(number));
  // A placeholder until the fifth order is made; the real function is put here by the promise
  // inside that fate.
  let answer = () => {};
  engine.fates.push(() => new Promise((resolve) => (answer = () => resolve(refusal(400, 'safety system')))));
  button('确认运行 · 6 张').click();
  const made = () => canvasNodes().filter((node) => generationResultContext(node)).length;
  await vi.waitFor(() => expect([engine.calls.length, made()]).toEqual([6, 5]));
  expect(launcher.setBusy).toHaveBeenLastCalledWith(true);
  // Refused by beginAnew, since the session is busy: the toast is its message, and the
  // conversation stays.
  button('新对话').click();
  expect(toasts().at(-1)).toBe('请先等待当前群组结束或停止运行');
  // What is typed meanwhile is the next request, and does nothing on the canvas.
  const field = document.querySelector<HTMLTextAreaElement>('#copilot-input');
  expect(document.activeElement).toBe(field);
  expect(isTypingField(field)).toBe(true);
  button('停止').click();
  // Stopping doesn't take back what is already ordered. The five that have come are kept, and the
  // sixth is neither made nor missing yet, so 继续 carries no number.
  await vi.waitFor(() => expect(status()).toContain('任务已取消 · 已保留完成的 5 张结果'));
  // What was still to come is missing once its service refuses it.
  expect(button('继续').textContent).toBe('继续');
  // The service refuses the pending order after the stop. Only now is that picture known to be
  // missing, and the button counts 1.
  answer();
  await vi.waitFor(() => expect(button('继续').textContent).toBe('继续 · 1 张'));
  await say('继续');
  await vi.waitFor(() => expect(status()).toMatch(/运行完成/));
  // Six orders from the first run and one for the missing picture; had 继续 begun afresh there would
  // be twelve.
  expect(engine.calls.length).toBe(7);
});

test('what has failed is told with its reason, and made on request; the next order is for the same pictures', async () => {
  await putSelected(2);
  await say('渲染');
  // One refusal for two orders: the other succeeds, hence 1 made and 1 failed.
  engine.fates = [async () => refusal(400, 'safety system')];
  button('确认运行 · 2 张').click();
  await vi.waitFor(() => expect(status()).toBe('运行结束 · 成功 1 张 · 1 张失败'));
  expect(button('继续').textContent).toBe('继续 · 1 张');
  // What has come is selected for whoever does not write.
  document.querySelector<HTMLElement>('#copilot-input')?.blur();
  button('继续').click();
  await vi.waitFor(() => expect(status()).toBe('运行完成 · 已生成 1 张结果'));
  // The retry was for one picture, but the request is about the plan as a whole, so both
  // photographs are planned for again.
  await say('再渲染一次');
  expect(details().上下文图片).toBe('2 张');
});

test('only pictures are enlarged again that have failed', async () => {
  await putSelected(2);
  saveConfig('runninghub', { apiKey: 'any' });
  const asked: unknown[] = [];
  // `push` returns the new length, so the second request is the one that fails and any other
  // succeeds. Two requests and one retry make the 3 expected at the end.
  answers['runninghub:upscale'] = (order) =>
    asked.push(order) === 2
      ? { ok: false, message: '余额不足' }
      : { ok: true, urls: [pictureURL(120, 80)], taskId: '1', resolution: '4k' };
  await say('把这些图放大到4K');
  await vi.waitFor(() => expect(details().放大数量).toBe('2 张'));
  button('确认运行').click();
  await vi.waitFor(() => expect(status()).toContain('失败 1 张'));
  button('继续').click();
  await vi.waitFor(() => expect(status()).toBe('高清放大完成 · 1 张'));
  expect(asked.length).toBe(3);
});

test('pictures that have changed since are not sent', async () => {
  await putSelected(2);
  await say('把这些图放大到4K');
  saveConfig('runninghub', { apiKey: 'any' });
  await vi.waitFor(() => expect(details().放大数量).toBe('2 张'));
  // Both photographs go, and a new one comes back under the id `photo 0`. The plan still finds
  // that id, yet the run stops with 图片版本已变化: an id alone doesn't prove that it is the picture that
  // was planned for.
  nodeById('photo 1')?.destroy();
  clearScene();
  await putPhotograph({ id: 'photo 0' });
  button('确认运行').click();
  await vi.waitFor(() => expect(status()).toContain('图片版本已变化'));
  expect(engine.calls).toEqual([]);
});

/** Stand for furnishing, which the user has to confirm, and for books. */
const confirmed = { soft: false };
/**
 * Ids of nodes that a run has opened for the user, in order. Like `confirmed` it is shared by the
 * whole module.
 */
const opened: string[] = [];
// The loop runs while the module loads, before any test body, so both kinds are registered for
// every test here and not just for the next one.
for (const type of ['soft', 'layout']) {
  registerNodeKind({
    type,
    build: (record) => buildCard(record, { width: 400, height: 408, fields: {}, face: () => [] }),
    write: (node) => ({ ...cardRecord(node as never), type }),
    create: { label: type },
    open: ({ vdId }) => opened.push(vdId),
    work: {
      async step({ vdId }) {
        // Furnishing waits until `confirmed.soft` is set, a book is made at once. The flag is read
        // at each step, so the same node can wait in one run and pass in the next.
        const isWaiting = type === 'soft' && !confirmed.soft;
        const message = isWaiting ? '软装已提取，等待人工确认' : '已完成';
        return { ending: isWaiting ? 'waiting' : 'made', ids: [vdId], message, failed: 0 };
      },
    },
  });
}

test('what waits for the designer is told and opened; then it goes on from there', async () => {
  saveConfig('openai', { apiKey: 'any', model: 'gpt-5' });
  await putSelected(2);
  await say('提取软装，然后做成方案册');
  expect(details()).toMatchObject({ 上下文图片: '2 张', 后续: '创建方案排版节点' });
  document.querySelector<HTMLElement>('#copilot-input')?.blur();
  button('确认运行').click();
  // One furnishing node for each of the two pictures waits. The book depends on them and is listed
  // third, as held up by earlier steps.
  await vi.waitFor(() => expect(status()).toBe('运行已暂停 · 2 个节点等待人工确认'));
  expect(texts('.plan-card li').map((line) => line?.replace(/\s+/g, ' '))).toEqual([
    expect.stringContaining('等待人工确认'),
    expect.stringContaining('等待人工确认'),
    expect.stringContaining('前面的步骤还没有完成'),
  ]);
  // Two nodes wait, but one is opened, so the user isn't faced with several editors at once.
  expect(opened.length).toBe(1);
  // Plays the designer's confirmation. It isn't set back, so furnishing steps in later tests would
  // pass without waiting.
  confirmed.soft = true;
  await say('确认好了，继续');
  // Two furnishing nodes and the book make 3. The single layout node below shows that going on has
  // used the planned one and not created another.
  await vi.waitFor(() => expect(status()).toBe('群组运行完成 · 成功 3 个节点'));
  expect(canvasNodes().filter(({ vdType }) => vdType === 'layout').length).toBe(1);
});

test('who only wants to talk gets no plan carried out, who wants all at once does, and a question waits', async () => {
  await putSelected(1);
  // Written straight into storage under the key that modes.ts reads, as if the mode had been
  // chosen earlier.
  localStorage.setItem('vd_copilot_mode', 'chat');
  await say('渲染这张');
  expect(lastSaid()).toBe('当前是“只聊不改”模式。我已识别到多机位渲染任务，但没有修改画布。');
  // Held and pressed twice, as a double click would do. The request it stands for may become one
  // card, not two.
  const change = button('切换为规划并确认');
  change.click();
  change.click();
  expect(all('.plan-card').length).toBe(1);
  localStorage.setItem('vd_copilot_mode', 'auto');
  // In `auto` a statement is carried out, a question isn't: the second card appears with no order.
  // The plain 渲成夜景 after it does run and makes the one call.
  await say('能帮我把这张渲成夜景吗？');
  expect([all('.plan-card').length, engine.calls.length]).toEqual([2, 0]);
  await say('渲成夜景');
  await vi.waitFor(() => expect(lastSaid()).toContain('已生成 1 张'));
  expect(engine.calls.length).toBe(1);
});

test('an answer is plain text in the conversation in which it was asked for; each project has its own', async () => {
  saveConfig('openai', { apiKey: 'any', model: 'gpt-5' });
  await putSelected(2);
  await say('先别渲染');
  expect(engine.calls).toEqual([]);
  let answer = () => {};
  // The answer holds Markdown, an HTML tag and words that would be an order if the user typed
  // them. Further down the asterisks are gone, the tag stands as text with no `img` element, and
  // no plan has come of it.
  const words = '**图02** <img src=x onerror=alert(1)> 渲染这两张图';
  engine.fates = [
    () =>
      new Promise((resolve) => {
        const text = JSON.stringify({ choices: [{ message: { content: words } }] });
        answer = () => resolve({ ok: true, reply: { status: 200, type: 'application/json', text, pictures: [] } });
      }),
  ];
  await say('哪张更适合做夜景？');
  await vi.waitFor(() => expect(engine.calls.length).toBe(1));
  const asked = promptOf(engine.calls[0]);
  expect(asked).toContain('附件 02');
  // In a chat request each picture part has the word twice, as its type and as its key: 2 pictures
  // × 2 = 4.
  expect(asked.match(/image_url/g)?.length).toBe(4);

  // Kept now, since the label changes with the project and the test has to find its way back to
  // this one.
  const first = document.querySelector('#copilot-project-label')?.textContent ?? '';
  clearScene();
  openProject('茶室');
  dispatchEvent(new CustomEvent('project-opened'));
  // The answer arrives while another project is open. It has to be stored with the conversation
  // that asked, and nothing of it may show here.
  answer();
  // That something doesn't appear can't be waited for, so the answer gets a fixed time to turn up
  // in the wrong place before the thread is checked.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect([texts('.said'), all('#copilot-welcome').length, contextPictures()]).toEqual([[], 1, []]);
  button('历史对话').click();
  expect(texts('#copilot-history-list')).toEqual(['还没有历史对话']);

  // Another project has come into the first one's folder.
  changeProject({ id: 'new', name: first, path: `/projects/${first}`, createdAt: 1, lastOpened: 1 });
  dispatchEvent(new CustomEvent('project-opened'));
  expect(texts('.said')).toEqual([]);

  // Back in the first project, the answer that came meanwhile is the last thing said.
  openProject(first);
  dispatchEvent(new CustomEvent('project-opened'));
  expect(lastSaid()).toBe('图02 <img src=x onerror=alert(1)> 渲染这两张图');
  expect([all('.said img').length, all('.plan-card').length]).toEqual([0, 0]);
  button('新对话').click();
  button('历史对话').click();
  // The entry goes by the first words of its conversation. Picking it brings back 4 paragraphs:
  // two things said by the user and a reply to each.
  button('先别渲染').click();
  expect(texts('.said > p').length).toBe(4);

  // The same id and name in another folder, as when a project has been moved.
  const moved = { id: first, name: first, path: '/elsewhere', createdAt: 1, lastOpened: 1 };
  changeProject(moved);
  dispatchEvent(new CustomEvent('project-opened'));
  // The handler of project-opened starts this without waiting for it. Calling it here gives the
  // test something to await before it reads the list.
  await bringConversationsAlong(scopeOf(moved));
  button('历史对话').click();
  expect(texts('#copilot-history-list').join()).toContain('先别渲染');
  // The same button shuts the list again; the panel is shared, and an open popup would be carried
  // into the next test.
  button('历史对话').click();
});

test('an answer reaches its conversation, though that was left and opened again', async () => {
  saveConfig('openai', { apiKey: 'any', model: 'gpt-5' });
  await putSelected(1);
  let answer = () => {};
  const text = JSON.stringify({ choices: [{ message: { content: '这张适合。' } }] });
  engine.fates = [
    () =>
      new Promise((resolve) => {
        answer = () => resolve({ ok: true, reply: { status: 200, type: 'application/json', text, pictures: [] } });
      }),
  ];
  const open = (title: string) => {
    button('历史对话').click();
    button(title).click();
  };
  await say('哪张更适合做夜景？');
  await vi.waitFor(() => expect(engine.calls.length).toBe(1));
  // Waiting for an answer doesn't make the session busy, or beginAnew would refuse here and the
  // plan below would land in the same conversation.
  button('新对话').click();
  setSelection(canvasNodes(), true);
  await say('渲染这张');
  // Left and opened again before the answer comes. A reply tied to what was on screen when the
  // question was asked would miss the reopened conversation.
  open('哪张更适合');
  answer();
  await vi.waitFor(() => expect(lastSaid()).toBe('这张适合。'));
  await say('先别渲染');
  // Leaving and opening once more shows that answer and later words are stored in order, not
  // merely drawn.
  button('新对话').click();
  open('哪张更适合');
  expect(texts('.said > p').slice(0, 3)).toEqual(['哪张更适合做夜景？', '这张适合。', '先别渲染']);

  // A model that only thinks is paid for, too.
  const log = () => readCosts().filter(({ what }) => what === 'vizu 对话').length;
  const before = log();
  // The reply has no words because its length ran out. The user is told of a failure, and the log
  // still grows by one entry, since the call has been charged.
  const thought = JSON.stringify({ choices: [{ finish_reason: 'length', message: { content: '' } }] });
  const reply = { status: 200, type: 'application/json', text: thought, pictures: [] };
  engine.fates = [async () => ({ ok: true, reply })];
  await say('为什么？');
  await vi.waitFor(() => expect(lastSaid()).toContain('对话模型调用失败'));
  expect(log()).toBe(before + 1);
});

test('a picture is called by its room once', async () => {
  await putPhotograph({ id: 'named', label: '厨房', room: '厨房' });
  await putPhotograph({ id: 'unnamed', x: 300, label: '朝南', room: '书房' });
  setSelection(canvasNodes(), true);
  // A chip has more than one labelled button. The one for removal carries a class and is dropped
  // here, which leaves the titles of the pictures.
  const names = all('.copilot-chip [aria-label]').flatMap(({ title, className }) => (className ? [] : title));
  // Where label and room are both 厨房 the name has it once; 朝南 and 书房 differ, so both are given.
  expect(names).toEqual(['厨房 · 机位/结果 1', '朝南 · 书房 · 机位/结果 1']);
});

test('a model learns which picture had a number when it was spoken of', async () => {
  saveConfig('openai', { apiKey: 'any', model: 'gpt-5' });
  await putPhotograph({ id: 'dark', label: '北卧' });
  await putPhotograph({ id: 'light', label: '茶室' });
  const text = JSON.stringify({ choices: [{ message: { content: '01 太暗。' } }] });
  const inWords = async () => ({
    ok: true as const,
    reply: { status: 200, type: 'application/json', text, pictures: [] },
  });
  engine.fates = [inWords, inWords];
  // One picture is attached each time, so 01 means 北卧 in the first question and 茶室 in the second.
  // The second request has to say what 01 was when the model spoke of it.
  for (const [id, words] of [
    ['dark', '哪张太暗？'],
    ['light', '为什么01太暗？'],
  ] as const) {
    setSelection(canvasNodes().filter(({ vdId }) => vdId === id));
    await say(words);
    await vi.waitFor(() => expect(lastSaid()).toBe('01 太暗。'));
  }
  expect(promptOf(engine.calls[0])).not.toContain('当时的图片');
  expect(promptOf(engine.calls[1])).toContain('当时的图片：01 北卧');
});

test('after an answer, 继续 buys nothing; and a plan whose nodes have been deleted is over', async () => {
  saveConfig('openai', { apiKey: 'any', model: 'gpt-5' });
  await putSelected(2);
  await say('渲染');
  const answer = JSON.stringify({ choices: [{ message: { content: '原木更耐看，另外' } }] });
  const inWords = async () => ({
    ok: true as const,
    reply: { status: 200, type: 'application/json', text: answer, pictures: [] },
  });
  // Three answers for three questions, one before the loop and one at the end of each round. The
  // count of 3 at the end therefore leaves no room for an order of pictures.
  engine.fates = [inWords, inWords, inWords];
  await say('原木和大理石哪个耐看？');
  await vi.waitFor(() => expect(lastSaid()).toContain('原木更耐看'));
  // A plan is waiting, but an answer came last, so these words could be meant for either. The
  // reply asks for 「继续运行」, and the question is put again so that the second phrase meets the same
  // situation.
  for (const words of ['继续', '好的，开始吧']) {
    await say(words);
    expect(lastSaid()).toContain('说「继续运行」');
    await say('原木和大理石哪个耐看？');
    await vi.waitFor(() => expect(lastSaid()).toContain('原木更耐看'));
  }
  await say('确定');
  button('放到画布').click();
  await vi.waitFor(() => expect(status()).toContain('已在画布创建 1 个生成节点'));
  // Deletes the generator that the plan has put on the canvas. Running it then ends the plan with
  // a message, without an order and without a button to try again.
  discardNodes(new Set(canvasNodes().flatMap(({ vdId, vdType }) => (vdType === 'generator' ? vdId : []))));
  await say('继续运行');
  await vi.waitFor(() => expect(status()).toBe('计划的节点已不在画布上，没有运行'));
  expect([engine.calls.length, all('[data-act=run]').length]).toEqual([3, 0]);
});

test('what has been deleted in the middle of a run is told, and not ordered', async () => {
  await putSelected(6);
  await say('渲染');
  let answer = () => {};
  // Holds back one order, so the run is still in its first batch when a node is deleted.
  engine.fates = [() => new Promise((resolve) => (answer = () => resolve(picture(0))))];
  button('确认运行 · 6 张').click();
  // Four of six pictures are ordered; the other two belong to the second generator, which is
  // deleted before its turn. Hence 4 made and 1 batch failed, and still 4 calls after 继续.
  await vi.waitFor(() => expect(engine.calls.length).toBe(4));
  const second = canvasNodes().findLast(({ vdType }) => vdType === 'generator');
  discardNodes(new Set([second?.vdId ?? '']));
  answer();
  await vi.waitFor(() => expect(status()).toBe('运行结束 · 成功 4 张 · 1 个批次失败（节点已被删除或合并）'));
  await say('继续');
  await vi.waitFor(() => expect(status()).toBe('运行结束 · 成功 0 张 · 1 个批次失败（节点已被删除或合并）'));
  expect(engine.calls.length).toBe(4);
});

test('nothing is bought uncounted: neither the words of a book, nor what is merged into a card', async () => {
  saveConfig('openai', { apiKey: 'any', model: 'gpt-5' });
  // No pictures have been put on the canvas yet in this test.
  await say('做成方案册');
  // A book of nothing is no plan.
  expect([lastSaid(), all('.plan-card').length]).toEqual([expect.stringContaining('当前没有锁定图片'), 0]);
  await putSelected(2);
  await say('做成方案册');
  expect(details()).toMatchObject({ 效果图: '2 张', 文案模型: expect.stringContaining('最多提问 2 次') });
  expect(button('确认运行').textContent).toContain('提问 2 次');
  await say('渲染');
  button('放到画布').click();
  await vi.waitFor(() => expect(button('已放到画布')).toBeTruthy());
  setSelection(canvasNodes(), true);
  // Photographs and generator all go into one card, where the run can't count what it would buy.
  // It asks for the card to be opened with Q and orders nothing.
  toggleCollapseSelection();
  await say('运行选中的工作流');
  expect([lastSaid(), engine.calls.length]).toEqual([expect.stringContaining('按 Q 展开'), 0]);
});

test('photographs that are merged into a card are counted and rendered with the generator that they feed', async () => {
  await putSelected(2);
  // Taken before the plan adds its generator, so that just the photographs are collapsed further
  // down. The generator stays outside, still fed by both, and 2 pictures are counted.
  const photographs = canvasNodes();
  await say('渲染');
  button('放到画布').click();
  await vi.waitFor(() => expect(button('已放到画布')).toBeTruthy());
  setSelection(photographs);
  toggleCollapseSelection();
  setSelection(canvasNodes(), true);
  await say('运行选中的工作流');
  expect(details()).toMatchObject({ 人工关卡: '无', 将生成: expect.stringContaining('2 张') });
});

test('the button counts what it buys, also after the settings on the canvas have changed', async () => {
  await putSelected(2);
  await say('渲染');
  button('放到画布').click();
  await vi.waitFor(() => expect(button('已放到画布')).toBeTruthy());
  const generator = canvasNodes().find(isGeneratorNode);
  // Two photographs with 4 results each make 8, although the plan was drawn up for fewer.
  if (generator) changeParams(generator, { batch: 4 });
  expect(button('确认运行').textContent).toContain('8 张');
});

test('the pictures follow the selection until they are locked; those that were added stay', async () => {
  await putSelected(3);
  // A note can be selected with the pictures but isn't one: selecting it with photo 2 attaches
  // photo 2 alone.
  await putNode({ id: 'note', type: 'note' });
  const numbers = () => contextPictures().map(({ id }) => id);
  expect(numbers()).toEqual(['photo 0', 'photo 1', 'photo 2']);
  setSelection(
    [nodeById('photo 2'), nodeById('note')].flatMap((node) => node ?? []),
    true,
  );
  expect(numbers()).toEqual(['photo 2']);
  // Adding photo 2 by hand pins it. From now on a new selection replaces the pictures that merely
  // followed and leaves this one in first place.
  button('添加上下文').click();
  button('从当前选择添加').click();
  setSelection(
    [nodeById('photo 0')].flatMap((node) => node ?? []),
    true,
  );
  expect(numbers()).toEqual(['photo 2', 'photo 0']);
  await say('渲染');
  // The press locks: selecting photo 1 changes nothing until the lock is opened, and then photo 1
  // takes the place of photo 0.
  button('跟随选择 · 2 张').click();
  setSelection([nodeById('photo 1')].flatMap((node) => node ?? []));
  expect(numbers()).toEqual(['photo 2', 'photo 0']);
  button('已锁定 2 张').click();
  expect(numbers()).toEqual(['photo 2', 'photo 1']);
  // A press on the empty canvas changes nothing.
  setSelection([]);
  expect(numbers()).toEqual(['photo 2', 'photo 1']);
  setSelection([nodeById('photo 1')].flatMap((node) => node ?? []));
  button('新对话').click();
  expect(numbers()).toEqual(['photo 1']);
  // The panel's own Escape applies while the focus lies within it; here it stays open.
  hands.press('Escape');
  expect(document.querySelector('#copilot-panel.open')).toBeTruthy();
});

test('only the user locks the pictures, and locked ones are not left for those that were chosen before', async () => {
  await putSelected(2);
  const adding = (what: string) => {
    button('添加上下文').click();
    button(what).click();
  };
  // Locked first, then emptied and filled again. The button is no longer pressed afterwards: the
  // lock went with the pictures it held.
  button('跟随选择 · 2 张').click();
  adding('清空上下文');
  adding('从当前选择添加');
  expect(button('2 张').ariaPressed).toBe('false');

  adding('清空上下文');
  // Selected one after the other, so photo 1 is attached last and is the one that gets locked.
  // When it is deleted, photo 0 must not come back in its place.
  for (const node of canvasNodes()) setSelection([node]);
  button('跟随选择 · 1 张').click();
  discardNodes(new Set(['photo 1']));
  expect(contextPictures()).toEqual([]);
});

test('what the model may not make in the size that was ordered is not bought by itself', async () => {
  saveConfig('dazevi', { apiKey: 'any' });
  replaceRecipe({ ...recipeDefaults(), engineId: 'dazevi', model: 'seedream-v5-pro' });
  localStorage.setItem('vd_copilot_mode', 'auto');
  await putSelected(1);
  await say('渲成4K');
  expect([lastSaid(), engine.calls.length]).toEqual([expect.stringContaining('没有自动运行'), 0]);
  // Others of the relay are too slow with a photograph.
  expect(button('改用').textContent).toContain('Gemini 3.1 Flash Image');
  // Configurations outlive a test and beforeEach doesn't reset them, so the key is emptied again.
  saveConfig('dazevi', { apiKey: '' });
});

test('what is ordered once more begins with what was made last', async () => {
  localStorage.setItem('vd_copilot_mode', 'auto');
  await putSelected(1);
  // `count` is the number of orders since the test began, not of this request: 1, 2, 3 and so on.
  // It returns the latest prompt once the run is over.
  const made = async (request: string, count: number) => {
    await say(request);
    await vi.waitFor(() => expect(engine.calls.length).toBe(count));
    await vi.waitFor(() => expect(status()).toContain('运行完成'));
    return promptOf(engine.calls.at(-1));
  };
  expect(await made('把这张渲成侘寂风夜景', 1)).toMatch(/侘寂.*夜晚/);
  expect(await made('再来一张', 2)).toMatch(/侘寂.*夜晚/);
  expect(await made('改成黄昏', 3)).toMatch(/侘寂.*黄昏/);
  await made('风格换成奶油风，其他不变', 4);
  expect(details()).toMatchObject({ 风格: '奶油风', 时段天气: '黄昏 · 暖光' });
  const results = canvasNodes().filter(storedContext);
  setSelection(results);
  toggleCollapseSelection();
  // Collapsed results can't be found by id any more. Ordering again from the photograph still has
  // to pick up their style and light, as the next order shows.
  expect(results.map(({ vdId }) => nodeById(vdId))).toEqual(results.map(() => undefined));
  setSelection(canvasNodes().filter(({ vdId }) => vdId === 'photo 0'));
  expect(await made('再来一张', 5)).toMatch(/奶油.*黄昏/);
  // What was said holds, and a new conversation begins with the recipe, in the style of what was made.
  localStorage.setItem('vd_copilot_mode', 'confirm');
  await say('渲染这张');
  expect(details()).toMatchObject({ 时段天气: '黄昏 · 暖光' });
  button('新对话').click();
  setSelection(canvasNodes().filter(({ vdId }) => vdId === 'photo 0'));
  await say('渲染这张');
  expect(details()).toMatchObject({ 时段天气: '中午 · 晴朗' });
  // One photograph with two results: the count of pictures changes, the light of the new
  // conversation stays.
  await say('改成两张');
  expect(details()).toMatchObject({ 生成数量: '2 张（每张 2 个结果）', 时段天气: '中午 · 晴朗' });
});

test('who comes back from another project, with which the recipe begins anew, has not changed it', async () => {
  localStorage.setItem('vd_copilot_mode', 'auto');
  await putSelected(1);
  const usual = { ...recipeDefaults(), engineId: 'custom', model: 'flux-pro' };
  replaceRecipe({ ...usual, styleId: 'wabi', styleName: '侘寂' });
  await say('渲染');
  await vi.waitFor(() => expect(status()).toContain('运行完成'));
  // Opening a project gives the waiting or finished plans default settings to compare with. The
  // recipe set next differs from the one used before, but this isn't taken for a change by the
  // user, so 侘寂 is kept.
  dispatchEvent(new CustomEvent('project-opened'));
  replaceRecipe(usual);
  await say('渲染成夜景');
  expect(details()).toMatchObject({ 风格: '侘寂', 时段天气: '夜晚 · 灯光' });
  await vi.waitFor(() => expect(engine.calls.length).toBe(2));
});

test('what is to be different is read by the engine; what may be a remark, or reaches no engine, waits', async () => {
  localStorage.setItem('vd_copilot_mode', 'auto');
  await putSelected(1);
  await say('渲染这张，换个角度');
  // The card says openly that this wish doesn't reach the engine. Even in `auto` such a plan
  // waits, as do the two after it; the check for zero calls covers all three.
  expect(details()).toMatchObject({ 生成数量: '1 张', 换个角度: '不会传给引擎' });
  await say('出四张不同角度的效果图');
  expect(details()).toMatchObject({ 不同角度: '不会传给引擎' });
  await say('渲染这张，电视墙岩板');
  expect(details()).toMatchObject({ 补充要求: '电视墙岩板' });
  expect([lastSaid(), engine.calls.length]).toEqual([expect.stringContaining('没有自动运行'), 0]);
  button('新对话').click();
  // With no plan before it, a bare wish about light could be a remark. The reply offers a wording
  // that would be an order.
  await say('灯光再亮一点');
  expect([lastSaid(), engine.calls.length]).toEqual([expect.stringContaining('「渲染，灯光再亮一点」'), 0]);
  await say('渲染一下，沙发换成墨绿色');
  await vi.waitFor(() => expect(promptOf(engine.calls[0])).toContain('沙发换成墨绿色'));
});

test('what waits is only set off by words that mean nothing else, and after 取消 nothing waits', async () => {
  saveConfig('openai', { apiKey: '' });
  await putSelected(2);
  await say('渲染');
  // Each phrase opens like a consent and goes on to mean something else. After all five there is
  // still one card for 2 pictures and no order.
  for (const words of ['继续完成刚才的分析', '继续下去没意义', '好的我看看', '可以便宜点吗', '可以，但是沙发要绿色的'])
    await say(words);
  expect([texts('[data-act=run]'), engine.calls.length]).toEqual([['确认运行 · 2 张'], 0]);
  // Two pictures with two versions each make 4; the next sentence changes the light alone.
  await say('每张出两版');
  await say('不是夜景，是黄昏');
  expect(details()).toMatchObject({ 生成数量: '4 张（每张 2 个结果）', 时段天气: '黄昏 · 暖光' });
  // Cancelling takes the run button away, so the 继续 after it has nothing to set off.
  await say('取消');
  await say('继续');
  expect([texts('[data-act=run]'), engine.calls.length]).toEqual([[], 0]);
  await say('渲染');
  // The bare word is consent, and both pictures are ordered.
  await say('好的');
  await vi.waitFor(() => expect(engine.calls.length).toBe(2));
});

test.each(['停，点错了', '停，要法式的'])('words stop a run, too: %s', async (words) => {
  await putSelected(1);
  await say('渲染');
  let answer = () => {};
  engine.fates = [() => new Promise((resolve) => (answer = () => resolve(picture(0))))];
  button('确认运行').click();
  await vi.waitFor(() => expect(engine.calls.length).toBe(1));
  const field = document.querySelector<HTMLTextAreaElement>('#copilot-input');
  // Typed directly and not through `say`, which would wait for two more entries in the thread;
  // here the status is what counts. Whatever follows 停 doesn't keep it from stopping the run.
  if (field) field.value = words;
  field?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }));
  answer();
  await vi.waitFor(() => expect(status()).toContain('任务已取消'));
});

test('a press on a picture of the conversation changes none, and what was taken out stays out', async () => {
  await putSelected(3);
  const numbers = () => contextPictures().map(({ id }) => id);
  // The first button of the second chip. Pressing it leaves the attachments and their order as
  // they were.
  all('.copilot-chip button:first-child')[1]?.click();
  expect(numbers()).toEqual(['photo 0', 'photo 1', 'photo 2']);
  // Asked for afresh each time: after photo 0 is gone, the first chip is photo 1, so two presses
  // leave photo 2. The two taken out are still selected and must not return with the next request.
  all('.copilot-chip .remove')[0]?.click();
  all('.copilot-chip .remove')[0]?.click();
  await say('渲染这张');
  expect([numbers(), details().上下文图片]).toEqual([['photo 2'], '1 张']);
});

test('who comes back to a project finds the card that waits there with its pictures', async () => {
  await putSelected(3);
  await say('渲染');
  // Taken out after the plan was made, so photo 1 and photo 2 are what should come back.
  all('.copilot-chip .remove')[0]?.click();
  const home = projectScope()?.project.name ?? '';
  // Away to another project and home again. At project-opened the cards aren't on the canvas yet,
  // so no pictures are attached either time.
  for (const name of ['茶室', home]) {
    openProject(name);
    // The canvas is emptied before anybody hears of the other project.
    clearScene();
    dispatchEvent(new CustomEvent('project-opened'));
    expect(contextPictures()).toEqual([]);
  }
  for (const id of ['photo 0', 'photo 1', 'photo 2']) await putPhotograph({ id });
  // The photographs are there again, and project-ready makes the panel draw with them. Photo 0 is
  // on the canvas too, but stays out.
  dispatchEvent(new CustomEvent('project-ready'));
  expect(contextPictures().map(({ id }) => id)).toEqual(['photo 1', 'photo 2']);
});

test('who empties the pictures has none, whatever is still selected, until they order something', async () => {
  await putSelected(2);
  button('新对话').click();
  expect(contextPictures().length).toBe(2);
  button('添加上下文').click();
  button('清空上下文').click();
  // Sets off the panel's listener for mutations, which follows the selection. The two photographs
  // are still selected and must not slip back in this way.
  afterMutation();
  expect(contextPictures()).toEqual([]);
  // An order without any attachment falls back on the selection, hence 2.
  await say('渲染');
  expect(details().上下文图片).toBe('2 张');
});

test('what was made is what is enlarged next', async () => {
  saveConfig('runninghub', { apiKey: 'any' });
  await putSelected(2);
  await say('渲染');
  button('确认运行').click();
  await vi.waitFor(() => expect(status()).toContain('运行完成'));
  await say('放大到4K');
  await vi.waitFor(() => expect(details().放大数量).toBe('2 张'));
  // Nothing names the pictures, so the two results are taken rather than the photographs they were
  // made from.
  expect(details().图片).toBe('01 客厅的结果、02 主卧的结果');
  // With everything selected, 全部 means photographs and results alike: 2 + 2, numbered in one row.
  setSelection(canvasNodes(), true);
  await say('全部放大到2K');
  expect(details().图片).toBe('01 客厅、02 主卧、03 客厅的结果、04 主卧的结果');
});
