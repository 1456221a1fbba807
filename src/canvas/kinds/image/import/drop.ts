import { logBoot } from '../../../../shell/boot-log';
import { projectScope } from '../../../stage/project-scope';
import { say } from '../../../stage/say';
import { wrap } from '../../../stage/stage';
import { clientToWorld } from '../../../stage/view/view';
import { isPictureFile } from '../picture-files';
import { bringPictures } from './batch';
import { feedFromOutside, fileTargetAt } from './file-input';

/** Picture files can be dropped anywhere on the canvas. A single one feeds the node on which it is dropped. */
export function startDrop(): void {
  document.addEventListener('dragover', acceptDrag);
  document.addEventListener('drop', takeDrop);
}

function acceptDrag(event: DragEvent): void {
  if (!isOverCanvas(event) || !event.dataTransfer) return;
  event.preventDefault();
  event.dataTransfer.dropEffect = 'copy';
}

function takeDrop(event: DragEvent): void {
  if (!isOverCanvas(event)) return;
  event.preventDefault();
  const files = [...(event.dataTransfer?.files ?? [])];
  const count = files.filter(isPictureFile).length;
  logBoot(`drop 事件：${count} 个文件`);
  if (projectScope() && !count) {
    say(holdsFolder(event) ? '未识别到图片文件，请打开文件夹，拖入其中的图片' : '未识别到图片文件');
    return;
  }
  const target = fileTargetAt(event.clientX, event.clientY);
  const [file] = files;
  if (target && file && files.length === 1) {
    void feedFromOutside(target, file, file.name);
    return;
  }
  void bringPictures(
    files.map((file) => ({ fileName: file.name, picture: file })),
    {
      at: () => clientToWorld(event.clientX, event.clientY),
      step: '拖入图片',
      done: (made) => `已导入 ${made} 张并排开展开`,
    },
  );
}

function holdsFolder({ dataTransfer }: DragEvent): boolean {
  return [...(dataTransfer?.items ?? [])].some((item) => item.webkitGetAsEntry()?.isDirectory);
}

function isOverCanvas(event: DragEvent): boolean {
  return event.target instanceof Node && wrap().contains(event.target);
}
