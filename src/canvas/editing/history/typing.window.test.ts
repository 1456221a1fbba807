/*
 * Checks how writes from a text field, a slider and buttons are grouped into undo steps. The
 * panel's controls write to a light node through typeFields, and each announced change draws the
 * panel again from that node; setWall writes to a map beside the nodes through typeInto. Grouping
 * depends on which element has the focus, on the time between writes and on the fields changed, so
 * the tests control all three.
 */
import { html, render } from 'lit-html';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../../../page/styles/index.css';
import { buildCard, type Card, cardRecord } from '../../cards/card';
import { KIND_TRAITS } from '../../cards/kind-traits';
import { followMutations } from '../../stage/after-mutation';
import { clearScene } from '../../stage/clearing';
import { historyDepth, redo, undo } from '../../stage/history/history';
import { type NodeKind, registerNodeKind } from '../../stage/node-kinds';
import { nodeById } from '../../stage/node-list';
import { openFreshProject, openTestNodes, putNode } from '../../test-nodes';
import { slider, textField } from '../controls/fields';
import { typeFields, typeInto } from './typing';

type Lamp = Card<{ vdName: string; vdPower: number }>;

openTestNodes();
const lampKind: NodeKind<Lamp> = {
  ...KIND_TRAITS.light,
  type: 'light',
  build: (record) => buildCard(record, { width: 240, fields: { vdName: '', vdPower: 0 }, face: () => [] }),
  write: (lamp) => cardRecord(lamp),
};
registerNodeKind(lampKind);

/** What belongs to a room lies beside the nodes. */
const walls = new Map<string, { color?: string; tint?: number }>();

const panel = document.createElement('div');
document.body.append(panel);

/**
 * Looked up anew on each call, because a test replaces the node by another with the same id.
 */
const lamp = () => nodeById('lamp') as Lamp;
const state = () => [lamp().vdName, lamp().vdPower, walls.get('客厅')];

function setWall(fields: { color?: string; tint?: number }): void {
  // Only changed fields are handed to write, so it has to merge them over what the room holds, or
  // the others would be lost.
  typeInto(
    { id: '客厅', read: () => walls.get('客厅'), write: (set) => walls.set('客厅', { ...walls.get('客厅'), ...set }) },
    fields,
  );
}

function draw(): void {
  const range = { least: 0, most: 100 };
  render(
    html`
      ${textField({ name: '名称', value: lamp().vdName, placeholder: '', write: (vdName) => typeFields(lamp(), { vdName }) })}
      ${slider({ name: '强度', value: lamp().vdPower, range, shown: '', move: (vdPower) => typeFields(lamp(), { vdPower }) })}
    `,
    panel,
  );
}

// Drawing reads the lamp's fields, so it is skipped while no lamp is on the canvas.
followMutations('overlays', () => lamp() && draw());

beforeEach(async () => {
  openFreshProject();
  walls.clear();
  walls.set('客厅', { color: '#fff' });
  await putNode({ id: 'lamp', type: 'light', x: 0, y: 0 });
  draw();
});

test('a stay in a field and a drag are one step each, and hold only what they have changed', async () => {
  const power = page.getByRole('slider').element() as HTMLInputElement;
  const drag = (...values: number[]) => {
    // The step remembers the focused element as its control. The closing change event ends the
    // drag, after which only the time limit can join further moves to it.
    power.focus();
    for (const value of values) {
      power.valueAsNumber = value;
      power.dispatchEvent(new Event('input', { bubbles: true }));
    }
    power.dispatchEvent(new Event('change', { bubbles: true }));
  };
  const now = vi.spyOn(performance, 'now');
  await userEvent.type(page.getByLabelText('名称'), '落地灯');
  drag(10, 30);
  // Two seconds exceed the 1000 ms of rest. Without the jump the second drag would join the first,
  // and there would be 2 steps instead of 3.
  now.mockReturnValue(performance.now() + 2000);
  drag(50, 60);
  now.mockRestore();
  expect([state(), historyDepth().undo]).toEqual([['落地灯', 60, { color: '#fff' }], 3]);

  // All nodes are made anew, and another hand has given the lamp another name.
  clearScene();
  await putNode({ id: 'lamp', type: 'light', x: 0, y: 0 });
  Object.assign(lamp(), { vdName: '吊灯', vdPower: 60 });
  // The last step holds only the power, 30 before and 60 after. It finds the new lamp by its id
  // and leaves the name 吊灯 alone.
  await undo();
  expect(state()).toEqual(['吊灯', 30, { color: '#fff' }]);
  await undo();
  expect(state()).toEqual(['吊灯', 0, { color: '#fff' }]);
  await redo();
  expect(state()).toEqual(['吊灯', 30, { color: '#fff' }]);
});

test('what is typed and taken back in its field leaves nothing to undo, and each pressed button is a step', async () => {
  const name = page.getByLabelText('名称');
  await userEvent.type(name, '灯');
  // The step began with an empty name and now ends with one, so it is dropped from the history.
  await userEvent.keyboard('{Backspace}');
  expect([lamp().vdName, historyDepth().undo]).toEqual(['', 0]);
  await userEvent.type(name, '落地灯');
  expect(historyDepth().undo).toBe(1);

  const buttons = [1, 2].map((vdPower) => {
    const button = document.createElement('button');
    button.onclick = () => typeFields(lamp(), { vdPower });
    panel.after(button);
    return button;
  });
  for (const button of buttons) {
    // A click from a script does not move the focus. Without this line both writes would have the
    // same control and become one step, and the undo would not stop at 1.
    button.focus();
    button.click();
  }
  for (const button of buttons) button.remove();
  await undo();
  expect(lamp().vdPower).toBe(1);
});

test('what lies beside the nodes is set and taken back like them, field by field', async () => {
  // The colour is already #fff, so no field differs and no step is made.
  setWall({ color: '#fff' });
  expect(historyDepth().undo).toBe(0);
  setWall({ color: '#eee' });
  setWall({ tint: 3 });
  // The same field again within the second: this joins the step before, which makes two steps in
  // all, one for the colour and one for the tint.
  setWall({ tint: 5 });
  expect(historyDepth().undo).toBe(2);
  // Set past typeInto, so no step knows of #000. The undo takes back only the tint, from 5 to
  // unset.
  walls.set('客厅', { color: '#000', tint: 5 });
  await undo();
  expect(walls.get('客厅')).toEqual({ color: '#000', tint: undefined });
  // With the room gone, read gives nothing and typeInto returns before it writes; otherwise write
  // would create the room again.
  walls.delete('客厅');
  setWall({ tint: 1 });
  expect(walls.has('客厅')).toBe(false);
});
