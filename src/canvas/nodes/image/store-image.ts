import type { Outcome } from '../../../contract/outcome';
import type { ProjectRecord } from '../../../contract/projects';
import type { ChosenImage } from '../../../contract/requests';
import { request } from '../../../desktop/seam';
import { logBoot } from '../../../shell/boot-log';
import { refusalOf } from './picture-files';

/** A picture that is no file of the project yet: a data URL, a dropped or pasted file, or one from the import dialog. */
export type NewPicture = string | File | ChosenImage;

/** With the size in pixels. */
type Stored = Outcome<{ name: string; w: number; h: number }>;

/** Makes a picture a file of the project. */
export async function storeImage(project: ProjectRecord, picture: NewPicture): Promise<Stored> {
  logBoot('addImage 调用');
  const stored = await store(project.path, picture);
  logBoot(`img:write 返回: ${JSON.stringify(stored)}`);
  return stored;
}

async function store(projectPath: string, picture: NewPicture): Promise<Stored> {
  if (typeof picture === 'string') return request('img:write', { projectPath, dataURL: picture });
  if (picture instanceof File) return upload(projectPath, picture);
  return request('img:writeChosen', { projectPath, place: picture.place });
}

/** The file goes as it is: as a text in a request, a photograph would hold the page up. */
async function upload(projectPath: string, file: File): Promise<Stored> {
  const msg = await refusalOf(file);
  if (msg) return { ok: false, msg };
  const answer = await fetch(`uploads/${encodeURIComponent(projectPath)}`, { method: 'POST', body: file });
  if (!answer.ok) throw new Error('图片保存失败');
  return answer.json();
}
