/*
 * Tries out how pictures reach the nodes that take them: dragged on the canvas with the mouse,
 * dragged in as files or from a list, and pasted. Two kinds are registered for this, a panel with
 * one zone and a card, and both write what they receive into one shared list. The tests compare
 * that list with the toasts, the number of nodes, the place of the dragged picture and what shines
 * before it is let go. List and fullness are reset before each test.
 */
import { html } from 'lit-html';
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import '../../../page/styles/index.css';
import { buildCard } from '../../cards/card';
import { buildImageNode } from '../../kinds/image/image-node';
import { afterMutation } from '../../stage/after-mutation';
import type { CanvasNode } from '../../stage/canvas-node';
import { placeholderPicture } from '../../stage/media/pictures';
import type { GivenPictures } from '../../stage/node-creation';
import { type NodeKind, registerNodeKind } from '../../stage/node-kinds';
import { nodes } from '../../stage/node-list';
import { nextFrame, putCard } from '../../stage/test-canvas';
import { mouse } from '../../stage/test-mouse';
import { setView } from '../../stage/view/view';
import { hands } from '../../test-hands';
import { openFreshProject, openTestNodes, pictureURL, toasts } from '../../test-nodes';
import { buildPanelNode } from '../panels/panel-node';
import { setSelection } from '../selection/selection';
import { carryPictures } from './carried-pictures';

await page.viewport(800, 600);
openTestNodes();

/** What the two kinds have been given: where, and what. */
let given: string[] = [];
/**
 * Both kinds read this at the moment they are asked for room, so a test can fill them halfway
 * through.
 */
let isFull = false;

const taking: Pick<NodeKind, 'takePictures' | 'hasRoomForPictures'> = {
  takePictures({ vdId }, { nodes, incoming }: GivenPictures, zone) {
    const pictures = [...nodes.map((node) => node.vdId), ...incoming.map(({ fileName = '…' }) => fileName)];
    // A card is given an empty zone, which leaves two spaces in a row, as in 'colours  photo'.
    given.push([vdId, zone, ...pictures].join(' '));
    // Thrown only after the entry is written, so a failed handover still counts in the list.
    // givePictures catches it and turns it into a toast.
    if (pictures.includes('坏.png')) throw new Error('无法读取');
  },
  hasRoomForPictures: () => !isFull,
};
const write = ({ vdId: id, vdType: type }: CanvasNode) => ({ id, type });
registerNodeKind({
  ...taking,
  type: 'board',
  write,
  build: (record) => buildPanelNode(record, {}),
  panel: {
    class: () => 'board',
    size: () => ({ width: 300, height: 400 }),
    // The value of data-picture-zone is what arrives as the zone. At 80 pixels high it leaves most
    // of the 400 pixels of the panel free, which the test of a drop beside the zones needs.
    render: () => ({ title: '材质', body: html`<div data-picture-zone="floor" style="height: 80px">地面</div>` }),
  },
});
const buildCardNode: NodeKind['build'] = (record) =>
  buildCard(record, { width: 150, height: 150, fields: {}, face: () => [] });
registerNodeKind({ ...taking, type: 'colours', write, build: buildCardNode });

/** A picture of 40 × 41 in the corner, a panel on the right, a card that takes pictures and one that does not. */
beforeEach(async () => {
  openFreshProject();
  // With this view, positions on the canvas and points of the page are the same numbers.
  setView({ x: 0, y: 0, scale: 1 });
  given = [];
  isFull = false;
  buildPanelNode({ id: 'board', type: 'board', x: 450, y: 100 }, {});
  await buildCardNode({ id: 'colours', type: 'colours', x: 200, y: 50 }, { deferMedia: false });
  putCard('plain', 200, 300, 150, 150);
  const picture = buildImageNode({ id: 'photo', type: 'image', x: 20, y: 20 }, placeholderPicture());
  picture.scale({ x: 0.1, y: 0.1 });
  afterMutation();
  await nextFrame();
});

const zone = () => document.querySelector<HTMLElement>('[data-picture-zone]');
const middleOfZone = (): [number, number] => {
  const { x, y, width, height } = zone()?.getBoundingClientRect() ?? new DOMRect();
  return [x + width / 2, y + height / 2];
};
/**
 * First the zone, which is marked by a class, then the card, which is drawn on the canvas and can
 * only shine through the glow layer. A missing layer, or one without width, counts as dark.
 */
const isLit = () => [
  !!zone()?.matches('.graph-drop-ready'),
  (document.querySelector<HTMLCanvasElement>('.selection-glow')?.width ?? 0) > 0,
];
const place = () => nodes.find(({ id }) => id === 'photo')?.sceneNode.position();

/** Drags the picture to a point; answers whether the zone, and a card, shine before it is let go. */
async function dragTo(x: number, y: number): Promise<boolean[]> {
  // The picture lies at 20, 20, so it is held 20 pixels in from its left and top edges. Let go at
  // x, y, it comes to lie at x - 20, y - 20.
  await mouse.press(40, 40);
  // A stop on empty canvas, between the two cards, before the drag reaches its goal.
  await mouse.move(300, 260);
  await mouse.move(x, y);
  await nextFrame();
  // Read while the button is still down, since the offer ends with the drop.
  const lit = isLit();
  await mouse.release(x, y);
  return lit;
}

test('a picture of the canvas that is dragged to what takes it stays where it was; anywhere else it lies where it is let go', async () => {
  expect(await dragTo(...middleOfZone())).toEqual([true, false]);
  expect(await dragTo(250, 100)).toEqual([false, true]);
  expect([given, place()]).toEqual([['board floor photo', 'colours  photo'], { x: 20, y: 20 }]);

  // Without room, targetOfDragged finds no target, and the drop is an ordinary move: 250 - 20 and
  // 100 - 20 give 230, 80. Nobody is told, because givePictures is not reached.
  isFull = true;
  expect(await dragTo(250, 100)).toEqual([false, false]);
  expect([given.length, toasts(), place()]).toEqual([2, [], { x: 230, y: 80 }]);
});

// Three ways to be no target. The first point hits the panel but no zone, the second a card that
// takes no pictures. At the third, one picture among two dragged nodes is not enough for a card,
// which wants pictures alone.
test.each([
  ['a panel beside its zones', 600, 450, []],
  ['a card of another kind', 250, 350, []],
  ['a card, together with other nodes', 250, 100, ['plain']],
])('a picture can be laid on %s', async (_, x, y, along) => {
  setSelection(nodes.flatMap(({ id, sceneNode }) => (['photo', ...along].includes(id) ? [sceneNode] : [])));
  expect(await dragTo(x, y)).toEqual([false, false]);
  expect([given, toasts(), place()]).toEqual([[], [], { x: x - 20, y: y - 20 }]);
});

const file = async (name: string, type = 'image/png') =>
  new File([await (await fetch(pictureURL(30, 20))).blob()], name, { type });

/** What the browser does while something is dragged over an element, and when it is let go there. */
function dropOn(
  element: Element | null,
  [clientX, clientY]: [number, number],
  fill: (event: DragEvent) => void,
): boolean[] {
  const dataTransfer = new DataTransfer();
  const event = (type: string) =>
    new DragEvent(type, { dataTransfer, clientX, clientY, bubbles: true, cancelable: true });
  fill(event('dragstart'));
  element?.dispatchEvent(event('dragover'));
  const lit = isLit();
  element?.dispatchEvent(event('drop'));
  return lit;
}

test('files, the clipboard and the list beside the canvas bring pictures to the same places', async () => {
  const files = await Promise.all([file('木.png'), file('合同.pdf', 'application/pdf')]);
  const withFiles = ({ dataTransfer }: DragEvent) => files.forEach((each) => void dataTransfer?.items.add(each));
  // The point 0, 0 lies far from the zone: the element that the event reaches decides, not the
  // point.
  expect(dropOn(zone(), [0, 0], withFiles)).toEqual([true, false]);
  hands.drop(files.slice(0, 1), { x: 250, y: 100 });
  const photo = nodes.flatMap(({ id, sceneNode }) => (id === 'photo' ? [sceneNode] : []));
  dropOn(zone(), [0, 0], (event) => carryPictures(event, photo));
  expect(given).toEqual(['board floor 木.png 合同.pdf', 'colours  木.png', 'board floor photo']);

  // Pasting names no point, so the pictures go to what lies under the mouse, which therefore has
  // to be moved there first.
  await mouse.move(...middleOfZone());
  hands.pasteFiles(files.slice(0, 1));
  await vi.waitFor(() => expect(given.at(-1)).toBe('board floor 木.png'));
  expect([nodes.length, toasts()]).toEqual([4, []]);
});

test('several files come onto the canvas, also above a card: it does not offer to take them', async () => {
  const files = [await file('木.png'), await file('石.png')];
  // A single file dropped at this same point goes to the card. Two become nodes of their own,
  // which makes 6 out of 4.
  const lit = dropOn(document.getElementById('canvas-mount'), [250, 100], ({ dataTransfer }) => {
    for (const each of files) dataTransfer?.items.add(each);
  });
  await vi.waitFor(() => expect(toasts()).toEqual(['已导入 2 张并排开展开']));
  expect([lit, given, nodes.length]).toEqual([[false, false], [], 6]);
});

test('what cannot take a file now says so, and why it has failed', async () => {
  hands.drop([await file('坏.png')], { x: 250, y: 100 });
  await vi.waitFor(() => expect(toasts()).toEqual(['拖入图片失败：无法读取']));
  // A refusal comes before takePictures is called, so the list stays at the one failed entry. The
  // refused file does not become a node, either.
  isFull = true;
  hands.drop([await file('木.png')], { x: 250, y: 100 });
  await vi.waitFor(() => expect(toasts().at(-1)).toBe('这个节点当前不需要再添加图片'));
  expect([given.length, nodes.length]).toEqual([1, 4]);
});
