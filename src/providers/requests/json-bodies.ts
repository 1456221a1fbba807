import * as captions from './captions';
import type { ChatPart } from './chat';
import { type PreparedImageRequest, promptText, sizeFields } from './prepared-request';

type Body = Record<string, unknown>;

/** For the services that make pictures from words. Some take the references too, as data URLs or as bare base64. */
export function mkBodyImages(request: PreparedImageRequest, references: 'none' | 'data-urls' | 'base64'): Body {
  const { model } = request;
  const images = references === 'none' ? [] : referencesOf(request);
  const sent = references === 'base64' ? images.map((url) => url.slice(url.indexOf(',') + 1)) : images;
  return {
    model,
    prompt: promptText(request, directive(request)),
    ...inBase64(model),
    ...sizeFields(request),
    ...(sent.length > 0 && { image: sent.length === 1 ? sent[0] : sent }),
  };
}

/** For the models that are spoken to. Each picture stands behind a sentence that says what it is for. */
export function mkBodyChat(request: PreparedImageRequest): Body {
  const { imageDataURL, styleReferenceDataURL, additionalReferenceDataURLs, planRefs } = request;
  const [besideReference, reference] = request.referenceIsMarked
    ? [captions.STRUCTURE_BESIDE_MARKS, captions.MARKS]
    : [captions.STRUCTURE_BESIDE_STYLE, captions.STYLE];
  const structure = styleReferenceDataURL ? besideReference : '';
  const content = [
    ...textPart(promptText(request)),
    ...picturePart(request.conceptMode ? captions.STRUCTURE_OF_CONCEPT : structure, imageDataURL),
    ...picturePart(captions.REGION, request.inpaintOverlayDataURL),
    ...picturePart(reference, styleReferenceDataURL),
    ...additionalReferenceDataURLs.flatMap((url, place) => picturePart(captions.resultOfTheSameGroup(place), url)),
    ...planRefs.flatMap((url, place) => picturePart(captions.planOfAnotherFloor(place + 1), url)),
    ...picturePart(captions.EXTERIOR, request.exteriorReferenceDataURL),
    ...picturePart(captions.PRODUCT, request.productReferenceDataURL),
    ...picturePart(captions.MATERIAL, request.materialReferenceDataURL),
  ];
  return {
    model: request.model,
    messages: [{ role: 'user', content }],
    ...sizeFields(request),
    ...(imageDataURL && { modalities: ['text', 'image'] }),
  };
}

/** The sentence about the product, where the request has one. */
export function directive({ productReferenceDataURL }: PreparedImageRequest): string {
  return productReferenceDataURL ? captions.PRODUCT_REFERENCE_DIRECTIVE : '';
}

/** Asks for the picture itself in place of an address. These models do so anyway, and refuse the field. */
export function inBase64(model: string): Record<string, string> {
  return /^(chat)?gpt-image/i.test(model) ? {} : { response_format: 'b64_json' };
}

function referencesOf(request: PreparedImageRequest): string[] {
  return [
    request.singleRef,
    request.separatePlanStyleRef && request.styleReferenceDataURL,
    ...request.additionalReferenceDataURLs,
    ...request.planRefs,
    request.exteriorReferenceDataURL,
    request.productReferenceDataURL,
    request.materialReferenceDataURL,
  ].flatMap((url) => url || []);
}

function textPart(text: string): ChatPart[] {
  return text ? [{ type: 'text', text }] : [];
}

function picturePart(caption: string, url: string | undefined): ChatPart[] {
  return url ? [...textPart(caption), { type: 'image_url', image_url: { url } }] : [];
}
