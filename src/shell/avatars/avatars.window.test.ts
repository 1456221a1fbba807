/*
 * Drives the portrait strip, the crop editor and the canvas button's image in a real browser,
 * against a desktop whose answers a test can replace. The listeners start once for the whole run,
 * while each test gets a new page and a new sign-in that begins with portrait 17. Tests act by
 * clicks, pointer events and keys, then compare the image's address, the pressed option and the
 * `account:saveAvatar` payloads. Cropped pictures are judged by their decoded pixels.
 */
import '../../page/styles/index.css';
import { render } from 'lit-html';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { enterApp } from '../entering';
import { startKeyboard } from '../keys/keyboard';
import { part } from '../page-elements';
import { signIn, signOut } from '../session';
import { openTestDesktop, type TestDesktop, toasts } from '../test-desktop';
import { avatar, changeAvatar, followAvatar, OFFICIAL_AVATARS, officialAvatarStrip, startAvatars } from '.';

const LIN = { id: 'a1', email: 'lin@example.com', name: '主理人' };
/** Red on the left, blue on the right; its metadata says that the left is the top. */
const TURNED =
  'data:image/jpeg;base64,/9j/4QAiRXhpZgAATU0AKgAAAAgAAQESAAMAAAABAAYAAAAAAAD/2wBDABsSFBcUERsXFhceHBsgKEIrKCUlKFE6PTBCYFVlZF9VXVtqeJmBanGQc1tdhbWGkJ6jq62rZ4C8ybqmx5moq6T/2wBDARweHigjKE4rK06kbl1upKSkpKSkpKSkpKSkpKSkpKSkpKSkpKSkpKSkpKSkpKSkpKSkpKSkpKSkpKSkpKSkpKT/wAARCAAQACADASIAAhEBAxEB/8QAFQABAQAAAAAAAAAAAAAAAAAAAAT/xAAUEAEAAAAAAAAAAAAAAAAAAAAA/8QAFQEBAQAAAAAAAAAAAAAAAAAABgT/xAAUEQEAAAAAAAAAAAAAAAAAAAAA/9oADAMBAAIRAxEAPwCABGSIQDAVf//Z';

let desktop: TestDesktop;

// Started once, since nothing here takes the listeners off again. The follower looks up `page` at
// each call, because `beforeEach` replaces the element.
beforeAll(() => {
  startKeyboard();
  startAvatars();
  followAvatar(() => render(officialAvatarStrip(), part('page', HTMLElement)));
});

beforeEach(async () => {
  document.body.innerHTML =
    '<div id="toasts"></div><div id="screen-app"><img id="tb-avatar-img"><div id="page"></div></div>';
  // Narrow enough for the portraits to overflow, without which the strip could not scroll.
  part('page', HTMLElement).style.width = '400px';
  desktop = openTestDesktop({
    'account:login': { ok: true, account: LIN },
    'account:logout': true,
    'account:profile': { avatar: portrait(17).dataURL, name: LIN.name, email: LIN.email },
    'account:saveAvatar': true,
  });
  // Ends the session that the test before left, so that this sign-in is a new one.
  await signOut();
  await signIn({});
  await enterApp();
  // Entering does not wait for the profile. A test that began sooner could have its new picture
  // replaced by the late answer.
  await vi.waitFor(() => expect(chosen()).toEqual([portrait(17).id]));
});

/**
 * Portraits and options count from 1: `portrait(17)` is `OFFICIAL_AVATARS[16]`, the
 * `older-bun-woman`.
 */
const portrait = (number: number) => OFFICIAL_AVATARS[number - 1] as (typeof OFFICIAL_AVATARS)[number];
const option = (number: number) => document.querySelectorAll<HTMLElement>('.official-avatar-option')[number - 1];
const chosen = () =>
  [...document.querySelectorAll<HTMLElement>('[aria-pressed="true"]')].map((each) => each.dataset.officialAvatar);
const shown = () => part('tb-avatar-img', HTMLImageElement).getAttribute('src');
const stored = () => desktop.heard.flatMap(([name, payload]) => (name === 'account:saveAvatar' ? [payload] : []));

/**
 * Answers a reader that turns red, green, blue and alpha into true above 127, so opaque red is
 * [true, false, false, true]. The coarse step hides small shifts from JPEG and scaling. It rejects
 * when the picture cannot be decoded.
 */
async function pixels(address: string) {
  const image = new Image();
  image.src = address;
  await image.decode();
  const canvas = document.createElement('canvas');
  [canvas.width, canvas.height] = [image.naturalWidth, image.naturalHeight];
  const context = canvas.getContext('2d');
  context?.drawImage(image, 0, 0);
  return (x: number, y: number) => [...(context?.getImageData(x, y, 1, 1).data ?? [])].map((value) => value > 127);
}

function drawn(width: number, height: number, draw: (context: CanvasRenderingContext2D) => void): string {
  const canvas = document.createElement('canvas');
  [canvas.width, canvas.height] = [width, height];
  draw(canvas.getContext('2d') as CanvasRenderingContext2D);
  return canvas.toDataURL();
}

test('forty different portraits, each a picture that can be shown', async () => {
  expect(new Set(OFFICIAL_AVATARS.map(({ dataURL }) => dataURL)).size).toBe(40);
  // Just the decoding matters here: one broken portrait rejects and fails the test.
  await Promise.all(OFFICIAL_AVATARS.map(({ dataURL }) => pixels(dataURL)));
});

test('a click on a portrait makes it the account’s picture, unless it cannot be stored', async () => {
  const { id, label, dataURL } = portrait(3);
  option(3)?.click();
  await vi.waitFor(() => expect(toasts()).toEqual([`已更换为${label}头像`]));
  expect(stored()).toEqual([{ accountId: LIN.id, dataURL, official: true }]);
  expect([shown(), avatar(), chosen()]).toEqual([dataURL, dataURL, [id]]);

  // `false` is a refusal by the main process; `undefined` makes the request itself fail, which
  // `storeAvatar` catches. Portrait 3 must stay in both cases.
  for (const answer of [false, undefined]) {
    desktop.answers['account:saveAvatar'] = answer;
    part('toasts', HTMLElement).replaceChildren();
    option(5)?.click();
    await vi.waitFor(() => expect(toasts()).toEqual(['头像保存失败']));
    expect([shown(), chosen()]).toEqual([dataURL, [id]]);
  }
});

test('a strip that was dragged scrolls and chooses nothing; a hand that trembles chooses', async () => {
  const strip = document.querySelector('.official-avatars') as HTMLElement;
  const pointer = (type: string, clientX: number) =>
    option(5)?.dispatchEvent(new PointerEvent(type, { clientX, bubbles: true, pointerType: 'mouse' }));
  const drag = (distance: number) => {
    pointer('pointerdown', 300);
    pointer('pointermove', 300 - distance);
    const offset = strip.scrollLeft;
    pointer('pointerup', 300 - distance);
    // Dispatched pointer events bring no click of their own, so the one that a browser sends after
    // a real release is added by hand. It must be ignored after 100 pixels and obeyed after 4.
    option(5)?.click();
    return offset;
  };
  expect(drag(100)).toBe(100);
  expect(stored()).toEqual([]);
  drag(4);
  await vi.waitFor(() => expect(stored()).toHaveLength(1));
});

test('the mouse wheel turns the strip sideways, however small its steps', async () => {
  const strip = document.querySelector('.official-avatars') as HTMLElement;
  // Forty steps of 5 make 200 pixels; steps that were dropped or rounded away would not pass 150.
  for (let step = 0; step < 40; step++) {
    const turn = new WheelEvent('wheel', { deltaY: 5, cancelable: true });
    strip.dispatchEvent(turn);
    expect(turn.defaultPrevented).toBe(true);
  }
  await vi.waitFor(() => expect(strip.scrollLeft).toBeGreaterThan(150));
});

// The options fill columns of two, so 17 stands above 18. Right leads to 19, down to 20 and left
// to 18.
test('with the keyboard, the strip is one stop, and the arrows walk through its two rows', async () => {
  option(17)?.focus();
  await userEvent.keyboard('{ArrowRight}{ArrowDown}{ArrowLeft}');
  expect(document.activeElement).toBe(option(18));
  expect(document.querySelectorAll('.official-avatar-option:not([tabindex="-1"])')).toHaveLength(1);
});

test('the middle of a picture becomes the avatar, white where it is transparent', async () => {
  // Transparent, with a black bar on the right. The square at 100 % ends at 300 and reaches it, at 200 % at 250.
  const dataURL = drawn(400, 200, (context) => context.fillRect(280, 0, 120, 200));
  for (const [zoom, reachesBar] of [
    [100, true],
    [200, false],
  ] as const) {
    // `changeAvatar` takes the first file and ignores the second.
    desktop.answers['dialog:importImages'] = [
      { name: '我.png', dataURL },
      { name: '不用.png', dataURL: TURNED },
    ];
    // Not awaited yet: the promise settles only after the dialog has closed, so waiting here would
    // hang.
    const changed = changeAvatar();
    await vi.waitFor(() => expect(document.activeElement?.ariaLabel).toBe('头像缩放'));
    const slider = document.activeElement as HTMLInputElement;
    slider.value = String(zoom);
    slider.dispatchEvent(new Event('input', { bubbles: true }));
    expect(document.querySelector('output')?.textContent).toBe(`${zoom}%`);
    // From the slider, the first Tab reaches the cancel button and the second the save button.
    await userEvent.keyboard('{Tab}{Tab}{Enter}');
    await changed;
    const at = await pixels(avatar());
    // `every` includes alpha, so a pixel left transparent does not pass for white.
    const white = (x: number) => at(x, 128).every(Boolean);
    // At 100 % the square covers 100 to 300 of the source, so column 228 of 256 reads about 278,
    // just short of the bar at 280, and column 255 reads about 299, inside it.
    expect([white(0), white(228), white(255)]).toEqual([true, true, !reachesBar]);
  }
  // `toEqual` disregards the `official` key, which is sent as undefined for a picture of one's
  // own.
  expect(stored().at(-1)).toEqual({ accountId: LIN.id, dataURL: avatar() });
  expect([shown(), toasts().at(-1), chosen()]).toEqual([avatar(), '头像已更新', []]);
});

test('a photograph that the camera held upright stands upright', async () => {
  desktop.answers['dialog:importImages'] = [{ name: '我.jpg', dataURL: TURNED }];
  const changed = changeAvatar();
  await vi.waitFor(() => expect(document.activeElement?.ariaLabel).toBe('头像缩放'));
  await userEvent.keyboard('{Tab}{Tab}{Enter}');
  await changed;
  const at = await pixels(avatar());
  const [red, blue] = [
    [true, false, false, true],
    [false, false, true, true],
  ];
  // Upper left, upper right, lower left, lower right. Were the metadata ignored, the left pair
  // would be red instead of the upper one.
  expect([at(20, 20), at(235, 20), at(20, 235), at(235, 235)]).toEqual([red, red, blue, blue]);
});

test.each<[what: string, files: string[] | undefined, message: string[]]>([
  ['no file', [], []],
  ['a text that calls itself a picture', ['data:image/png;base64,5L2g5aW9'], ['图片无效']],
  ['a file that cannot be read', undefined, ['dialog:importImages 没有回应']],
])('%s leaves the avatar as it was', async (_what, files, message) => {
  // Without files the answer stays undefined, which makes the request fail rather than return an
  // empty list.
  desktop.answers['dialog:importImages'] = files?.map((dataURL) => ({ name: '我.png', dataURL }));
  await changeAvatar();
  expect([toasts(), stored(), shown()]).toEqual([message, [], portrait(17).dataURL]);
});

test.each<[way: string, leave: () => unknown]>([
  ['Escape', () => userEvent.keyboard('{Escape}')],
  ['a press beside the card', () => document.querySelector('.modal-mask')?.dispatchEvent(new MouseEvent('mousedown'))],
])('%s leaves the editor without a change', async (_way, leave) => {
  desktop.answers['dialog:importImages'] = [{ name: '我.jpg', dataURL: TURNED }];
  const changed = changeAvatar();
  await vi.waitFor(() => expect(document.querySelector('.avatar-preview')).toBeTruthy());
  // This press bubbles from inside the card to the mask and must not count as one beside the card.
  document.querySelector('h2')?.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  expect(document.querySelector('.avatar-preview')).toBeTruthy();
  await leave();
  await changed;
  expect([document.querySelector('.modal-mask'), toasts(), stored()]).toEqual([null, [], []]);
});
