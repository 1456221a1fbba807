import { registerRailButton } from '../../../../shell/chrome/rail';
import { registerCommand } from '../../../../shell/keys/commands';
import { registerShortcut } from '../../../../shell/settings/shortcuts';
import { type Incoming, incomingFile } from '../../../stage/media/new-pictures';
import { commandEntry, registerCanvasMenu } from '../../../stage/menu/menu-offers';
import { nodes } from '../../../stage/node-list';
import { registerComingNodes } from '../../../stage/view/free-place';
import { bringPictures, comingPictures } from './batch';
import { choosePictures } from './choosing';
import { startDrop } from './drop';
import { startProgress } from './import-progress';
import { startPaste } from './paste';

/** Pictures come onto the canvas from dropped files, from the clipboard and through the import dialog. */
export function startImport(): void {
  startDrop();
  startPaste();
  startProgress();
  registerComingNodes(comingPictures);
  registerCommand({
    id: 'import',
    label: '导入图片',
    menuLabel: '导入图片…',
    icon: 'import',
    keys: ['Ctrl+O'],
    run: importFromDialog,
  });
  registerShortcut({ command: 'import', section: 'importing' });
  registerRailButton({ command: 'import', section: 'import' });
  registerCanvasMenu(() => [{ ...commandEntry('import'), section: 'add' }]);
}

/** Lets the user choose picture files and puts them beside what is in the middle of the view. */
export async function importFromDialog(): Promise<void> {
  const chosen = await choosePictures();
  if (chosen.length > 0) await importNumbered(chosen.map(incomingFile));
}

/** Puts pictures beside what is in the middle of the view. */
export async function importDataURLs(dataURLs: readonly string[]): Promise<void> {
  await importNumbered(dataURLs.map((dataURL) => ({ picture: dataURL })));
}

function importNumbered(pictures: readonly Incoming[]): Promise<number> {
  return bringPictures(
    pictures.map((picture) => ({ ...picture, label: nextLabel })),
    { isApart: true, step: '导入图片', done: (made) => `已导入 ${made} 张并排开展开` },
  );
}

function nextLabel(): string {
  return `参考图 ${nodes.filter(({ type }) => type === 'image').length + 1}`;
}
