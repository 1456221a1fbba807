/*
 * Checks in a browser that merging nodes into a group's card loses nothing when the card is
 * expanded, copied, undone or redone. A test puts nodes on the canvas from records, selects them
 * and presses Q, which merges several nodes or expands a card that is selected alone. It then
 * compares records, edges, kept edges or toasts with what was there before. Expanding ends some
 * time after the key press, so tests wait for the number of nodes before they go on. Nodes, graph,
 * selection and history are shared by the whole page, which is why a new project is opened before
 * each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { NodeRecord } from '../../../contract/canvas-state';
import { buildCard, cardRecord } from '../../cards/card';
import { KIND_TRAITS } from '../../cards/kind-traits';
import { captureSelectionTemplate, instantiateTemplate } from '../../editing/copies/templates';
import { addToCapture, beginCreationCapture, commitCreationCapture } from '../../editing/history/creation';
import { changeFields } from '../../editing/history/fields';
import { setSelection } from '../../editing/selection/selection';
import { standInFor, withAbsentEnds } from '../../graph/absent-ends';
import { fillInput, removeEdges, replaceEdges } from '../../graph/edge-changes';
import { connect, disconnect, graphStore, restoreGraphEdges } from '../../graph/open-graph';
import { refreshCanvas } from '../../stage/after-mutation';
import { historyMoment, redo, undo } from '../../stage/history/history';
import { UPRIGHT } from '../../stage/media/pictures';
import { mediaNodeSource, mediaNodeTransform } from '../../stage/media/sources';
import { presentNode } from '../../stage/merged-nodes';
import { nodeKind, registerNodeKind } from '../../stage/node-kinds';
import { nodeById, nodeIndex, nodes } from '../../stage/node-list';
import { nodeReferences, setNodeReferences } from '../../stage/node-references';
import { projectScope } from '../../stage/project-scope';
import { selection } from '../../stage/selection';
import { type Box, fastVisualNodeRect, sharedBox } from '../../stage/view/boxes';
import { openFreshProject, openTestNodes, toasts } from '../../test-nodes';
import { besideNode } from '../image/beside-node';
import { renameNode } from '../image/rename';
import { buildGallery } from '../image/viewer/gallery';
import { expandCollapsedCard } from './expand';
import { isGroupNode, keepForMembers } from './group-node';
import { captureWorkflowTemplate } from './workflow-template';

openTestNodes();
// A small kind that refers to another node by id. Its source goes through newId in remapIds, so a
// copied tool can point at the copied member instead of the original.
registerNodeKind({
  ...KIND_TRAITS.tool,
  type: 'tool',
  build: (record) =>
    buildCard(record, { width: 240, fields: { vdSourceId: String(record.source ?? '') }, face: () => [] }),
  write: (node) => ({ ...cardRecord(node as never), source: node.vdSourceId }),
  remapIds: (record, newId) => ({ ...record, source: newId(record.source) }),
});

registerNodeKind({
  ...KIND_TRAITS.generator,
  type: 'generator',
  build: (record) => buildCard(record, { width: 240, fields: {}, face: () => [] }),
  write: (node) => cardRecord(node as never),
});

beforeEach(openFreshProject);

/**
 * The given fields are spread last and so can replace the type, the place or the size. Tests use
 * the node right after this call, so the build has to put it on the canvas before it returns; its
 * answer is not awaited.
 */
function put(id: string, x: number, fields: Partial<NodeRecord> = {}): void {
  const record = { id, type: 'image', x, y: 0, ow: 600, oh: 400, ...fields };
  void nodeKind(record.type)?.build(record, { deferMedia: true });
  refreshCanvas();
}

/**
 * Ids that are not on the canvas are left out without an error.
 */
const choose = (...ids: string[]) => setSelection(ids.flatMap((id) => nodeById(id) ?? []));

/** All that a save would write. */
const state = () => ({
  nodes: nodes.map(({ type, sceneNode }) => nodeKind(type)?.write(sceneNode)),
  edges: graphStore().serialize(),
});

/**
 * While a field has the focus, a typed q would go into its text.
 */
const blurField = () => document.activeElement instanceof HTMLElement && document.activeElement.blur();
const press = () => userEvent.keyboard('q');
/**
 * The count has to differ from the one before the step, or this passes before anything has
 * happened.
 */
const settled = (count: number) => vi.waitFor(() => expect(nodes).toHaveLength(count));

test('nodes are merged into one card that is connected in their place, and come back exactly', async () => {
  // Mirrored, scaled and turned, so that an exact return covers more than the position.
  put('photo', 0, { sx: -0.5, sy: 0.5, rotation: 90, star: true });
  put('mark', 900, { type: 'tool' });
  put('outside', 1800, { type: 'tool' });
  connect({ id: 'e1', from: 'photo', to: 'mark', port: 'image' });
  connect({ id: 'e2', from: 'photo', to: 'outside', port: 'image' });
  choose('photo', 'mark');
  const before = state();
  await press();
  // The card is added after the nodes that stay, so it is the last one. Later tests find it by
  // nodes.at(-1) for the same reason.
  const [outside, card] = nodes;
  expect([nodes.length, outside?.id, card?.type, selection()]).toEqual([2, 'outside', 'collapsed', [card?.sceneNode]]);
  // Two edges were made, but e1 runs between members and is kept in the template. Just e2 crosses
  // the border, and is seen as a line from the card.
  expect(graphStore().serialize()).toMatchObject([{ from: card?.id, to: 'outside', port: 'image' }]);
  // The reference still names the member, and not the card that now stands in its place.
  expect(nodeById('outside')?.vdSourceId).toBe('photo');
  const merged = state();

  await undo();
  expect(state()).toEqual(before);
  await redo();
  expect(state()).toEqual(merged);

  choose(String(card?.id));
  await press();
  await settled(3);
  // Expanding changes the order of the nodes and their stack, neither of which is part of what has
  // to come back.
  const sorted = ({ nodes: all, edges }: ReturnType<typeof state>) => ({
    // The expanded ones are selected, and so in front.
    nodes: all
      .map((record) => ({ ...record, stack: 0 }))
      .toSorted((one, other) => String(one.id).localeCompare(String(other.id))),
    edges: edges.toSorted((one, other) => one.id.localeCompare(other.id)),
  });
  expect(sorted(state())).toEqual(sorted(before));
  await undo();
  expect(nodes).toHaveLength(2);
  expect(state().edges).toEqual(merged.edges);
});

// One press merges, two presses merge and expand. The first function of a row runs before the
// result arrives, the second after it, so the result meets both states of the group and then sees
// that state change.
test.each([
  ['a merge was undone', 'its redo', 1, [undo, redo]],
  ['an expansion was undone', 'its redo', 2, [undo, redo]],
  ['a merge', 'its undo', 1, [() => {}, undo]],
  ['an expansion', 'its undo', 2, [() => {}, undo]],
] as const)('a result that came after %s stays connected through %s', async (_1, _2, presses, [before, after]) => {
  put('photo', 0);
  put('generator', 900, { type: 'generator' });
  // The run begins before the merge, as a generation does that is still going on when its
  // generator is merged. With its moment set back to the beginning, undo takes back the merge or
  // the expansion and leaves the result in place.
  const run = beginCreationCapture();
  // Whatever is done meanwhile is undone before it.
  run.moment = run.begun;
  await Promise.resolve();
  choose('photo', 'generator');
  await press();
  if (presses === 2) {
    await press();
    await settled(2);
  }
  await before();
  put('result', 1800);
  addToCapture(run, { vdId: 'result' });
  const edge = { id: 'made', from: 'generator', to: 'result', port: 'source', role: 'result' };
  // If the generator is merged, keepForMembers leaves the edge with its card and answers the line
  // that is seen meanwhile. With no group on the canvas it answers nothing, and the edge goes in
  // by itself.
  restoreGraphEdges([edge, ...keepForMembers([edge])]);
  commitCreationCapture(run);
  await after();
  // Rows that end with the group expanded have no card here. In the others it is expanded now,
  // which gives the photo, the generator and the result.
  const card = nodes.find(({ type }) => type === 'collapsed');
  if (card) {
    choose(card.id);
    await press();
    await settled(3);
  }
  expect(graphStore().serialize()).toMatchObject([{ from: 'generator', to: 'result' }]);
});

// Both ends of the edge are merged, one after the other, so the line runs from card to card and
// either card may be the first to go.
test.each([
  ['the first', 0],
  ['the second', 1],
])('an edge between two groups is there again, whichever is expanded first (%s)', async (_, first) => {
  for (const [place, id] of ['a1', 'a2', 'b1', 'b2'].entries()) put(id, place * 800, { type: 'tool' });
  connect({ id: 'between', from: 'a1', to: 'b1', port: 'image' });
  choose('a1', 'a2');
  await press();
  choose('b1', 'b2');
  await press();
  // The card of a1 and a2 was made first and comes first in the list.
  const [one, other] = nodes.map(({ id }) => id);
  expect(graphStore().serialize()).toMatchObject([{ from: one, to: other }]);
  choose(first ? String(other) : String(one));
  await press();
  // Two members are back beside the card that is left: 3 nodes.
  await settled(3);
  // With one end still merged, the edge is seen once, between a member and the remaining card.
  expect(graphStore().serialize()).toHaveLength(1);
  choose(first ? String(one) : String(other));
  await press();
  await settled(4);
  // The id shows that this is the edge made at the beginning, and not a line that stood for it.
  expect(graphStore().serialize()).toMatchObject([{ id: 'between', from: 'a1', to: 'b1' }]);
});

// Two edges that reach the same port of b1 can be seen as one line between the cards, so neither
// may be lost behind the other.
test.each([
  ['the first', 0],
  ['the second', 1],
])('all edges between two groups come back, in copies too, whichever is expanded first (%s)', async (_, first) => {
  for (const [place, id] of ['a1', 'a2', 'b1', 'b2'].entries()) put(id, place * 800, { type: 'generator' });
  connect({ id: 'one', from: 'a1', to: 'b1', port: 'structure' });
  connect({ id: 'two', from: 'a2', to: 'b1', port: 'structure' });
  choose('a1', 'a2');
  await press();
  choose('b1', 'b2');
  await press();
  const groups = nodes.map(({ id }) => id);
  choose(...groups);
  // Both cards are selected together, so the edges between them are copied along.
  const copies = await instantiateTemplate(captureSelectionTemplate(), { x: 0, y: 3000 });
  for (const pair of [groups, copies.map(({ vdId }) => vdId)]) {
    // With first = 1 the order is 1, 0; with first = 0 it is 0, 1.
    for (const place of [first, 1 - first]) {
      choose(String(pair[place]));
      const before = nodes.length;
      await press();
      // One card gives way to two members, so the count grows by one.
      await settled(before + 1);
    }
  }
  // Two edges for the originals and two for the copies.
  expect(graphStore().serialize()).toHaveLength(4);
  // These two steps are the expansions of the copied pair. Redoing them must bring back both edges
  // there too.
  await undo();
  await undo();
  await redo();
  await redo();
  expect(graphStore().serialize()).toHaveLength(4);
});

test('what comes late to a member is there however its merge is undone and redone', async () => {
  put('a', 0, { src: 'content-a.jpg' });
  put('b', 900);
  // Taken before the first merge, so that the late label can be entered in the history as of this
  // moment.
  const asked = historyMoment();
  // Selects whatever is there: two nodes are merged, a lone card is expanded.
  const toggle = () => {
    choose(...nodes.map(({ id }) => id));
    return press();
  };
  // The steps lead to merged and single nodes in turn: 1, 2, 1, 2, 1, 2, 1, 2 nodes. That is what
  // the remainder of the place is used for below.
  const steps = [toggle, undo, redo, toggle, undo, undo, redo, redo];
  const seen = [];
  for (const [place, step] of steps.entries()) {
    await step();
    // Merged, and by themselves again.
    await settled(place % 2 ? 2 : 1);
    const now = nodeById('a');
    // As a paid picture, or an answer, that was asked for before all this.
    if (now && place === 1) changeFields(now, { vdLabel: '晚到' }, undefined, asked);
    // Written straight onto the node, without a step in the history, and still expected after the
    // undos and redos that follow.
    if (now && place === 3) Object.assign(now, { vdSrc: 'content-new.jpg' });
    // Finds the member whether it is on the canvas or in the card, so that all eight steps can be
    // compared in the same way.
    const member = presentNode('a');
    seen.push([member?.vdLabel ?? '', mediaNodeSource(member), member?.x()]);
  }
  const [first, second] = [
    ['晚到', 'content-a.jpg', 0],
    ['晚到', 'content-new.jpg', 0],
  ];
  // The label arrives at step 1 and the new picture at step 3; from then on neither may be lost
  // again.
  expect(seen).toEqual([['', 'content-a.jpg', 0], first, first, second, second, second, second, second]);
});

test('a copied group has members of its own', async () => {
  put('photo', 0);
  // The tool names the photo as its source, which makes a reference inside the group beside the
  // edge.
  put('mark', 900, { type: 'tool', source: 'photo' });
  connect({ from: 'photo', to: 'mark', port: 'image' });
  choose('photo', 'mark');
  await press();
  // The copy is selected once it is made, so the next press expands the copy and not the original.
  await instantiateTemplate(captureSelectionTemplate(), { x: 3000, y: 0 });
  await press();
  await settled(3);
  // The original card is still first, and its members stay merged.
  const [, photo, mark] = nodes;
  // The source has followed the photo to its new id. Had it kept the old one, the copied tool
  // would point into the original group.
  expect([photo?.type, mark?.sceneNode.vdSourceId]).toEqual(['image', photo?.id]);
  expect(photo?.id).not.toBe('photo');
  expect(graphStore().serialize()).toMatchObject([{ from: photo?.id, to: mark?.id }]);
});

// Each list is merged into a card of its own, and the cards are expanded in the order in which
// they were made. In the last row the target itself is merged while another card feeds it.
test.each([
  ['of some of them', ['b', 'd']],
  ['of one of them and what it feeds', ['b', 'render']],
  ['of some, and of others with that card still there', ['a', 'c'], ['d', 'render']],
])('pictures feed a node in the same order after a merge %s', async (_, ...groups) => {
  const cameras = ['a', 'b', 'c', 'd'];
  for (const id of cameras) put(id, 0);
  put('render', 1800, { type: 'generator' });
  // Edge ids equal node ids, so the order of the incoming edges can be compared with the list of
  // cameras. With b and d merged from places 1 and 3, withPlacedEdges puts b before c and d at the
  // end.
  for (const id of cameras) connect({ id, from: id, to: 'render', port: 'structure' });
  const cards: string[] = [];
  for (const ids of groups) {
    choose(...ids);
    await press();
    cards.push(String(nodes.at(-1)?.id));
  }
  for (const [place, card] of cards.entries()) {
    choose(card);
    await press();
    // There are 5 nodes once no card is left. With two cards, the first expansion gives 6 - 2 + 0
    // = 4 and the second 5.
    await settled(6 - cards.length + place);
  }
  expect([...(graphStore().incoming.get('render') ?? [])]).toEqual(cameras);
});

// An input that takes one picture is filled by another node while the old edge waits in a card.
test('what has found its input taken after a merge is told of', async () => {
  const warnings = vi.spyOn(console, 'warn').mockImplementation(() => {});
  for (const id of ['a', 'b', 'c', 'new']) put(id, 0);
  put('other', 1800, { type: 'generator' });
  put('render', 1800, { type: 'generator' });
  connect({ from: 'a', to: 'render', port: 'style' });
  choose('render', 'other');
  await press();
  choose('a', 'b');
  await press();
  const card = String(nodes.at(-1)?.id);
  // The card of the generators was made before that of the pictures, so it is the last but one.
  choose(String(nodes.at(-2)?.id));
  await press();
  // This takes away the visible line while the card goes on keeping the edge of its member. The
  // edge therefore tries to come back on expansion and finds its input taken.
  disconnect(({ from }) => from === card);
  connect({ from: 'new', to: 'render', port: 'style' });
  choose(card);
  await press();
  await settled(6);
  expect(toasts().at(-1)).toBe('1 条连线没有恢复：输入端已接入其他节点');
  warnings.mockRestore();
});

// Two parts: first an expansion with a neighbour that was in the way of the card from the
// beginning, then one with a node that has moved into a member's place.
test('members come back to where they stood beside others, and a line that was cut meanwhile stays cut', async () => {
  for (const id of ['a', 'b']) put(id, id === 'a' ? 0 : 700);
  // It reaches into the place of the card.
  put('near', 200, { y: 300 });
  for (const id of ['one', 'two']) put(id, 3000, { type: 'tool' });
  connect({ id: 'e1', from: 'a', to: 'one', port: 'image' });
  connect({ id: 'e2', from: 'b', to: 'two', port: 'image' });
  // The references name members, and have to name the same ones after the merge, an undo, a redo
  // and the expansion.
  setNodeReferences({ anchor: 'a', rooms: { 客厅: { nodeId: 'b' } } });
  const places = () => ['a', 'b'].map((id) => nodeById(id)?.position());
  const [before, references] = [places(), nodeReferences()];
  choose('a', 'b');
  await press();
  const card = String(nodes.at(-1)?.id);
  // The line that is removed belongs to the card but is seen in the place of e1, so the card has
  // to give up e1 as well. Otherwise expanding would bring it back.
  removeEdges(({ to }) => to === 'one');
  await undo();
  // Undoing the cut brings back the line, and the redo cuts it again.
  expect(graphStore().edges.size).toBe(2);
  await redo();
  choose(card);
  await press();
  await settled(5);
  expect(places()).toEqual(before);
  expect(graphStore().serialize()).toMatchObject([{ id: 'e2' }]);
  expect(nodeReferences()).toEqual(references);

  // Meanwhile, another node has come into the place of one of them.
  await press();
  // b stood at 700, and this tool now lies at 800 on the same height.
  nodeById('one')?.position({ x: 800, y: 0 });
  await press();
  await settled(5);
  const boxes = ['a', 'b', 'one'].flatMap((id) => nodeById(id) ?? []).map(fastVisualNodeRect);
  const [a, b, one] = boxes as [Box, Box, Box];
  // a returns to its old place since nothing is in its way, while b has to lie clear of the tool.
  // No shared box means that they do not overlap.
  expect([a.x, sharedBox(b, one)]).toEqual([0, undefined]);
});

test('a line that has given way to another while its picture was merged does not come back', async () => {
  for (const id of ['a', 'b']) put(id, id === 'a' ? 0 : 700);
  put('new', 1400);
  for (const id of ['one', 'two', 'late']) put(id, 3000, { type: 'tool' });
  connect({ id: 'e1', from: 'a', to: 'one', port: 'image' });
  connect({ id: 'e2', from: 'b', to: 'two', port: 'image' });
  choose('a', 'b');
  await press();
  const card = nodeById(String(nodes.at(-1)?.id));
  // The tool takes its picture from the new node instead, so the card gives up e1, which was seen
  // as the line replaced here.
  replaceEdges(({ to }) => to === 'one', [{ from: 'new', to: 'one', port: 'image', role: 'flow' }]);
  // What was made from a merged picture has arrived.
  restoreGraphEdges(withAbsentEnds([{ id: 'e3', from: 'a', to: 'late', port: 'image', role: 'flow' }]));
  const kept = () => isGroupNode(card) && card.vdCollapsedBoundaryEdges.map(({ id }) => id);
  // e3 was added for the member a, though a is not on the canvas.
  expect(kept()).toEqual(['e2', 'e3']);
  await undo();
  // e1 is back before e2, in its former place, and e3 stays: its arrival is not part of what was
  // undone.
  expect(kept()).toEqual(['e1', 'e2', 'e3']);
  await redo();
  setSelection(card ? [card] : []);
  await press();
  await settled(6);
  // Keyed by target, so a tool shows the node that feeds it: the old edge to one must not have
  // displaced the new.
  const from = new Map([...graphStore().edges.values()].map((edge) => [edge.to, edge.from]));
  expect(Object.fromEntries(from)).toEqual({ one: 'new', two: 'b', late: 'a' });
});

test('a new picture takes the place of a merged one for good, until an undo', async () => {
  for (const id of ['a', 'b']) put(id, id === 'a' ? 0 : 700);
  put('render', 3000, { type: 'generator' });
  connect({ id: 'e1', from: 'a', to: 'render', port: 'style' });
  choose('a', 'b');
  await press();
  const card = nodeById(String(nodes.at(-1)?.id));
  const kept = () => isGroupNode(card) && card.vdCollapsedBoundaryEdges.length;
  const capture = beginCreationCapture();
  put('new', 1400);
  const [picture, generator] = ['new', 'render'].map(nodeById);
  if (!picture || !generator) throw new Error('they are on the canvas');
  // What the new picture replaces is handed to the capture, so that undoing the creation also
  // gives the card its kept edge back.
  capture.replaced.push(...fillInput([picture], generator, 'style', true).replaced);
  commitCreationCapture(capture);
  // The card gives up the edge at once, and not just when it is expanded.
  expect(kept()).toBe(0);
  await undo();
  expect(kept()).toBe(1);
  await redo();
  expect([
    kept(),
    graphStore()
      .serialize()
      .map(({ from }) => from),
  ]).toEqual([0, ['new']]);
});

// An edge that the user draws to the card names no member, so there is nothing to which it could
// lead after the expansion.
test('an edge to the card itself goes with it, and the user is told', async () => {
  for (const [place, id] of ['one', 'two', 'outside'].entries()) put(id, place * 800, { type: 'generator' });
  connect({ from: 'one', to: 'outside', port: 'structure' });
  choose('one', 'two');
  await press();
  const card = String(nodes.at(-1)?.id);
  put('photo', 0, { y: 900 });
  connect({ from: 'photo', to: card, port: 'structure' });
  choose(card);
  await press();
  await settled(4);
  expect(toasts().at(-1)).toBe('1 条直接连到合并卡片的连线已断开，请重新连接到节点');
  // The edge of the member one is restored; just the line from the photo is gone.
  expect(graphStore().serialize()).toMatchObject([{ from: 'one', to: 'outside' }]);
  // The undo brings back the card and, with it, both lines: the one seen in a member's place and
  // the one drawn to the card.
  await undo();
  expect(graphStore().serialize()).toMatchObject([{ from: card }, { from: 'photo', to: card }]);
});

// Both records hold the same member ids and edge ids, which can be on a canvas only once.
test('cards of an earlier version that share their members are expanded side by side', async () => {
  put('outside', 3000, { type: 'generator' });
  const edges = [{ id: 'in', from: 'photo', to: 'mark', port: 'image', role: 'flow' }];
  const boundaryEdges = [{ id: 'out', from: 'mark', to: 'outside', port: 'structure', role: 'flow' }];
  const members = ['photo', 'mark'].map((id) => ({ id, type: id === 'mark' ? 'tool' : 'image', x: 0, y: 0 }));
  for (const [place, id] of ['original', 'copy'].entries()) {
    put(id, 0, { type: 'collapsed', y: 1000 * place, template: { version: 1, nodes: members, edges }, boundaryEdges });
  }
  // The copy goes first here. Beside the outside node there are two cards, so the counts are 4 and
  // then 5.
  for (const [place, id] of ['copy', 'original'].entries()) {
    choose(id);
    await press();
    await settled(4 + place);
  }
  // Five different ids: the outside node and two separate pairs of members.
  expect(new Set(nodes.map(({ id }) => id)).size).toBe(5);
  const ports = graphStore()
    .serialize()
    .map(({ to, port }) => [nodeIndex.get(to)?.type, port].join(' '));
  // Each pair has its inner edge into the tool and its own edge to the outside generator.
  expect(ports.sort()).toEqual(['generator structure', 'generator structure', 'tool image', 'tool image']);
});

test('what cannot be made stays in a card, which says how many', async () => {
  const warnings = vi.spyOn(console, 'warn').mockImplementation(() => {});
  put('photo', 0);
  put('mark', 900, { type: 'tool' });
  put('render', 1800);
  connect({ id: 'e', from: 'photo', to: 'mark', port: 'image' });
  choose('photo', 'mark', 'render');
  await press();
  const tool = nodeKind('tool');
  if (!tool) throw new Error('there is a tool');
  // From here on a tool cannot be built, so one of the three members fails while the others come
  // back.
  registerNodeKind({ ...tool, build: () => Promise.reject(new Error('broken')) });
  const merged = nodes[0]?.sceneNode;
  // Not awaited, so that the next call arrives while this one is still running; that call must be
  // refused.
  const expanded = isGroupNode(merged) && expandCollapsedCard(merged);
  // A second press while it is expanded.
  expect(isGroupNode(merged) && (await expandCollapsedCard(merged))).toMatchObject({ ending: 'refused' });
  expect(await expanded).toMatchObject({ ending: 'made', ids: ['photo', 'render'], failed: 1 });
  // The kind is put back before the second expansion, which has to succeed with the same card.
  registerNodeKind(tool);
  expect(toasts()).toContain('1 个节点无法恢复，仍保留在合并卡片里');
  const card = nodes.find(({ type }) => type === 'collapsed');
  // The tool is still merged, so its edge from the photo is seen as one to the card.
  expect(graphStore().serialize()).toMatchObject([{ from: 'photo', to: card?.id }]);
  choose(String(card?.id));
  await press();
  await vi.waitFor(() => expect(nodes.map(({ type }) => type).sort()).toEqual(['image', 'image', 'tool']));
  // Now that both ends are back, the edge has its own id and its true target again.
  expect(graphStore().serialize()).toMatchObject([{ id: 'e', from: 'photo', to: 'mark' }]);
  warnings.mockRestore();
});

// The new name is typed and left by a blur right before the merge, so the record in the template
// must hold it and not the label from the beginning.
test('what is being written on a node is merged with it', async () => {
  put('photo', 0, { label: '客厅' });
  put('other', 900);
  const photo = nodeById('photo');
  if (photo) renameNode(photo);
  await userEvent.keyboard('主卧');
  blurField();
  choose('photo', 'other');
  await press();
  expect(state().nodes).toMatchObject([{ template: { nodes: [{ label: '主卧' }, {}] } }]);
});

test('a generator with nothing but pictures around it is merged with them', async () => {
  put('photo', 0);
  put('alone', 900, { type: 'generator' });
  connect({ from: 'photo', to: 'alone', port: 'structure' });
  // The generator alone is enough, as the picture connected to it is taken in too: 2 nodes.
  choose('alone');
  await press();
  expect(toasts()).toEqual(['已合并 2 个节点']);
});

test('what cannot be merged is refused with the reason', async () => {
  // Nothing is selected at first, then a single node without connections, and the two have
  // different reasons.
  await press();
  put('alone', 0);
  choose('alone');
  await press();
  expect(toasts()).toEqual([
    '先选择要合并的节点，或按 Q 选中一个连通网络',
    '至少选择两个节点，或选中一个连通的节点网络',
  ]);
});

test('a merged card that is selected alone gives its members as a workflow, and anything else itself', async () => {
  expect(captureWorkflowTemplate()).toBeNull();
  put('photo', 100);
  put('mark', 1000, { type: 'tool', source: 'photo' });
  put('outside', 2000);
  connect({ id: 'e1', from: 'photo', to: 'mark', port: 'image' });
  choose('photo', 'mark');
  await press();
  // Places are counted from the common corner of the members: 100 - 100 = 0 and 1000 - 100 = 900.
  const members = () => captureWorkflowTemplate()?.nodes.map(({ id, x }) => [id, x]);
  expect([members(), captureWorkflowTemplate()?.edges.length]).toEqual([
    [
      ['photo', 0],
      ['mark', 900],
    ],
    1,
  ]);
  // It is a copy: whoever keeps it may change it.
  captureWorkflowTemplate()?.nodes.pop();
  // The member taken off the first answer is still there in the next one.
  expect(members()).toHaveLength(2);
  const [card] = selection();
  // With a second node selected, the card counts as a node like others and is not opened up.
  choose('outside', card?.vdId ?? '');
  expect(
    captureWorkflowTemplate()
      ?.nodes.map(({ type }) => type)
      .sort(),
  ).toEqual(['collapsed', 'image']);
});

// A place is counted among the inputs of the same port. The first picture has place 0 for
// structure, although the style edge was made before it; counted over both ports it would have 1,
// and would come back behind the second.
test('a picture that was merged is back in its place among those of its own input, whatever feeds the others', async () => {
  for (const [place, id] of ['style', 'first', 'second', 'other'].entries()) put(id, place * 700);
  put('generator', 3600, { type: 'generator' });
  connect({ from: 'style', to: 'generator', port: 'style' });
  connect({ from: 'first', to: 'generator', port: 'structure' });
  connect({ from: 'second', to: 'generator', port: 'structure' });
  // The other node has no edges; it is there because a merge needs two nodes.
  choose('first', 'other');
  await press();
  choose(nodes.find(({ type }) => type === 'collapsed')?.id ?? '');
  await press();
  await settled(5);
  const inputs = graphStore()
    .serialize()
    .filter(({ port }) => port === 'structure');
  expect(inputs.map(({ from }) => from)).toEqual(['first', 'second']);
});

test('what is merged is still found, looked at as it was turned, and takes the room that its card is given', async () => {
  // Turned, mirrored and with a room, while the second picture has none of these. Its label comes
  // from its file name, without the ending.
  put('photo', 0, { src: 'a.jpg', label: '沙发', rotation: 90, sx: -1, favorite: true, star: true, room: '客厅' });
  put('other', 900, { src: 'b.jpg', fileName: '窗.jpg' });
  choose('photo', 'other');
  await press();
  const card = nodes[0]?.sceneNode;
  if (!card) throw new Error('no card');
  expect(nodeKind('collapsed')?.pictures?.listed?.(card)).toMatchObject({
    words: expect.arrayContaining(['沙发', '窗']),
    hasFavorite: true,
  });
  expect(buildGallery()).toMatchObject([
    { src: 'a.jpg', label: '沙发', room: '客厅', isFinal: true, turned: { rotation: 90, flipX: true, flipY: false } },
    { src: 'b.jpg', label: '窗', room: '', isFinal: false, turned: UPRIGHT },
  ]);
  // The card shows the picture of the photo, so it takes over how that member is turned.
  expect(mediaNodeTransform(card)).toEqual({ rotation: 90, flipX: true, flipY: false });
  expect(standInFor('photo')).toBe(card);
  const [scope, photo] = [projectScope(), presentNode('photo')];
  // What is made of it now is its own, and not the card's.
  expect(scope && photo && besideNode(scope, photo, 'flow')).toMatchObject({ room: '客厅', edge: { from: 'photo' } });
  // A room given to the card goes to both members on expansion, and replaces the one that the
  // photo had.
  card.vdRoom = '主卧';
  await press();
  await settled(2);
  expect(nodes.map(({ sceneNode }) => sceneNode.vdRoom)).toEqual(['主卧', '主卧']);
});
