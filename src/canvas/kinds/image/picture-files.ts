/** Endings of names that stand for pictures, where the system does not say what a file is. */
const PICTURE_NAME = /\.(png|jpe?g|jfif|webp|bmp|gif|tiff?|heic)$/i;

/** The types of picture that a project stores. */
const STORED_TYPE = /^image\/(png|jpe?g|webp|gif|avif)$/;

/** Far beyond any photograph. A file of some gigabytes would hold up the whole application for half a minute. */
const MAX_BYTES = 512 * 2 ** 20;

function isPictureFile(file: File): boolean {
  return file.type.startsWith('image/');
}

/** The files that are pictures by their type or by their name. */
export function clipboardImageFileList(files: Iterable<File>): File[] {
  return [...files].filter((file) => isPictureFile(file) || PICTURE_NAME.test(file.name));
}

/** Whether a file is there and may be read. */
export async function isReadable(file: File): Promise<boolean> {
  try {
    // One that is missing is empty, and reading it would not fail.
    return (await file.slice(0, 1).arrayBuffer()).byteLength > 0;
  } catch {
    return false;
  }
}

/** Why a file cannot be a picture of the project; undefined for one that has to be tried. */
export async function fileRefusal(file: File): Promise<string | undefined> {
  if (!STORED_TYPE.test(file.type)) {
    return clipboardImageFileList([file]).length ? '图片格式不支持，请先转换为 JPG 或 PNG' : '不是图片文件';
  }
  if (file.size > MAX_BYTES) return '文件过大，不能超过 512 MB';
  return (await isReadable(file)) ? undefined : '文件无法读取';
}
