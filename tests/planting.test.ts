/*
 * Plants a product from a shop's page into a drawn room and compares the result with the room
 * pixel by pixel. The local engine changes the light of the whole picture on purpose, so the
 * studio itself has to keep everything outside the marked box as it was. The box is given in
 * shares of the room, and the engine, the mouse and the final comparison all use the same one.
 */
import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { drawRoom } from '../dev/services/pictures.js';
import { json, type Trouble } from '../dev/services/troubles.js';
import { openOffice } from './driver';

const ROOM = { width: 1500, height: 1000 };
/** In shares of the room. */
const BOX = { left: 0.36, top: 0.45, right: 0.9, bottom: 0.86 };

/** An engine that does what it is asked: the product stands where the room is marked, and the light changes everywhere. */
const placeProduct: Trouble = async ({ request, response }) => {
  // The room comes first and the product third; the picture between them is not needed here.
  const [room, , product]: { bytes: Buffer }[] = request.body['image[]'];
  const { width = 0, height = 0 } = await sharp(room?.bytes).metadata();
  // For a room sent at 1500 by 1000 this gives left 540 and top 450, and a size of 810 by 410.
  // Taking the rounded left and top from the rounded right and bottom keeps the far edges in
  // place.
  const [left, top] = [Math.round(BOX.left * width), Math.round(BOX.top * height)];
  const size = { width: Math.round(BOX.right * width) - left, height: Math.round(BOX.bottom * height) - top };
  // The empty margin is cut off and the rest stretched to fill the box, whatever its ratio, so the
  // product reaches all four edges.
  const input = await sharp(product?.bytes)
    .trim()
    .resize({ ...size, fit: 'fill' })
    .png()
    .toBuffer();
  const made = await sharp(room?.bytes)
    .modulate({ brightness: 1.1 })
    .composite([{ input, left, top }])
    .png()
    .toBuffer();
  const { status, type, body } = json({ data: [{ b64_json: made.toString('base64') }] });
  response.writeHead(status, { 'content-type': type }).end(body);
};

test("a sofa found on a shop's page stands in the rendering, and outside its box no pixel has changed", async () => {
  const { studio, page, services, folder, project } = await openOffice();
  await studio.setUpEngine();
  const file = join(folder, '客厅.png');
  await sharp(await drawRoom(1, ROOM))
    .removeAlpha()
    .toFile(file);
  await studio.dropPictures([file], { x: 400, y: 300 });
  await page.getByText('1 个对象').waitFor();

  await page.mouse.click(1100, 200, { button: 'right' });
  await page.getByRole('menuitem', { name: '软装提取与选品节点' }).click();
  await page.getByRole('button', { name: '添加软装' }).click();
  await page.getByLabel('商品链接').fill('https://item.taobao.com/item.htm?id=7');
  await page.keyboard.press('Tab');
  await page.getByAltText('匹配商品图').waitFor();
  await page.getByRole('button', { name: '保存', exact: true }).click();

  await page.mouse.click(400, 300);
  await page.mouse.click(1200, 760, { button: 'right' });
  await page.getByRole('menuitem', { name: '软装植入节点' }).click();
  await page.getByRole('button', { name: '添加商品' }).click();
  await page
    .locator('#sp-pick')
    .getByRole('button', { name: /云朵三人沙发/ })
    .click();
  const stage = await page.locator('#sp-stage').boundingBox();
  if (!stage) throw new Error('no room is shown');
  // Turns shares of the room into window coordinates, which holds as long as the stage shows the
  // room edge to edge.
  const spot = (x: number, y: number) => [stage.x + x * stage.width, stage.y + y * stage.height] as const;
  await page.mouse.move(...spot(BOX.left, BOX.top));
  await page.mouse.down();
  await page.mouse.move(...spot(BOX.right, BOX.bottom), { steps: 4 });
  await page.mouse.up();
  // Has to stand before the press, and answers the next request to an `edits` path.
  services.next(placeProduct, /edits/);
  await page.getByRole('button', { name: '生成未植入项（1 张）' }).click();
  await page.locator('.sp-status', { hasText: '已植入' }).waitFor();
  await studio.screenshot('planting');
  // There is nothing left to save.
  await page.locator('#sp-close').click();
  await page.locator('#softplant-mask').waitFor({ state: 'detached' });
  await studio.saved();

  const content = join(project, 'Content');
  const pictures = readdirSync(content).filter((name) => name.endsWith('.png'));
  // The folder also holds the room itself, so the planted picture is taken as the one changed
  // last.
  const [newest = ''] = pictures.sort((one, other) => changed(content, other) - changed(content, one));
  const [was, is] = [await pixels(file), await pixels(join(content, newest))];
  const differs = { around: 0, within: 0 };
  for (let at = 0; at < was.length; at += 3) {
    // Three bytes make a pixel. At byte 4503 that is pixel 1501, which lies in column 1 of row 1,
    // as a row has 1500 pixels.
    const [x, y] = [((at / 3) % ROOM.width) / ROOM.width, Math.floor(at / 3 / ROOM.width) / ROOM.height];
    // The hand that draws the box moves by whole pixels of the screen.
    const isWithin = x > BOX.left - 0.003 && x < BOX.right + 0.003 && y > BOX.top - 0.003 && y < BOX.bottom + 0.003;
    // The tolerance of 0.003 allows 4.5 pixels sideways and 3 up and down; a change beyond it
    // counts as around the box.
    if (is.compare(was, at, at + 3, at, at + 3)) differs[isWithin ? 'within' : 'around'] += 1;
  }
  expect(differs.around).toBe(0);
  // The box has about 332,000 pixels. Less than a third is asked for, since some may happen to
  // keep their colour.
  expect(differs.within).toBeGreaterThan(100_000);
});

const changed = (folder: string, name: string) => statSync(join(folder, name)).mtimeMs;
/**
 * Without alpha both buffers have three bytes for each pixel, on which the comparison relies.
 */
const pixels = (path: string) => sharp(path).removeAlpha().raw().toBuffer();
