import { request } from '../../../../desktop/seam';
import { requireProject } from '../../../stage/project-scope';

/** Whether the dialog is about to open, or open: a double click must not bring two. */
let isChoosing = false;

/** Lets the user choose picture files for the open project; none when another one has been opened meanwhile. */
export async function choosePictures() {
  const scope = requireProject();
  if (!scope || isChoosing) return [];
  isChoosing = true;
  const chosen = await request('dialog:chooseImages').finally(() => {
    isChoosing = false;
  });
  return scope.isOpen() ? chosen : [];
}
