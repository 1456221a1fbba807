import type { ChosenImage } from '../../../contract/requests';
import type { Size } from './pictures';

/** A picture that is no file of the project yet: a data URL, a dropped or pasted file, or one from the import dialog. */
export type NewPicture = string | File | ChosenImage;

/** A picture on its way to the canvas. */
export interface Incoming {
  /** What the user knows the file by; none for a picture that comes from no file. */
  fileName?: string;
  /** Its label on the canvas, asked for when its node is made. */
  label?(): string;
  /** What its node's record says besides. */
  record?: Record<string, unknown>;
  /** Its full size, where whoever brings it knows it. */
  size?: Size | undefined;
  picture: NewPicture;
}

export function incomingFile(file: File | ChosenImage): Incoming {
  return { fileName: file.name, picture: file };
}

/** Whether it is a picture as far as its type tells; only storing it shows whether it can be read. */
export function canBePicture(file: NewPicture): boolean {
  if (typeof file === 'string') return true;
  return file instanceof File ? /^image\//i.test(file.type) : file.size !== null;
}
