/*
 * Repairs one panorama twice, first with a program on this computer and then through a service
 * whose work is cut off by killing the studio. A second studio on the same user data has to fetch
 * the result of that work without ordering it again. The local services keep running across both
 * studios, so their request log shows the whole story.
 */
import { chmodSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import sharp from 'sharp';
import { expect, test, vi } from 'vitest';
import { openOffice, type Studio, startStudio } from './driver';

/** Gives back what it gets, as the runtime's interpreter does with what it has repaired. */
const PROGRAM = `#!${process.execPath}
const words = process.argv.slice(2);
const value = (name) => words[words.indexOf(name) + 1];
const [from, to] = words.includes('-c') ? words.slice(-3) : [value('--input'), value('--output')];
require('node:fs').copyFileSync(from, to);
`;

/**
 * Puts the same script at all three paths. It copies the input file to the output file, which it
 * finds behind `--input` and `--output`, or, when called with `-c`, as the third and second words
 * from the end.
 */
function installRuntime({ userData }: Studio): void {
  const root = join(userData, 'virda-studio-dev', 'lama-runtime');
  for (const file of ['runtime/bin/python3', 'engine/panorama_poles.py', 'models/lama/lama_fp32.onnx']) {
    mkdirSync(dirname(join(root, file)), { recursive: true });
    writeFileSync(join(root, file), PROGRAM);
    // Without the right to execute, the system would not start the script by its first line.
    chmodSync(join(root, file), 0o755);
  }
}

// Windows starts no script, whatever its name.
test.skipIf(process.platform === 'win32')(
  'a panorama is repaired on this computer, and by a service that outlives the application',
  async () => {
    const { studio, services, folder, project } = await openOffice();
    const { page } = studio;
    installRuntime(studio);
    await studio.setUpEngine('replicate');
    const file = join(folder, '大厅.jpg');
    await sharp({ create: { width: 2000, height: 1000, channels: 3, background: '#a08c78' } })
      .jpeg()
      .toFile(file);
    await studio.dropPictures([file], { x: 400, y: 300 });
    await page.getByText('1 个对象', { exact: true }).waitFor();
    await page.mouse.click(400, 300);
    const card = await page.evaluateHandle(() => window.VDCanvas.createToolNode('panorama'));

    const repairBy = async (way: RegExp) => {
      const choice = page.getByRole('combobox', { name: '修复引擎与模型' });
      // A click that does not open the list is tried again, with its place measured anew.
      await vi.waitFor(async () => {
        const at = await card.evaluate((node) => {
          const { left, top } = document.getElementById('canvas-mount')?.getBoundingClientRect() ?? { left: 0, top: 0 };
          // The point is given in the node's own coordinates. The transform brings it to the
          // canvas, and the offset of the mount brings it to the window, where the mouse works.
          const { x, y } = node.getAbsoluteTransform().point({ x: 160, y: 363 });
          return { x: left + x, y: top + y };
        });
        await page.mouse.click(at.x, at.y);
        await choice.waitFor({ timeout: 5000 });
      });
      // `selectOption` takes no pattern, so the value is read from the option whose text matches.
      const value = await page.locator('.panorama-repair option', { hasText: way }).getAttribute('value');
      await choice.selectOption(value);
      await page.getByRole('button', { name: '智能修复' }).click();
    };
    await repairBy(/本地 LaMa/);
    await page.getByText('3 个对象', { exact: true }).waitFor();
    await studio.saved();

    await repairBy(/Replicate/);
    // It is asked how far it is as soon as its number is known.
    await vi.waitFor(() => expect(services.requests.some(({ path }) => /predictions\/./.test(path))).toBe(true));
    await studio.kill();
    const next = await startStudio({ userData: studio.userData, web: services.address });
    await next.page.getByText('4 个对象', { exact: true }).waitFor();
    // The panorama and its two repaired versions make three files; the fourth object on the canvas
    // is the tool node.
    await vi.waitFor(() => expect(readdirSync(join(project, 'Content'))).toHaveLength(3));
    // The second studio asked after the known prediction. A new order would show up here as a
    // second request.
    expect(services.requests.filter(({ path }) => path.endsWith('/predictions'))).toHaveLength(1);
  },
);
