import { logBoot } from '../../../../shell/boot-log';
import { carriedPictures, carriesPictures } from '../../../editing/taking/carried-pictures';
import {
  givePictures,
  hasRoom,
  markPictureTarget,
  type PictureTarget,
  pictureTargetAt,
} from '../../../editing/taking/picture-targets';
import { incomingFile } from '../../../stage/media/new-pictures';
import { projectScope } from '../../../stage/project-scope';
import { say } from '../../../stage/say';
import { wrap } from '../../../stage/stage';
import { clientToWorld } from '../../../stage/view/view';
import { clipboardImageFileList } from '../picture-files';
import { bringPictures } from './batch';

/**
 * Picture files can be dropped anywhere on the canvas. What takes pictures gets those that are dropped in one of its zones,
 * and a single one that is dropped on its node.
 */
export function startDrop(): void {
  document.addEventListener('dragover', acceptDrag);
  document.addEventListener('drop', takeDrop);
  document.addEventListener('dragend', () => markPictureTarget());
  document.addEventListener('dragleave', ({ relatedTarget }) => relatedTarget || markPictureTarget());
}

function acceptDrag(event: DragEvent): void {
  if (!event.dataTransfer) return;
  const target = targetOf(event);
  markPictureTarget(target && hasRoom(target) ? target : undefined);
  // A picture of the canvas is there already: elsewhere, nothing would come of it.
  if (!target && (carriesPictures(event) || !isOverCanvas(event))) return;
  event.preventDefault();
  event.dataTransfer.dropEffect = 'copy';
}

function takeDrop(event: DragEvent): void {
  const target = targetOf(event);
  markPictureTarget();
  if (!target && !isOverCanvas(event)) return;
  event.preventDefault();
  if (carriesPictures(event)) {
    const nodes = carriedPictures(event).filter((node) => node !== target?.node);
    if (target && nodes.length > 0) void givePictures(target, { nodes, incoming: [] });
    return;
  }
  dropFiles([...(event.dataTransfer?.files ?? [])], event, target);
}

function dropFiles(files: readonly File[], event: DragEvent, target: PictureTarget | undefined): void {
  const count = clipboardImageFileList(files).length;
  logBoot(`drop 事件：${count} 个文件`);
  const incoming = files.map(incomingFile);
  if (target?.zone) {
    void givePictures(target, { nodes: [], incoming });
    return;
  }
  if (projectScope() && !count) {
    say(holdsFolder(event) ? '未识别到图片文件，请打开文件夹，拖入其中的图片' : '未识别到图片文件');
    return;
  }
  if (target) {
    void givePictures(target, { nodes: [], incoming });
    return;
  }
  void bringPictures(incoming, {
    at: () => clientToWorld(event.clientX, event.clientY),
    step: '拖入图片',
    done: (made) => `已导入 ${made} 张并排开展开`,
  });
}

function targetOf(event: DragEvent): PictureTarget | undefined {
  const { target: over, clientX, clientY } = event;
  const target = over instanceof Element ? pictureTargetAt({ x: clientX, y: clientY }, over) : undefined;
  if (!target) return undefined;
  // Whoever brings a file is told why there is no room for it.
  if (carriesPictures(event)) return hasRoom(target) ? target : undefined;
  return target.zone || countFiles(event) === 1 ? target : undefined;
}

/** The browser hands over the files themselves only where they are let go. */
function countFiles({ dataTransfer }: DragEvent): number {
  return [...(dataTransfer?.items ?? [])].filter(({ kind }) => kind === 'file').length;
}

function holdsFolder({ dataTransfer }: DragEvent): boolean {
  return [...(dataTransfer?.items ?? [])].some((item) => item.webkitGetAsEntry()?.isDirectory);
}

function isOverCanvas(event: DragEvent): boolean {
  return event.target instanceof Node && wrap().contains(event.target);
}
