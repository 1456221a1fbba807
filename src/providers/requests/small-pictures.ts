import { logBoot } from '../../shell/boot-log';
import { shrinkDataUrlForUpload } from '../pictures/upload';
import type { GenerateOptions } from './generate-options';

/** No longer side of a picture that goes along has more pixels. */
export const REF_UPLOAD_MAX_SIDE = 2048;
const PRODUCT_UPLOAD_MAX_SIDE = 1024;

/** The pictures of a call in the size in which they are sent. Those of one size stay so, and still lie on each other. */
export async function smallPictures(options: GenerateOptions) {
  let [before, after] = [0, 0];
  const small = async (url = '', maxSide = REF_UPLOAD_MAX_SIDE, type?: string) => {
    const sent = url && (await shrinkDataUrlForUpload(url, maxSide, type));
    before += url.length;
    after += sent.length;
    return sent;
  };
  const allSmall = (urls: string[] = []) => Promise.all(urls.map((url) => small(url)));
  const pictures = {
    imageDataURL: await small(options.imageDataURL),
    styleReferenceDataURL: await small(options.styleReferenceDataURL),
    composedReferenceDataURL: await small(options.composedReferenceDataURL),
    materialReferenceDataURL: await small(options.materialReferenceDataURL),
    exteriorReferenceDataURL: await small(options.exteriorReferenceDataURL),
    inpaintOverlayDataURL: await small(options.inpaintOverlayDataURL),
    additionalReferenceDataURLs: await allSmall(options.additionalReferenceDataURLs),
    planRefs: (await allSmall(options.planReferenceDataURLs)).filter(Boolean),
    // Their transparent parts mean something.
    maskDataURL: await small(options.maskDataURL, REF_UPLOAD_MAX_SIDE, 'image/png'),
    productReferenceDataURL: await small(options.productReferenceDataURL, PRODUCT_UPLOAD_MAX_SIDE, 'image/png'),
  };
  if (after < before * 0.95) logBoot(`[image] 参考图已压缩后上传 · ${megabytes(before)}MB → ${megabytes(after)}MB`);
  return pictures;
}

function megabytes(letters: number): number {
  return Math.round(letters / 2 ** 20);
}
