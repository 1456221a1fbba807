import { askAppText } from '../../shell/dialogs';

/** Asks for which room materials are to be; empty when there is to be none. */
export async function askRoom(): Promise<string> {
  const room = await askAppText({
    title: '空间名称',
    defaultValue: '客厅',
    placeholder: '例如：客厅 / 主卧 / 厨房 / 店铺',
    help: '为这组材质设置空间名称，Enter 确认。',
  });
  return room?.trim() ?? '';
}
