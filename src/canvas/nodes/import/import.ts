import { request } from '../../../desktop/seam';
import { registerRailButton } from '../../../shell/chrome/rail';
import { registerCommand } from '../../../shell/keys/commands';
import { registerShortcut } from '../../../shell/settings/shortcuts';
import { commandEntry, registerCanvasMenu } from '../../engine/menu/offers';
import { nodes } from '../../engine/node-list';
import { requireProject } from '../../engine/project-scope';
import { bringPictures, type Incoming } from './batch';
import { startDrop } from './drop';
import { pasteFromMenu, startPaste } from './paste';

/** Pictures come onto the canvas from dropped files, from the clipboard and through the import dialog. */
export function startImport(): void {
  startDrop();
  startPaste();
  registerCommand({
    id: 'import',
    label: '导入图片',
    menuLabel: '导入图片…',
    icon: 'import',
    keys: ['Ctrl+O'],
    run: importFromDialog,
  });
  registerShortcut({ place: 8, command: 'import' });
  registerRailButton({ command: 'import', place: 20 });
  registerCanvasMenu((at) => [
    commandEntry(10, 'import'),
    { place: 11, id: 'paste', label: '粘贴剪贴板图片', run: () => pasteFromMenu(at) },
  ]);
}

/** Whether the dialog is about to open, or open: a double click must not bring two. */
let isChoosing = false;

/** Lets the user choose picture files and puts them in the middle of the view. */
export async function importFromDialog(): Promise<void> {
  const scope = requireProject();
  if (!scope || isChoosing) return;
  isChoosing = true;
  const chosen = await request('dialog:chooseImages').finally(() => {
    isChoosing = false;
  });
  if (!scope.isOpen() || !chosen.length) return;
  await importNumbered(chosen.map((file) => ({ fileName: file.name, picture: file })));
}

/** Puts pictures in the middle of the view. */
export async function importDataURLs(dataURLs: readonly string[]): Promise<void> {
  await importNumbered(dataURLs.map((dataURL) => ({ picture: dataURL })));
}

function importNumbered(pictures: readonly Incoming[]): Promise<number> {
  return bringPictures(
    pictures.map((picture) => ({ ...picture, label: nextLabel })),
    { step: '导入图片', done: (made) => `已导入 ${made} 张并排开展开` },
  );
}

function nextLabel(): string {
  return `参考图 ${nodes.filter(({ type }) => type === 'image').length + 1}`;
}
