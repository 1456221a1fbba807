/*
 * Checks how rooms are given to pictures, what follows them, and what the space block says of it.
 * Each test starts with the same small canvas, in which the living room's reference is the picture
 * `other`. Most tests call `applyRoomToSelection()` or `styleNodeFor()` directly and compare
 * rooms, references and messages; the panel's own tests draw the block with `shown()` and use its
 * controls. The materials registered by one test stay registered for those after it.
 */
import { render } from 'lit-html';
import { beforeEach, expect, test } from 'vitest';
import { rebuildCollapsedNode } from '../../../canvas/kinds/groups/group-card';
import { buildImageNode } from '../../../canvas/kinds/image/image-node';
import { afterMutation } from '../../../canvas/stage/after-mutation';
import { undo } from '../../../canvas/stage/history/history';
import { placeholderPicture } from '../../../canvas/stage/media/pictures';
import { nodeById } from '../../../canvas/stage/node-list';
import { nodeReferences, setNodeReferences } from '../../../canvas/stage/node-references';
import { currentRoom, setCurrentRoom } from '../../../canvas/stage/state-sections';
import { openFreshProject, openTestNodes, toasts } from '../../../canvas/test-nodes';
import { part } from '../../../shell/page-elements';
import { buildGeneratorGroup } from '../../generator/generator-node';
import { startVariants } from '../../variants/start-variants';
import { rebuildVariant } from '../../variants/variant-card';
import { applyRoomToSelection } from './assigning';
import { registerRoomMaterials } from './room-materials';
import { styleNodeFor } from './room-references';
import { spaceBlock } from './space-block';

openTestNodes();
startVariants();

/**
 * Throws for an unknown id, so that a misspelt one fails by its name and not as a puzzling
 * comparison with `undefined`.
 */
const node = (id: string) => {
  const found = nodeById(id);
  if (!found) throw new Error(`${id} is not on the canvas`);
  return found;
};
const roomsOf = (...ids: string[]) => ids.map((id) => node(id).vdRoom);

/** Two pictures in the living room, one of them with a result; one in the bedroom, one nowhere. */
beforeEach(() => {
  openFreshProject();
  const rooms = { living: '客厅', other: '客厅', bedroom: '卧室', nowhere: '' };
  for (const [id, room] of Object.entries(rooms)) buildImageNode({ id, type: 'image', room }, placeholderPicture());
  const made = { type: 'variant', room: '客厅', source: 'living', results: [], styleName: '侘寂' };
  // Version 7 is that of the reference below and 6 is not, so the panel counts one result as used
  // and one as stale.
  rebuildVariant({ ...made, id: 'made', refVersion: 7 });
  rebuildVariant({ ...made, id: 'earlier', source: 'other', refVersion: 6 });
  // The time only has to differ from 0, for which the panel would show no clock time.
  setNodeReferences({ anchor: null, rooms: { 客厅: { nodeId: 'other', time: 1, version: 7 } } });
  setCurrentRoom('客厅');
  // Called without a message, so that the tests can compare the complete list of toasts.
  afterMutation();
});

const place = document.body.appendChild(document.createElement('div'));

function shown(...ids: string[]): string {
  // Drawing into one place updates the last drawing instead of adding a second block with the same
  // ids.
  render(spaceBlock(ids.map(node)), place);
  return place.textContent.replace(/\s+/g, ' ');
}

test('a picture takes its results along, and the last one its room’s reference; an undo brings the rooms back', async () => {
  const before = nodeReferences();
  // A generator is in the living room, too, but must not count as staying there; otherwise the
  // reference could not move with the last picture below.
  buildGeneratorGroup({ id: 'words', type: 'generator', textOnly: true, room: '客厅' });
  // `made` follows its source, which gives 2 pictures. `other` stays behind, so the room is not
  // empty and keeps its reference.
  applyRoomToSelection([node('living')], '书房');
  expect(roomsOf('living', 'made', 'other', 'earlier')).toEqual(['书房', '书房', '客厅', '客厅']);
  expect([currentRoom(), nodeReferences(), toasts()]).toEqual(['书房', before, ['已设置空间：书房（2 张）']]);
  // Now `other` and its result `earlier` leave, no picture is left in the room, and the reference
  // moves to the new name.
  applyRoomToSelection([node('other')], '茶室');
  expect(nodeReferences()).toEqual({ anchor: null, rooms: { 茶室: { nodeId: 'other', time: 1, version: 7 } } });

  // One undo for each of the two calls, as each pushes a single command for rooms, current room
  // and references together.
  await undo();
  await undo();
  expect(roomsOf('living', 'made', 'other')).toEqual(['客厅', '客厅', '客厅']);
  expect([currentRoom(), nodeReferences()]).toEqual(['客厅', before]);
});

test('all that was made of a picture goes along, but for what is in a room of its own, or shows another one than a plan', async () => {
  const of = (sourceNodeId: string, designMode = 'space') => ({
    generationContext: { version: 1, generatorId: 'g', sourceNodeId, designMode },
  });
  // The third entry is the room expected after `living` has moved to 书房. What has no room or
  // shares that of `living` follows, also through a result in between; 卧室 holds its picture back.
  // A concept view follows only if it was drawn from a picture that shows the room, as `rendering`
  // does and `plan` does not.
  const made: [id: string, record: object, room: string][] = [
    ['rendering', { room: '客厅', ...of('living') }, '书房'],
    ['rendered nowhere', of('living'), '书房'],
    ['enlarged', { room: '客厅', source: 'rendering' }, '书房'],
    ['final', { room: '客厅', workedOn: 'made' }, '书房'],
    ['elsewhere', { room: '卧室', ...of('living') }, '卧室'],
    ['of another', { room: '客厅', ...of('other') }, '客厅'],
    ['plan', of('living', 'plan'), '书房'],
    ['view', of('living', 'concept'), ''],
    ['refined view', of('view', 'concept'), ''],
    ['rendered view', of('refined view'), ''],
    ['view of a rendering', of('rendering', 'concept'), '书房'],
    ['view of a drawn plan', of('plan', 'concept'), ''],
  ];
  for (const [id, record] of made) buildImageNode({ id, type: 'image', ...record }, placeholderPicture());
  afterMutation();
  const ids = made.map(([id]) => id);
  const before = roomsOf(...ids);
  applyRoomToSelection([node('living')], '书房');
  expect(roomsOf(...ids)).toEqual(made.map(([, , room]) => room));
  // The eight are `living`, `made` and the six entries above that are expected in 书房.
  expect(toasts().at(-1)).toBe('已设置空间：书房（8 张）');
  await undo();
  expect(roomsOf(...ids)).toEqual(before);
  // Moving a view takes along what was made from it, but not `living`, from which it was made
  // itself.
  applyRoomToSelection([node('view')], '茶室');
  expect(roomsOf('view', 'refined view', 'rendered view', 'living')).toEqual(['茶室', '茶室', '茶室', '客厅']);
});

test('a room that is left by all but merged pictures keeps its reference, and these take it along', () => {
  const before = nodeReferences();
  const merged = ['living', 'other'].map((id) => ({
    id: `merged-${id}`,
    type: 'image',
    src: `${id}.png`,
    room: '客厅',
  }));
  // The card's members carry the living room in its template, not as nodes of their own on the
  // canvas.
  const card = rebuildCollapsedNode({ id: 'merged', type: 'collapsed', template: { nodes: merged } });
  afterMutation();
  // Both pictures go, yet the members of the card are still in the living room, so it does not
  // count as left.
  applyRoomToSelection([node('living'), node('other')], '书房');
  expect(nodeReferences()).toEqual(before);
  applyRoomToSelection([card], '茶室');
  expect(nodeReferences()).toEqual({ anchor: null, rooms: { 茶室: { nodeId: 'other', time: 1, version: 7 } } });
  expect(toasts().at(-1)).toBe('已设置空间：茶室（2 张）');
});

test('pictures of several rooms leave the references where they are', () => {
  // Two rooms are left at once, so neither is taken for a room that is being renamed.
  applyRoomToSelection([node('living'), node('bedroom')], '书房');
  expect(nodeReferences()).toMatchObject({ anchor: null, rooms: { 客厅: { nodeId: 'other' } } });
});

test('a result goes by its room’s reference, else by the anchor, and never by its own source', () => {
  setNodeReferences({ ...nodeReferences(), anchor: 'bedroom' });
  // `other` is its room's reference and `bedroom` is the anchor, so both would go by themselves
  // and get nothing. For `other` the anchor does not step in, either.
  expect(['living', 'other', 'bedroom', 'nowhere'].map((id) => styleNodeFor(node(id))?.vdId)).toEqual([
    'other',
    undefined,
    undefined,
    'bedroom',
  ]);
  // A reference whose node is no longer on the canvas counts as none, and the anchor takes over.
  setNodeReferences({ anchor: 'bedroom', rooms: { 客厅: { nodeId: 'gone' } } });
  expect(styleNodeFor(node('living'))?.vdId).toBe('bedroom');
});

test('the panel says which materials go along with a picture', () => {
  // `living` belongs to 客厅 but is connected with the materials of 茶室: the connection decides, so 2
  // are shown and not 5.
  const connected = new Map([['living', '茶室']]);
  const count = (room: string) => ({ 客厅: 5, 茶室: 2 })[room] ?? 0;
  registerRoomMaterials({ count, open: () => {}, seenIn: ({ vdId }) => connected.get(vdId) });
  expect(shown('living')).toMatch(/材质基准 · 2 项(?!.*生成时才会使用)/);
  expect(shown('other')).toMatch(/材质基准 · 5 项.*生成时才会使用/);
});

test('the panel says what the room’s results go by, and lets it go', () => {
  expect(shown('living')).toContain('已用于 1 张 · 1 张建议重新生成');
  expect(shown('living', 'bedroom')).toContain('选中图片来自多个空间');
  // The picture has no room, so the block speaks of the current one and shows its reference as
  // what would be used after joining.
  expect(shown('nowhere')).toMatch(/尚未归属空间；归入「客厅」.*归入后使用：参考图 · \d\d:\d\d/);
  // The block drawn last is that of `nowhere`, so this clears the reference of the current room,
  // 客厅.
  place.querySelector<HTMLElement>('#room-ref-clear')?.click();
  expect([nodeReferences().rooms, toasts()]).toEqual([{}, ['已清除「客厅」空间参考']]);
  // Nothing is said of a reference that is not there.
  expect(shown('nowhere')).toMatch(/应用\s*归入「客厅」\s*未设置空间参考/);
});

test('a name is applied with Enter; without one, the room is called unnamed', () => {
  shown('nowhere');
  const field = part('room-name', HTMLInputElement);
  // Blanks are trimmed away before the name is judged, so this counts as empty.
  field.value = '  ';
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
  expect(roomsOf('nowhere')).toEqual(['未命名空间']);
});
