/*
 * Presses the generate button in a real browser page and checks when a press starts a run, ends
 * one or is left without effect. The tests share one test engine, one table of answers and one
 * clock that moves only when they add to `time`. Calls and time therefore carry over from test to
 * test, and each step sets the clock forward itself where a press is to count as a new one.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { nextFrame } from '../../canvas/stage/test-canvas';
import '../../page/styles/index.css';
import { setSelection } from '../../canvas/editing/selection/selection';
import { connect } from '../../canvas/graph/open-graph';
import { toggleCollapseSelection } from '../../canvas/kinds/groups/collapse';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { nodeById, nodes } from '../../canvas/stage/node-list';
import { workOn } from '../../canvas/stage/node-work/node-work';
import { focusCanvasNode } from '../../canvas/stage/view/fitting';
import { openTestNodes, storePicture, toasts } from '../../canvas/test-nodes';
import { openTestEngine, picture } from '../../orders/test-engine';
import { buildGeneratorGroup } from '../generator/generator-node';
import { buildParamGroup } from '../panels/param-kind';
import { startGeneration } from '../start-generation';
import { button, openPanelProject } from '../test-panels';
import { putGenerator } from '../test-photographs';

await page.viewport(1000, 800);
const answers = openTestNodes();
const engine = openTestEngine(answers);
startGeneration();

/** The page's clock passes by hand: on a busy machine, any two steps can be seconds apart. */
let time = performance.now();
vi.spyOn(performance, 'now').mockImplementation(() => time);

/** A click at this moment, of which the page hears `late`. */
function click(element: Element, late = 0): void {
  // An event's own `timeStamp` can't be assigned, so a property defined on the object hides it.
  const event = Object.defineProperty(new MouseEvent('click', { bubbles: true }), 'timeStamp', { value: time });
  // The clock moves on after the stamp is set and before the event is sent, so the handler runs
  // later than the press it is told of.
  time += late;
  element.dispatchEvent(event);
}

async function doubleClick(name: string | RegExp): Promise<void> {
  const element = button(name).element();
  click(element);
  await nextFrame();
  // No time is added between the two presses, so both bear the same stamp, though the second is
  // heard 800 ms later. The element was looked up once, because its label may have changed by now.
  click(element, 800);
}

test('more pictures than the button has said are not bought before it has said so, nor by the rest of a double click', async () => {
  answers['img:write'] = storePicture;
  openPanelProject();
  const params = { engineId: 'custom', model: 'flux-pro', batch: 1 };
  const generator = buildGeneratorGroup({
    id: 'more',
    type: 'generator',
    x: 480,
    y: 100,
    textOnly: true,
    prompt: '木屋',
    params,
  });
  afterMutation();
  await nextFrame();
  const pressed = button(/生成 1 张/).element();
  // Set without a redraw, so the button still announces 1 while the node would make 2.
  generator.vdParams.batch = 2;
  time += 600;
  click(pressed);
  await nextFrame();
  // This press has the stamp at which the confirmation was asked for. The difference is 0, below
  // the 500 ms given for reading, so it is dropped.
  click(pressed);
  expect([toasts().at(-1), workOn(generator)]).toEqual(['现在共 2 张，请再点一次确认', undefined]);
  // 600 ms exceed those 500, and the redrawn button now says 2, so this press buys.
  time += 600;
  click(button(/生成 2 张/).element());
  await vi.waitFor(() => expect(workOn(generator)).toBeUndefined());
  expect(engine.calls.length).toBe(2);
  // The next test expects no calls at all.
  engine.calls.length = 0;
});

test('settings that come out of a merged card are seen before anything is made by them', async () => {
  openPanelProject();
  const generator = await putGenerator(1);
  buildParamGroup({ id: 'param', type: 'param', params: { styleId: 'wabi', styleName: '侘寂' } });
  connect({ from: 'param', to: 'generator', port: 'params' });
  setSelection(['camera 0', 'param'].flatMap((id) => nodeById(id) ?? []));
  // The photograph and the settings are now inside one merged card, which has to be expanded
  // before a run can read them.
  toggleCollapseSelection();
  focusCanvasNode(generator);
  await nextFrame();
  time += 600;
  click(button(/生成 1 张/).element());
  // The count is still 1, so it is the changed settings that call for the confirmation.
  await vi.waitFor(() => expect(toasts().at(-1)).toBe('展开后由参数节点控制设置，请再点一次确认'));
  expect([engine.calls.length, workOn(generator)]).toEqual([0, undefined]);
});

test('a double click begins a run, and another one ends it; the button keeps the focus', async () => {
  answers['img:write'] = storePicture;
  openPanelProject();
  const params = { engineId: 'custom', model: 'flux-pro', batch: 1 };
  const record = { id: 'generator', type: 'generator', x: 480, y: 100, textOnly: true, prompt: '海边的木屋', params };
  const generator = buildGeneratorGroup(record);
  afterMutation();
  await nextFrame();
  // The engine puts the real function here when it is asked, so `answer` may be called only after
  // the request has been seen.
  let answer = () => {};
  engine.fates = [() => new Promise((resolve) => (answer = () => resolve(picture(1))))];
  // Tools press what starts a run, and would end it by the same button.
  const starts = () => document.querySelectorAll('.generator-panel .gen-cta[data-generate]').length;
  expect(starts()).toBe(1);
  await doubleClick(/生成 1 张/);
  await vi.waitFor(() => expect(engine.calls.length).toBe(1));
  await nextFrame();
  expect(starts()).toBe(0);
  const pressed = button('取消生成').element() as HTMLElement;
  pressed.focus();
  answer();
  await vi.waitFor(() => expect(workOn(generator)).toBeUndefined());
  await nextFrame();
  // Compared by identity: the same element has to serve for both labels, or the focus would be
  // lost.
  expect(document.activeElement).toBe(pressed);
  // Meant for the run that has just ended.
  click(pressed);
  // The two nodes are the generator and its one result. On the mocked clock this press falls at
  // the very moment the run ended, and it must not start another.
  expect([workOn(generator), nodes.length]).toEqual([undefined, 2]);

  // This request is never answered, so only the button can end the run.
  engine.fates = [() => new Promise(() => undefined)];
  for (const isBusy of [true, false]) {
    time += 600;
    await doubleClick(isBusy ? /生成 1 张/ : '取消生成');
    expect(workOn(generator) !== undefined).toBe(isBusy);
  }
});
