import * as captions from './captions';
import type { PreparedImageRequest } from './prepared-request';

/** A picture of a request, as the ways that take several send it. */
interface SentPicture {
  /** Of its file, without the ending. */
  name: string;
  url: string;
  /** What it is for. The number in it is the picture's place among all. */
  caption: string;
}

type Row = [name: string, url: string | undefined, caption: (number: string) => string];

/** All pictures of a request, in the order in which they are sent. */
export function sentPictures(request: PreparedImageRequest): SentPicture[] {
  const rows: Row[] = [
    ['structure', request.imageDataURL, structureCaption(request)],
    ['inpaint_region', request.inpaintOverlayDataURL, captions.region],
    ...looks(request),
    ...request.planRefs.map((url, place): Row => {
      return [`floor_reference_${place + 1}`, url, () => captions.planOfAnotherFloor(place + 1)];
    }),
    ['exterior', request.exteriorReferenceDataURL, () => captions.EXTERIOR],
    [
      'product_reference',
      request.productReferenceDataURL,
      () => (request.planMode ? captions.PLAN_PRODUCT : captions.PRODUCT),
    ],
    ['material', request.materialReferenceDataURL, () => captions.MATERIAL],
  ];
  const sent = rows.flatMap(([name, url, caption]) => (url ? { name, url, caption } : []));
  return sent.map(({ caption, ...picture }, place) => ({ ...picture, caption: caption(`图${place + 1}`) }));
}

/** The pictures that prompts speak of without their numbers. */
const UNNUMBERED: Array<[name: RegExp, words: string]> = [
  [/^consistency_/, '同组结果'],
  [/^floor_reference_/, '其他楼层的平面图'],
  [/^exterior$/, '窗外外景图'],
  [/^material$/, '材质参考板'],
];

/** Says which picture is which, where nothing can stand beside them; empty where the prompt has said it all. */
export function pictureList(request: PreparedImageRequest): string {
  const told = sentPictures(request).flatMap(({ name }, place) => {
    const words = UNNUMBERED.find(([pattern]) => pattern.test(name))?.[1];
    return words ? [`图${place + 1}是${words}`] : [];
  });
  return told.length > 0 ? `\n${told.join('，')}。` : '';
}

/** The style stands before other results of the group, and behind whatever a base image is about. */
function looks({
  additionalReferenceDataURLs: further,
  styleReferenceDataURL,
  referenceIsMarked,
  isMoodReference,
  visualMode,
}: PreparedImageRequest): Row[] {
  const style: Row = referenceIsMarked
    ? ['marks', styleReferenceDataURL, captions.marks]
    : ['style', styleReferenceDataURL, isMoodReference ? captions.mood : captions.style];
  return visualMode
    ? [...further.map((url, place): Row => [`subject_${place + 2}`, url, captions.subject]), style]
    : [style, ...further.map((url, place): Row => [`consistency_${place + 1}`, url, captions.resultOfTheSameGroup])];
}

function structureCaption(request: PreparedImageRequest): Row[2] {
  const { visualMode, planMode, conceptMode, styleReferenceDataURL, referenceIsMarked } = request;
  if (visualMode) return captions.subject;
  if (conceptMode) return () => captions.STRUCTURE_OF_CONCEPT;
  if (referenceIsMarked) return () => (planMode ? captions.PLAN_BESIDE_MARKS : captions.STRUCTURE_BESIDE_MARKS);
  if (!styleReferenceDataURL) return () => '';
  return () => (planMode ? captions.PLAN_BESIDE_STYLE : captions.STRUCTURE_BESIDE_STYLE);
}
