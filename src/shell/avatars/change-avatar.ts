import { failureText } from '../../contract/plain';
import { request } from '../../desktop/seam';
import { toast } from '../toast';
import { storeAvatar } from './account-avatar';
import { editAvatarImage } from './editor';

/** Lets the user choose a picture file and crop it, and makes it the account's own. */
export async function changeAvatar(): Promise<void> {
  const image = await choosePicture();
  const dataURL = image && (await editAvatarImage(image));
  if (!dataURL) return;
  if (await storeAvatar(dataURL)) toast('头像已更新');
  else toast('头像保存失败', true);
}

async function choosePicture(): Promise<HTMLImageElement | null> {
  try {
    const [chosen] = await request('dialog:importImages');
    if (!chosen) return null;
    const image = await decode(chosen.dataURL);
    if (!image) toast('图片无效', true);
    return image;
  } catch (failure) {
    // The main process says which file it could not read, and why.
    toast(failureText(failure), true);
    return null;
  }
}

/** Null when there is nothing to see in it. */
async function decode(dataURL: string): Promise<HTMLImageElement | null> {
  const image = new Image();
  image.src = dataURL;
  const decoded = await image.decode().then(
    () => true,
    () => false,
  );
  return decoded && image.width && image.height ? image : null;
}
