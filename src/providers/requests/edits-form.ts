import type { ServiceField } from '../../contract/services';
import { EngineError } from '../engine-error';
import { directive, inBase64 } from './json-bodies';
import {
  isGeminiOrBanana,
  type PreparedImageRequest,
  promptText,
  shapeFields,
  sizeFields,
  unmarked,
} from './prepared-request';
import { pictureList, sentPictures } from './sent-pictures';

/** How a form asks for a picture to be changed. */
interface EditsForm {
  /** Sends every picture, not only the source. */
  hasAllImages: boolean;
  /** Has also the fields that a service may refuse to be told. */
  hasShape: boolean;
}

/** For the services that change a picture. Fails when there is none, or one that cannot be a file. */
export function mkEditsForm(request: PreparedImageRequest, { hasAllImages, hasShape }: EditsForm): ServiceField[] {
  const { model, maskDataURL } = request;
  const told = directive(request, '文件名带 product_reference 的那张') + (hasAllImages ? pictureList(request) : '');
  const images = hasAllImages ? sentPictures(request) : [{ name: 'structure', url: request.singleRef }];
  const fields = {
    n: '1',
    ...inBase64(model),
    ...sizeFields(request),
    ...(hasShape && isGeminiOrBanana(model) && shapeFields(request)),
    ...(hasShape && unmarked(request)),
  };
  return [
    { name: 'model', value: model },
    { name: 'prompt', value: promptText(request, told) },
    ...images.map(({ name, url }) => imagePart(hasAllImages ? 'image[]' : 'image', name, url)),
    ...(maskDataURL ? [mask(maskDataURL)] : []),
    ...Object.entries(fields).map(([name, value]) => ({ name, value: String(value) })),
  ];
}

function imagePart(name: string, fileName: string, dataURL = ''): ServiceField {
  const type = fileType(dataURL);
  if (!type) throw new EngineError('settings', '参考图不是有效的 base64 图片');
  const extension = type.includes('jpeg') ? 'jpg' : type;
  return { name, fileName: `${fileName}.${extension}`, dataURL };
}

function mask(dataURL: string): ServiceField {
  if (!fileType(dataURL)) throw new EngineError('settings', '遮罩不是有效的 base64 图片');
  return { name: 'mask', fileName: 'mask.png', dataURL };
}

/** The type that a data URL names, without its kind; empty for what is no picture in base64. */
function fileType(dataURL: string): string {
  return /^data:image\/([^;,]+);base64,./is.exec(dataURL)?.[1]?.toLowerCase() ?? '';
}
