/*
 * Carries a saved workflow from one account to another on the same user data, then through an
 * export file and back. The folder of the first project is removed in between, so the pictures
 * placed later cannot be read from there. The export and import at the end work on that same
 * workflow, and need the second account to be signed in with its own project open.
 */
import { readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openFirstProject } from './driver';

test('a workflow and pictures come whole into the project of another account, after the first project has gone', async () => {
  const { studio, page, folder, project } = await openFirstProject('王宅');
  await studio.connectRooms(folder);
  await page.keyboard.press('Escape');
  await page.keyboard.press('Control+a');
  await studio.saveWorkflow('双机位');
  await studio.closeProject('王宅');
  rmSync(project, { recursive: true });
  await studio.switchAccount();
  await studio.register({ name: '周宁', email: 'zhou@example.com' });
  await studio.createProject('周宅', folder);

  await studio.openLibrary('工作流');
  await studio.dragAsset('双机位', { x: 500, y: 200 });
  await studio.told('已调用工作流模板 · 3 个节点');
  const content = join(folder, '周宅', 'Content');
  // Both pictures must lie as files in the new project, not merely be shown on its canvas.
  expect(readdirSync(content)).toHaveLength(2);
  await page.locator('.vd-node-panel .picture-frame img, .vd-node-panel .camera-strip img').first().waitFor();

  const file = join(folder, '资产库.json');
  await studio.openLibrary('工作流');
  // The answer has to be ready before the press that asks for a file.
  studio.answerDialogs(file);
  await page.getByRole('button', { name: '导出', exact: true }).click();
  await studio.told('已导出 1 个资产，图片素材已包含原图');
  const [entry] = JSON.parse(readFileSync(file, 'utf8')).assets;
  expect(entry.pictures.map(({ portable }: { portable: boolean }) => portable)).toEqual([true, true]);
  await studio.deleteAsset('双机位');
  studio.answerDialogs([file]);
  await page.getByRole('button', { name: '导入', exact: true }).click();
  await studio.told('已导入 1 个资产');
  await page.getByText('双机位 · v2').first().waitFor();
});
