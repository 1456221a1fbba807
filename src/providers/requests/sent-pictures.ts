import * as captions from './captions';
import type { PreparedImageRequest } from './prepared-request';

/** A picture of a request, as the ways that take several send it. */
export interface SentPicture {
  /** Of its file, without the ending. */
  name: string;
  url: string;
  /** What it is for. The number in it is the picture's place among all. */
  caption: string;
}

type Row = [name: string, url: string | undefined, caption: (number: string) => string];

/** All pictures of a request, in the order in which they are sent. */
export function sentPictures(request: PreparedImageRequest): SentPicture[] {
  const { additionalReferenceDataURLs: further, planRefs } = request;
  const rows: Row[] = [
    ['structure', request.imageDataURL, structureCaption(request)],
    ['inpaint_region', request.inpaintOverlayDataURL, captions.region],
    ['style', request.styleReferenceDataURL, captions.style],
    ...further.map((url, place): Row => {
      const caption = request.visualMode ? captions.subject : captions.resultOfTheSameGroup;
      return [`${request.visualMode ? 'subject' : 'consistency'}_${place + 1}`, url, caption];
    }),
    ...planRefs.map((url, place): Row => {
      return [`floor_reference_${place + 1}`, url, () => captions.planOfAnotherFloor(place + 1)];
    }),
    ['exterior', request.exteriorReferenceDataURL, () => captions.EXTERIOR],
    ['product_reference', request.productReferenceDataURL, () => captions.PRODUCT],
    ['material', request.materialReferenceDataURL, () => captions.MATERIAL],
  ];
  const sent = rows.flatMap(([name, url, caption]) => (url ? { name, url, caption } : []));
  return sent.map(({ caption, ...picture }, place) => ({ ...picture, caption: caption(`图${place + 1}`) }));
}

function structureCaption({ visualMode, conceptMode, styleReferenceDataURL }: PreparedImageRequest): Row[2] {
  if (visualMode) return captions.subject;
  if (conceptMode) return () => captions.STRUCTURE_OF_CONCEPT;
  return () => (styleReferenceDataURL ? captions.STRUCTURE_BESIDE_STYLE : '');
}
