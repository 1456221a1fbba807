import { expect, test } from 'vitest';
import { openOffice, photograph, startStudio } from './driver';

test('what is ordered in a sentence is bought once, also when the application is ended and it is told to go on', async () => {
  const { studio, services, folder } = await openOffice();
  await studio.setUpEngine();
  const names = ['客厅.jpg', '餐厅.jpg'];
  await studio.dropPictures(
    await Promise.all(names.map((name) => photograph(folder, name, { width: 1500, height: 1000 }))),
  );
  await studio.page.getByText('2 个对象').waitFor();
  await studio.page.keyboard.press('Control+a');
  await studio.toggleAssistant();
  await studio.tellAssistant('把这2张图渲成侘寂风');
  await studio.planSays('侘寂');
  expect(services.requests.length).toBe(0);
  await studio.pressPlan('确认运行 · 2 张');
  await studio.planSays('运行完成 · 已生成 2 张结果');
  const bought = services.requests.length;
  await studio.saved();
  await studio.kill();

  const again = await startStudio({ userData: studio.userData, web: services.address });
  await again.projectOpen('样板间');
  await again.page.getByText('5 个对象').waitFor();
  await again.page.keyboard.press('Control+a');
  await again.toggleAssistant();
  await again.tellAssistant('继续');
  await again.pressPlan('确认运行');
  await again.planSays('已有 2 张结果，没有重新生成');
  await again.planSays('图片都已在画布上，没有重新生成');
  expect(services.requests.length).toBe(bought);
});
