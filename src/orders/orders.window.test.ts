import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { deleteNodes } from '../canvas/editing/history/deletion';
import { setSelection } from '../canvas/editing/selection/selection';
import { toggleCollapseSelection } from '../canvas/kinds/groups/collapse';
import { expandCollapsedCard } from '../canvas/kinds/groups/expand';
import { groupsOnCanvas } from '../canvas/kinds/groups/group-node';
import { followMutations } from '../canvas/stage/after-mutation';
import { clearScene } from '../canvas/stage/clearing';
import { registerRecordWriter, tellOfSave } from '../canvas/stage/into-project';
import { readShownPicture, type ShownPicture, shownPicture } from '../canvas/stage/media/outputs';
import { loadImageElement } from '../canvas/stage/media/pictures';
import { mediaNodeSource } from '../canvas/stage/media/sources';
import { canvasNodes, nodeById, nodes } from '../canvas/stage/node-list';
import { type ProjectScope, requireProject } from '../canvas/stage/project-scope';
import {
  openFreshProject,
  openProject,
  openTestNodes,
  pictureURL,
  putNode,
  storePicture,
  toasts,
} from '../canvas/test-nodes';
import type { NewRecords } from '../contract/canvas-state';
import { asRecord, parseJSON } from '../contract/plain';
import type { ServiceReply } from '../contract/services';
import { EngineError } from '../providers/engine-error';
import { StillComing } from '../providers/requests/cancelling';
import { generate } from '../providers/requests/generate';
import { type FoundLayers, layersIn } from '../providers/requests/layer-answer';
import { unsavedProjects, workEnded } from '../shell/lasting-work';
import { placeErrorCard } from './failed/error-cards';
import { type ErrorNode, isErrorNode } from './failed/error-node';
import { explain } from './failed/explanation';
import { registerFinish } from './finishing';
import { registerAnswer } from './kept-answers';
import type { Order } from './order-record';
import type { Step } from './order-steps';
import { orderPicture, orderPictures, ordersAtHand } from './orders';
import { bringWaiting } from './retrying/recovery';
import { retryErrorNode } from './retrying/retry';
import { openTestEngine, picture, refusal } from './test-engine';
import { Undelivered } from './undelivered';

/**
 * Keyed by the name of the request. A test swaps an entry to change how that request is answered
 * from then on, even in the middle of a run.
 */
const answers = openTestNodes();
/**
 * Works with the same table of answers. Its kept map is what restart renames, its calls show how
 * often the service was really asked, and its fates decide how a call ends.
 */
const engine = openTestEngine(answers);

/**
 * Replaced by restart, so helpers read it when they are called and must not hold on to an earlier
 * value.
 */
let scope: ProjectScope;
/** Why the last step of a masked edit fails, and how often it has been tried. */
let trouble: Error | null = null;
let tries = 0;
beforeEach(async () => {
  trouble = null;
  openFreshProject();
  tries = 0;
  // Set anew before each test, because some of them replace it with an answer that refuses.
  answers['img:write'] = storePicture;
  // Pure red, so that redness can tell the untouched room from whatever has been drawn over it.
  await putNode({ id: 'room', type: 'image', x: 0, ow: 60, oh: 40, src: pictureURL(60, 40, '#ff0000'), label: '客厅' });
  const open = requireProject();
  if (open) scope = open;
});

const card = { width: 600, height: 400 };
const errors = () => canvasNodes().filter(isErrorNode);
/**
 * An error card has no label and shows up as undefined, so one list tells both which pictures are
 * there and whether a card stands among them.
 */
const labels = () => nodes.map(({ sceneNode }) => sceneNode.vdLabel);

/**
 * The application has ended: what it had ordered lies on the disk, and the page that comes next knows nothing of it. This
 * one does, so that orders and project have other names from now on.
 */
function restart(): void {
  // The new project has to be open before the scope is read, since the kept orders are given that
  // scope's id below.
  openProject(`${scope.project.name}'`);
  scope = requireProject() ?? scope;
  // Goes over a copy: the loop adds renamed entries to the same map, and a live iteration would
  // come to those too and rename them without end.
  for (const [id, { note = '', reply }] of [...engine.kept]) {
    const order = { ...asRecord(parseJSON(note)), projectId: scope.project.id };
    engine.kept.delete(id);
    engine.kept.set(`${id}'`, { note: JSON.stringify(order), reply });
    // The card on the canvas refers to its order by id, so it has to be renamed along with the
    // kept entry or the two would no longer match.
    for (const each of errors()) if (each.vdOrderId === id) each.vdOrderId += "'";
  }
  // Comes last, because whoever hears it looks through the kept orders, which must already carry
  // the new project id.
  dispatchEvent(new Event('project-ready'));
}

/** A masked edit: the left half comes from the service, the right half stays as it was. */
interface Repaint extends Step {
  /**
   * The same name as in registerFinish below; it is how an order that has only its note left finds
   * the code for its last step.
   */
  step: 'test-repaint';
  room: ShownPicture | null;
}

registerFinish<Repaint>('test-repaint', async ({ room }, { scope: project, address }) => {
  // Counted before the step can throw, so failed attempts are included.
  tries += 1;
  if (trouble) throw trouble;
  const canvas = new OffscreenCanvas(60, 40);
  const context = canvas.getContext('2d');
  context?.drawImage(await loadImageElement((room && (await readShownPicture(project, room))) ?? ''), 0, 0);
  // Drawn second and scaled to 30 by 40, it covers the left half alone. The other way round, the
  // room would hide it entirely.
  context?.drawImage(await loadImageElement(address), 0, 0, 30, 40);
  return new File([await canvas.convertToBlob()], 'repaint.png', { type: 'image/png' });
});

const repaint = () => {
  // The room's picture is noted as the order is placed, so the last step does not depend on the
  // node still being on the canvas.
  const finish: Repaint = { step: 'test-repaint', room: shownPicture(nodeById('room')) };
  const describe = () => ({ label: '局部重绘', x: 900, y: 0, source: 'room' });
  return orderPicture(scope, { describe, card, finish }, (delivery) =>
    generate('custom', { prompt: '换一张沙发', delivery }),
  );
};

/** Where a picture is red, the room is still seen. */
async function redness(picture: unknown): Promise<boolean[]> {
  const canvas = new OffscreenCanvas(60, 40);
  const context = canvas.getContext('2d');
  context?.drawImage(await loadImageElement(String(picture)), 0, 0);
  // One pixel in each half, at x 10 and x 50. A proper repaint gives [false, true]: the left is
  // the service's picture, the right is still the red room.
  return [10, 50].map((x) => context?.getImageData(x, 20, 1, 1).data.join() === '255,0,0,255');
}

test('a picture whose last step fails is not shown as it was made, and is finished later without a second order', async () => {
  trouble = new Error('原图正被其他程序占用');
  // The rejection is turned into a value, since the card is made from it.
  const failure = await repaint().catch((reason) => reason);
  expect(failure).toBeInstanceOf(Undelivered);
  await placeErrorCard(scope, { box: () => ({ x: 900, y: 0, ...card }), failure, sourceId: 'room' });
  restart();
  // The first try was made by repaint itself, the second follows from the restart without anybody
  // asking.
  await vi.waitFor(() => expect(tries).toBe(2));
  // The card is picked up only after that second try has ended, so that the retry does not run
  // into it.
  await workEnded(scope);
  const [left] = errors();
  await retryErrorNode(left as ErrorNode);
  expect([labels(), errors()]).toEqual([['客厅', undefined], [left]]);

  trouble = null;
  await retryErrorNode(left as ErrorNode);
  // The single call shows that the finished picture was made from the kept reply and not ordered
  // anew.
  expect([labels(), errors(), engine.calls.length]).toEqual([['客厅', '局部重绘'], [], 1]);
  expect(await redness(mediaNodeSource(nodes[1]?.sceneNode))).toEqual([false, true]);
  // Word of a save lets the kept order go, as the picture is then part of the saved project.
  tellOfSave(scope);
  await vi.waitFor(() => expect(engine.kept.size).toBe(0));
});

test('on a full disk, a picture waits for its last step as long as the application runs', async () => {
  trouble = new Error('磁盘已满');
  const failure = await repaint().catch((reason) => reason);
  // Nothing is left of the order outside memory, so the retry below has to do with what the
  // running application still holds.
  engine.kept.clear();
  await placeErrorCard(scope, { box: () => ({ x: 900, y: 0, ...card }), failure, sourceId: 'room' });
  trouble = null;
  await retryErrorNode(errors()[0] as ErrorNode);
  expect([labels(), errors(), engine.calls.length]).toEqual([['客厅', '局部重绘'], [], 1]);
});

test('a picture is finished with those of its own project, also when that has been left', async () => {
  const written: NewRecords[] = [];
  // Push returns the new length, so the writer reports success while the records are collected for
  // inspection.
  registerRecordWriter(async (_, records) => written.push(records()) > 0);
  const run = repaint();
  // The order is under way but not awaited: the scene is emptied and another project opened before
  // its last step has run.
  clearScene();
  openProject('茶室');
  await run;
  expect(await redness(written[0]?.nodes[0]?.src)).toEqual([false, true]);
});

test('what its last step finds to be no result is not kept for later', async () => {
  trouble = new EngineError('no-picture', '模型把遮罩画进了结果');
  // The very same error comes out, not wrapped in Undelivered, because there is nothing left to
  // deliver later.
  await expect(repaint()).rejects.toBe(trouble);
  await vi.waitFor(() => expect([engine.kept.size, nodes.length]).toEqual([0, 1]));
});

registerAnswer<FoundLayers, Step>('test-layers', {
  read: (reply, delivery) => layersIn(reply, { delivery }),
  describe: ({ images, missing }) => ({
    missing,
    pictures: images.map(({ place, dataURL, name }) => ({
      place,
      address: dataURL,
      // Layers stand side by side, 700 apart: places 0, 1 and 2 are put at x 900, 1600 and 2300,
      // which leaves 100 between cards 600 wide.
      describe: () => ({ label: name, x: 900 + place * 700, y: 0, source: 'room' }),
    })),
  }),
});

test('of many pictures in an answer each is what its own words say; those that are missing follow, and no others', async () => {
  const names = ['背景', '沙发', '落地灯'];
  // Widths of 60, 61 and 62 make the addresses differ, so the writer below can refuse exactly the
  // second picture.
  const pictures = names.map((_, place) => ({ address: pictureURL(60 + place, 40), size: { w: 60 + place, h: 40 } }));
  const data = names.map((name, place) => ({ name, b64_json: pictures[place]?.address }));
  const reply: ServiceReply = { status: 200, type: 'application/json', text: JSON.stringify({ data }), pictures };
  answers['img:write'] = (given: { dataURL: string }) =>
    given.dataURL === pictures[1]?.address ? { ok: false, msg: '磁盘已满' } : storePicture(given);
  const ordered = { card, image: { label: '图层', x: 900, y: 0, source: 'room' }, pictures: { step: 'test-layers' } };
  const { placed, failure } = await orderPictures(scope, ordered, async (delivery) => {
    // This order does not go through generate, so the reply is put beside the note by hand; the
    // spread keeps the note that is already there.
    engine.kept.set(delivery, { ...engine.kept.get(delivery), reply });
    return layersIn(reply, { delivery });
  });
  expect(labels()).toEqual(['客厅', '背景', '落地灯']);
  expect(failure).toMatchObject({ order: placed[0]?.id, message: '磁盘已满' });

  tellOfSave(scope);
  // Places, not counts: 0 and 2 have arrived, 1 is still owed. The note must say so before the
  // restart, or the later run could not know what to leave out.
  await vi.waitFor(() => expect([...engine.kept.values()][0]?.note).toContain('"done":[0,2]'));
  // Place 0 is done and then deleted by the user, so bringing it back after the restart would be
  // wrong. Only the sofa at place 1 is added, at the end of the list.
  deleteNodes(new Set([placed[0]?.id ?? '']));
  answers['img:write'] = storePicture;
  restart();
  await vi.waitFor(() => expect(labels()).toEqual(['客厅', '落地灯', '沙发']));
  tellOfSave(scope);
  await vi.waitFor(() => expect(engine.kept.size).toBe(0));
});

test('an order of an earlier version still brings the picture that came along', async () => {
  const urls = ['https://cdn.example/1.png', 'https://cdn.example/2.png'];
  // The reply below carries addresses but no pictures, so they have to be fetched one by one
  // through this request.
  answers['service:picture'] = ({ url }: { url: string }) => ({
    ok: true,
    picture: { address: pictureURL(60 + urls.indexOf(url), 40), size: { w: 60, h: 40 } },
  });
  const image = { label: '高清放大', x: 900, y: 0 };
  // The second picture's words lie in a field that the Order type does not have, hence the widened
  // type. The project id given here is replaced by restart.
  const order: Order & { twin: unknown } = { projectId: '别墅', image, card, twin: { ...image, label: '锐化版' } };
  const text = JSON.stringify({ data: urls.map((url) => ({ url })) });
  const reply = { status: 200, type: 'application/json', text, pictures: [] };
  engine.kept.set('earlier', { note: JSON.stringify(order), reply });
  restart();
  await vi.waitFor(() => expect(labels()).toEqual(['客厅', '高清放大', '锐化版']));
  expect(toasts().at(-1)).toBe('已取回上次生成的 2 张图片');
});

/** A picture that has been made, and lies with its service. */
const orderAway = async (answer: object = { ok: false, msg: '生成图片下载失败：HTTP 404' }) => {
  const url = 'https://cdn.example/away.png';
  const text = JSON.stringify({ data: [{ url }] });
  // The order itself succeeds, yet the reply names just an address. Fetching the picture is a
  // separate request, and that is what fails.
  engine.fates = [async () => ({ ok: true, reply: { status: 200, type: 'application/json', text, pictures: [] } })];
  answers['service:picture'] = () => answer;
  const describe = () => ({ label: '远处', x: 900, y: 0, source: 'room' });
  const failure = await orderPicture(scope, { describe, card }, (delivery) =>
    generate('custom', { prompt: '客厅', delivery }),
  ).catch((reason) => reason);
  expect(failure).toBeInstanceOf(Undelivered);
  await placeErrorCard(scope, { box: () => ({ x: 900, y: 0, ...card }), failure, sourceId: 'room' });
  return failure.order;
};
/**
 * From here on the picture can be fetched; an order already waiting finds it at its next try.
 */
const handOut = () => {
  answers['service:picture'] = () => ({
    ok: true,
    picture: { address: pictureURL(60, 40), size: { w: 60, h: 40 } },
  });
};

test('a picture that its service does not hand out is asked for again, less and less often, and counts as coming', async () => {
  restart();
  // Just these two are faked, so that the pauses between tries pass at once while other
  // asynchronous work runs as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    const id = await orderAway();
    // Wrapped after the order has failed, so the fetch that led to the card is not counted.
    const asked = vi.fn(answers['service:picture']);
    answers['service:picture'] = asked;
    expect(ordersAtHand(scope)).toMatchObject([{ id }]);
    // Added up, there is one try by 15 seconds, still one at 30 and a second by 37.5. The pause
    // between the two is therefore longer than the wait for the first.
    for (const [passed, times] of [
      [15_000, 1],
      [15_000, 1],
      [7500, 2],
    ] as const) {
      await vi.advanceTimersByTimeAsync(passed);
      await vi.waitFor(() => expect(asked).toHaveBeenCalledTimes(times));
      await workEnded(scope);
    }
    expect([labels(), errors().length]).toEqual([['客厅', undefined], 1]);
    handOut();
    await vi.advanceTimersByTimeAsync(60_000);
    await vi.waitFor(() => expect([labels(), errors().length]).toEqual([['客厅', '远处'], 0]));
    expect([ordersAtHand(scope), engine.calls.length]).toEqual([[], 1]);
  } finally {
    // Also after a failed expectation, or the tests that follow would wait on a clock that stands
    // still.
    vi.useRealTimers();
  }
});

test('a picture of which only half was there comes though its card is merged, and the card does not come back', async () => {
  restart();
  // Cut after 60 characters, the address arrives with a reply that says ok but cannot be shown as
  // a picture.
  const half = pictureURL(60, 40).slice(0, 60);
  const id = await orderAway({ ok: true, picture: { address: half, size: null } });
  await putNode({ id: 'other', type: 'image', x: 0, y: 900, ow: 60, oh: 40, src: pictureURL(60, 40) });
  // It is being looked for as the card is merged.
  const ask = answers['service:picture'];
  let answer: (() => void) | undefined;
  // The reply is held back until answer is called, which leaves time to merge the card while the
  // request is open.
  answers['service:picture'] = () => new Promise((resolve) => (answer = () => resolve(ask?.({} as never))));
  const looking = bringWaiting([id]);
  // As soon as answer is set, the request has been made and is waiting.
  await vi.waitUntil(() => answer);
  // A node that is not found becomes an empty list and is flattened away, so the selection holds
  // nodes only.
  setSelection([...errors(), ...[nodeById('other') ?? []].flat()]);
  toggleCollapseSelection();
  const [group] = groupsOnCanvas();
  answer?.();
  await looking;
  // This try fails as well, with the card already inside the group. It must neither put up a new
  // card nor leave the project with unsaved work.
  await vi.waitFor(() => expect([errors(), unsavedProjects()]).toEqual([[], []]));
  handOut();
  await bringWaiting([id]);
  // The picture takes the id of its order, so it can be found without knowing where it was put.
  expect(nodeById(id)).toBeDefined();
  if (group) await expandCollapsedCard(group);
  // Sorted on both sides, as the order after expanding does not matter here. The undefined entry
  // is the other picture, which was given no label.
  expect([labels().sort(), errors()]).toEqual([[undefined, '客厅', '远处'].sort(), []]);
});

test.each([
  ['cancelled', new DOMException('', 'AbortError'), '已取回取消前下单的「全景」'],
  ['waited for too long', new Error('超过 3 分钟'), '已取回上次生成的「全景」'],
])('what its service still works on comes when its order is %s', async (_, reason, said) => {
  restart();
  const describe = () => ({ label: '全景', x: 900, y: 0, source: 'room' });
  const failure = await orderPicture(scope, { describe, card }, async (delivery) => {
    // The service's answer is already at hand when the order fails, marked as still being worked
    // on; the spread supplies the reply.
    engine.kept.set(delivery, { ...engine.kept.get(delivery), isAtService: true, ...picture(1) });
    throw reason;
  }).catch((each) => each);
  expect(failure).toBeInstanceOf(failure.name === 'AbortError' ? StillComing : Undelivered);
  // Only the order that was not cancelled is asked for by hand. The cancelled one has to arrive by
  // itself.
  if (failure instanceof Undelivered) {
    expect(explain(failure)).toContain('服务还在生成这张图片');
    await bringWaiting([failure.order]);
  }
  await vi.waitFor(() => expect([labels(), toasts().at(-1)]).toEqual([['客厅', '全景'], said]));
});

test('a picture that is looked for as its project is left gets no second card there', async () => {
  restart();
  const id = await orderAway();
  const ask = answers['service:picture'];
  let answer: (() => void) | undefined;
  answers['service:picture'] = () => new Promise((resolve) => (answer = () => resolve(ask?.({} as never))));
  const looking = bringWaiting([id]);
  await vi.waitUntil(() => answer);
  // Collected from here on, so anything written for the project that was left would show up in
  // this list.
  const written: NewRecords[] = [];
  registerRecordWriter(async (_, records) => written.push(records()) > 0);
  clearScene();
  openProject('茶室');
  answer?.();
  await looking;
  // The fetch fails again after the project has been left. Its card is already there, so no record
  // may be added.
  expect(written).toEqual([]);
});

test('what is cancelled and then refused leaves a canvas alone that is still being built', async () => {
  restart();
  let answer = () => {};
  // The refusal is held back until the order has been cancelled and another project has been
  // opened.
  engine.fates = [() => new Promise((resolve) => (answer = () => resolve(refusal(400, 'safety system'))))];
  const cancelling = new AbortController();
  const describe = () => ({ label: '客厅 1', x: 900, y: 0, source: 'room' });
  const coming = orderPicture(scope, { describe, card }, (delivery) =>
    generate('custom', { prompt: '客厅', delivery, signal: cancelling.signal }),
  ).catch((reason) => reason);
  await vi.waitFor(() => expect(engine.calls.length).toBe(1));
  cancelling.abort();
  expect(await coming).toBeInstanceOf(StillComing);
  clearScene();
  openProject('茶室');
  const seen = vi.fn();
  // The follower is taken off again when the test ends, so that it does not hear the mutations of
  // later tests.
  onTestFinished(followMutations('labels', seen));
  answer();
  await vi.waitFor(() => expect(engine.kept.size).toBe(0));
  // That nothing happens cannot be waited for, so a late mutation is given 50 milliseconds to show
  // itself.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(seen).not.toHaveBeenCalled();
});

test('who comes back to a project while a picture is made finds no failure card for it', async () => {
  openProject('归来');
  scope = requireProject() ?? scope;
  let answer = () => {};
  engine.fates = [() => new Promise((resolve) => (answer = () => resolve(picture(1))))];
  const describe = () => ({ label: '客厅 1', x: 900, y: 0, source: 'room' });
  const coming = orderPicture(scope, { describe, card }, (delivery) =>
    generate('custom', { prompt: '客厅', delivery }),
  );
  await vi.waitFor(() => expect(engine.calls.length).toBe(1));
  // Tells of an opened project while the request is still running in this same page, which is what
  // coming back looks like to the code that searches for kept orders.
  dispatchEvent(new Event('project-ready'));
  await new Promise((resolve) => setTimeout(resolve, 100));
  // An order without a reply is not taken for lost while its request is open: no card appears, and
  // the entry stays kept for the answer to come.
  expect([errors(), engine.kept.size]).toEqual([[], 1]);
  answer();
  await coming;
  expect([labels(), errors()]).toEqual([['客厅', '客厅 1'], []]);
});
