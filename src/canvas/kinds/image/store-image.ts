import type { PictureThumbs } from '../../../contract/canvas-state';
import { answered, type Outcome } from '../../../contract/outcome';
import type { ProjectRecord } from '../../../contract/projects';
import { turnsByWeight } from '../../../contract/turns';
import { request } from '../../../desktop/seam';
import { logBoot } from '../../../shell/boot-log';
import type { NewPicture } from '../../stage/media/new-pictures';
import { rememberThumbs } from '../../stage/media/runtimes';
import { projectScope } from '../../stage/project-scope';
import { fileRefusal } from './picture-files';

type StoreOutcome = Outcome<{ name: string; w: number; h: number; thumbs?: PictureThumbs }>;

/**
 * Makes a picture a file of the project, and answers its size as it is seen. Its thumbnails can be shown at once, unless
 * whoever has an address decoded already wants them later.
 */
export async function storeImage(
  { path }: ProjectRecord,
  picture: NewPicture,
  thumbsLater = false,
): Promise<Outcome<{ name: string; w: number; h: number }>> {
  logBoot('addImage 调用');
  const answer = await store(path, picture, thumbsLater);
  logBoot(`img:write 返回: ${JSON.stringify({ ...answer, thumbs: undefined })}`);
  if (!answer.ok) return answer;
  const { name, w, h, thumbs } = answer;
  rememberThumbs(path, name, thumbs);
  // In the file, a photograph can lie on its side.
  const upright = thumbs?.[1024] ?? { width: w, height: h };
  return { ok: true, name, w: upright.width, h: upright.height };
}

/** Makes a picture a file of the open project, without a node that shows it. Fails with the reason. */
export async function saveProjectImageDataURL(dataURL: string): Promise<{ name: string; w: number; h: number }> {
  const project = projectScope()?.project;
  if (!project) throw new Error('请先打开项目');
  const stored = answered(await storeImage(project, dataURL));
  const { name, w, h } = stored;
  return { name, w, h };
}

async function store(projectPath: string, picture: NewPicture, thumbsLater: boolean): Promise<StoreOutcome> {
  if (typeof picture === 'string') return request('img:write', { projectPath, dataURL: picture, thumbsLater });
  if (picture instanceof File) return upload(projectPath, picture);
  return request('img:writeChosen', { projectPath, place: picture.place });
}

/** The platform holds each file that is on its way as a whole, and every one can have 512 MB. */
const onTheWay = turnsByWeight(2 ** 28);

/** The file goes as it is: as a text in a request, a photograph would hold the page up. */
async function upload(projectPath: string, file: File): Promise<StoreOutcome> {
  const msg = await fileRefusal(file);
  if (msg) return { ok: false, msg };
  return onTheWay(file.size, async () => {
    const answer = await fetch(`uploads/${encodeURIComponent(projectPath)}`, {
      method: 'POST',
      headers: { 'x-file-size': String(file.size) },
      body: file,
    }).catch(() => null);
    // It has changed since the user took it.
    if (!answer) return { ok: false, msg: '文件还在变化，可能没有复制完，请稍后再导入' };
    if (!answer.ok) throw new Error('图片保存失败');
    return answer.json();
  });
}
