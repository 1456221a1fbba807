/*
 * Begins a gesture on the canvas, breaks it off midway, and checks that nothing of it stays to be
 * seen and that undoing brings the nodes back to their places. Each gesture is one test, which
 * runs through the interruptions in turn on a freshly built scene. After each one, a click, a drag
 * and a pan prove that input works again. The coordinates fit a view at 0, 0 with scale 0.5 and
 * the two pictures that open() puts there, so they have to change together.
 */
import '../../../page/styles/index.css';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { setTheme } from '../../../shell/theme';
import { createImageNode } from '../../kinds/image/image-node';
import { importDataURLs } from '../../kinds/image/import/import';
import { afterMutation } from '../../stage/after-mutation';
import { clearScene } from '../../stage/clearing';
import { emptyHistory, historyDepth, undo } from '../../stage/history/history';
import { canvasNodes, nodeById, nodes } from '../../stage/node-list';
import { selection } from '../../stage/selection';
import { layers, mount, stage, transformer, wrap } from '../../stage/stage';
import { mouse } from '../../stage/test-mouse';
import { viewportGestureActive } from '../../stage/view/activity';
import { isMoving, setView, view } from '../../stage/view/view';
import { openProject, openTestNodes, pictureURL } from '../../test-nodes';
import { select } from '../selection/selection';

openTestNodes();
await page.viewport(800, 600);
// Only a window that has the focus can lose it.
await mouse.press(400, 300);
await mouse.release(400, 300);

/**
 * Apart from the wheel zoom, each of these ends with a button still held, so that the interruption
 * comes in the middle. The test lets go of it later.
 */
const gestures: [name: string, begin: () => unknown][] = [
  [
    'a pan',
    async () => {
      await mouse.press(350, 500, 'middle');
      await mouse.move(370, 520);
    },
  ],
  [
    'a pan with Space',
    async () => {
      // Only presses the key; the test releases it after the interruption, or Space would still be
      // held in the next round.
      await userEvent.keyboard('{ >}');
      await mouse.press(350, 500);
      await mouse.move(370, 520);
    },
  ],
  ['a wheel zoom', () => mouse.wheel(350, 500, 120)],
  [
    'a marquee',
    async () => {
      await mouse.press(20, 20);
      await mouse.move(300, 300);
    },
  ],
  [
    'a drag',
    async () => {
      await mouse.press(150, 150);
      await mouse.move(200, 180);
    },
  ],
  [
    'a drag of copies',
    async () => {
      // Alt counts at the press alone: there the drag captures the template that it will place,
      // and the moves that follow need no key.
      await mouse.withAlt(() => mouse.press(150, 150));
      await mouse.move(200, 180);
    },
  ],
  [
    'a resize',
    async () => {
      select(nodeById('two'));
      // Two pixels outside the corner of the second picture at 450, 250. The handle is caught
      // there because its hit area reaches further outwards than inwards.
      await mouse.press(448, 248);
      await mouse.move(400, 200);
    },
  ],
  [
    'an edge',
    async () => {
      // The middle of the first picture's right side: 50 + 204 = 254 across, and 50 + 102 = 152
      // down.
      await mouse.press(254, 152);
      await mouse.move(330, 200);
    },
  ],
  [
    'a cut',
    async () => {
      await mouse.withAlt(() => mouse.press(350, 150, 'right'));
      await mouse.move(370, 200);
    },
  ],
];

const interruptions: Record<string, () => unknown> = {
  'the window loses the focus': async () => {
    window.parent.focus();
    await vi.waitFor(() => expect(traces()).toEqual(NONE));
  },
  'the page is hidden': async () => {
    const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
    // Listeners run during the dispatch, so they still read the mocked value; the mock can go
    // right after it.
    document.dispatchEvent(new Event('visibilitychange'));
    hidden.mockRestore();
    await vi.waitFor(() => expect(traces()).toEqual(NONE));
  },
  'the button is let go outside the window': () => mouse.release(-40, -40),
  'the button is let go unseen': async () => {
    mouse.releaseUnseen();
    // The release itself sends nothing. Only this move, which reports no button held, can tell a
    // gesture that it is over.
    await mouse.move(310, 310);
    await vi.waitFor(() => expect(traces()).toEqual(NONE));
  },
  'the right button': async () => {
    await mouse.press(300, 300, 'right');
    await mouse.release(310, 310);
  },
  'the middle button': async () => {
    await mouse.press(300, 300, 'middle');
    await mouse.release(310, 310);
  },
  'the wheel': () => mouse.wheel(300, 300, 120),
  Escape: () => userEvent.keyboard('{Escape}'),
  Delete: () => userEvent.keyboard('{Delete}'),
  'Ctrl+Z': () => userEvent.keyboard('{Control>}z{/Control}'),
  'Ctrl+A': () => userEvent.keyboard('{Control>}a{/Control}'),
  Space: () => userEvent.keyboard('{ }'),
  'a dialog': () => userEvent.keyboard('?'),
  'a smaller window': () => resize(780, 580),
  'another project': () => {
    // The same two pictures are opened again in the new project, so the places compared later are
    // the same. A drag that finds another project showing puts its nodes down unmoved.
    emptyHistory();
    openProject('公寓');
    clearScene();
    open();
  },
  'another theme': () => setTheme('light'),
  'a picture that arrives': () => importDataURLs([pictureURL(30, 30)]),
};

/** Two pictures of 204 × 204 pixels on the screen: one from 50, 50 on, the other from 450, 250 on. */
function open(): void {
  for (const [id, x, y] of [
    ['one', 100, 100],
    ['two', 900, 500],
  ] as const) {
    const picture = Object.assign(document.createElement('canvas'), { width: 40, height: 40 });
    createImageNode({ id, type: 'image', x, y }, picture);
  }
  // The history is emptied after the pictures are recorded. What can be undone later then comes
  // from the gesture or its interruption, and never from the setup.
  afterMutation();
  emptyHistory();
  // They would lie over the canvas here.
  document.getElementById('toasts')?.replaceChildren();
}

async function resize(width: number, height: number): Promise<void> {
  for (const { style } of [wrap(), mount()]) Object.assign(style, { width: `${width}px`, height: `${height}px` });
  await frames();
}

async function frames(): Promise<void> {
  // Dropped nodes lose their dragged copies in an animation frame of their own, so a check made at
  // once would still find them. The second frame covers what was requested during the first.
  for (let count = 0; count < 2; count += 1) await new Promise(requestAnimationFrame);
}

const places = () => nodes.map(({ id, sceneNode }) => [id, sceneNode.position(), sceneNode.scale()]);

/** Whatever a gesture puts on the canvas while it lasts. */
const traces = () => ({
  hidden: [...canvasNodes(), transformer()].filter((node) => !node.visible()).length,
  copies: document.querySelectorAll('.drag-copies').length,
  marquees: layers().marquee.children.length,
  isScaling: transformer().isTransforming(),
  isMoving: isMoving(),
  looks: [wrap().className, mount().style.transform, mount().style.cursor, stage().content.style.cursor].join(''),
});

const NONE = { hidden: 0, copies: 0, marquees: 0, isScaling: false, isMoving: false, looks: '' };

test.each(gestures)(
  '%s, interrupted by anything, leaves no trace, and the next gesture works at once',
  async (name, begin) => {
    // The two words are never equal, so any paste event fails the test, for instance one that a
    // middle click sets off. It is caught in the capture phase, before a handler further in could
    // stop it.
    addEventListener('paste', () => expect.soft('nothing').toBe('pasted'), { capture: true });
    for (const [interruption, interrupt] of Object.entries(interruptions)) {
      clearScene();
      setView({ x: 0, y: 0, scale: 0.5 });
      open();
      const before = places();
      const seen = view();
      await frames();
      await begin();
      // On a slow machine, a zoom may have ended by itself.
      expect([traces(), places(), view()]).not.toEqual([NONE, before, seen]);
      await interrupt();
      // The button may still be down after the interruption, or a leftover listener may still
      // follow the pointer. Moving and letting go would bring either to light, and leaves the
      // mouse free for the next round.
      await mouse.move(320, 320);
      await mouse.release(320, 320);
      if (name === 'a pan with Space') await userEvent.keyboard('{/ }');
      if (interruption === 'a dialog') await userEvent.keyboard('{Escape}');
      if (interruption === 'a smaller window') await resize(800, 600);
      // Interruptions that change more than the scene are taken back by hand, since neither
      // clearScene nor setView would do it.
      if (interruption === 'another theme') setTheme('dark');
      await vi.waitFor(() => expect(isMoving()).toBe(false));
      await frames();
      // Soft, so that one failing interruption does not hide the others; its name is the message.
      expect.soft(traces(), interruption).toEqual(NONE);
      // An interruption may end a gesture by completing it, which is allowed as long as the
      // history can take it back entirely.
      while (historyDepth().undo > 0) await undo();
      expect.soft(places(), interruption).toEqual(before);

      clearScene();
      setView({ x: 0, y: 0, scale: 0.5 });
      open();
      // Beside the menu that a right click may have opened.
      await mouse.press(640, 300);
      await mouse.release(640, 300);
      expect.soft(selection(), interruption).toEqual([nodeById('two')]);
      // The pointer goes 40 and 20 pixels, which at scale 0.5 is 80 and 40 in the world: from 100,
      // 100 the picture comes to 180, 140.
      await mouse.press(100, 100);
      await mouse.move(140, 120);
      await mouse.release(140, 120);
      expect.soft(nodeById('one')?.position(), interruption).toEqual({ x: 180, y: 140 });
      // Empty canvas, also after the drag above. The view is moved in screen pixels, so 30 and 10
      // arrive unscaled.
      await mouse.press(400, 100, 'middle');
      await mouse.move(430, 110);
      await mouse.release(430, 110);
      expect.soft(view(), interruption).toEqual({ x: 30, y: 10, scale: 0.5 });
    }
    // The mark of a busy view outlasts the gesture by some time, and would otherwise reach into
    // the next test.
    await vi.waitFor(() => expect(viewportGestureActive()).toBe(false));
  },
);
