import type { ServiceField } from '../../contract/services';
import { EngineError } from '../engine-error';
import { directive, inBase64 } from './json-bodies';
import { isGeminiOrBanana, type PreparedImageRequest, promptText, shapeFields, sizeFields } from './prepared-request';

/** How a form asks for a picture to be changed. */
interface EditsForm {
  /** Sends every picture, not only the source. */
  hasAllImages: boolean;
  /** Tells size and aspect also to the models that may refuse to be told. */
  hasShape: boolean;
}

/** For the services that change a picture. Fails when there is none, or one that cannot be a file. */
export function mkEditsForm(request: PreparedImageRequest, { hasAllImages, hasShape }: EditsForm): ServiceField[] {
  const { model, maskDataURL } = request;
  const field = hasAllImages ? 'image[]' : 'image';
  const fields = {
    n: '1',
    ...inBase64(model),
    ...sizeFields(request),
    ...(hasShape && isGeminiOrBanana(model) && shapeFields(request)),
  };
  return [
    { name: 'model', value: model },
    { name: 'prompt', value: promptText(request, directive(request)) },
    imagePart(field, 'structure', hasAllImages ? request.imageDataURL : request.singleRef),
    ...(hasAllImages ? furtherImages(request) : []),
    ...(maskDataURL ? [mask(maskDataURL)] : []),
    ...Object.entries(fields).map(([name, value]) => ({ name, value })),
  ];
}

function furtherImages(request: PreparedImageRequest): ServiceField[] {
  const named: Array<[name: string, url: string | undefined]> = [
    ['inpaint_region', request.inpaintOverlayDataURL],
    [request.referenceIsMarked ? 'marks' : 'style', request.styleReferenceDataURL],
    ...numbered('consistency', request.additionalReferenceDataURLs),
    ...numbered('floor_reference', request.planRefs),
    ['exterior', request.exteriorReferenceDataURL],
    ['product_reference', request.productReferenceDataURL],
    ['material', request.materialReferenceDataURL],
  ];
  return named.flatMap(([name, url]) => (url ? [imagePart('image[]', name, url)] : []));
}

function numbered(name: string, urls: string[]): Array<[name: string, url: string]> {
  return urls.map((url, place) => [`${name}_${place + 1}`, url]);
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
