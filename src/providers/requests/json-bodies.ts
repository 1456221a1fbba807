import { planProductDirective, productDirective } from './captions';
import type { ChatPart } from './chat';
import { type PreparedImageRequest, plainSizeFields, promptText, sizeFields, unmarked } from './prepared-request';
import { pictureList, sentPictures } from './sent-pictures';

type Body = Record<string, unknown>;

/** For the services that make pictures from words. Some take the references too, as data URLs or as bare base64. */
export function mkBodyImages(request: PreparedImageRequest, references: 'none' | 'data-urls' | 'base64'): Body {
  const { model } = request;
  const images = references === 'none' ? [] : sentPictures(request).map(({ url }) => url);
  const sent = references === 'base64' ? images.map((url) => url.slice(url.indexOf(',') + 1)) : images;
  return {
    model,
    prompt: promptText(request, directive(request, `的图${placeOfProduct(request)}`) + pictureList(request)),
    ...inBase64(model),
    ...(request.isArk ? plainSizeFields(request) : sizeFields(request)),
    ...unmarked(request),
    ...(sent.length > 0 && { image: sent.length === 1 ? sent[0] : sent }),
  };
}

/** For the models that are spoken to. Each picture stands behind a sentence that says what it is for. */
export function mkBodyChat(request: PreparedImageRequest): Body {
  const pictures = sentPictures(request);
  const content = [
    ...textPart(promptText(request)),
    ...pictures.flatMap(({ caption, url }): ChatPart[] => [
      ...textPart(caption),
      { type: 'image_url', image_url: { url } },
    ]),
  ];
  return {
    model: request.model,
    messages: [{ role: 'user', content }],
    ...sizeFields(request),
    ...unmarked(request),
    ...(pictures.length > 0 && { modalities: ['text', 'image'] }),
  };
}

/** The sentence about the product, where the request has one. `which` says which of the pictures shows it. */
export function directive({ productReferenceDataURL, planMode, prompt }: PreparedImageRequest, which: string): string {
  if (!productReferenceDataURL) return '';
  const sentence = planMode ? planProductDirective(which) : productDirective(which);
  return prompt.endsWith('。') ? sentence.slice(1) : sentence;
}

/** Counted from 1, as the prompt does. */
function placeOfProduct(request: PreparedImageRequest): number {
  return sentPictures(request).findIndex(({ url }) => url === request.productReferenceDataURL) + 1;
}

/** Asks for the picture itself in place of an address. These models do so anyway, and refuse the field. */
export function inBase64(model: string): Record<string, string> {
  return /^(chat)?gpt-image/i.test(model) ? {} : { response_format: 'b64_json' };
}

function textPart(text: string): ChatPart[] {
  return text ? [{ type: 'text', text }] : [];
}
