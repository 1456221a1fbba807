/** What one picture is asked for with, whichever way the request then goes. Pictures are data URLs. */
export interface PreparedImageRequest {
  /** The id that the service knows the model by. */
  model: string;
  prompt: string;
  /** `auto` leaves it to the model, as it does for the aspect. */
  effectiveSize: string;
  effectiveAspect: string;
  /** The size in pixels, as `1536x1024`, for the models that want to know. */
  resolvedSize?: string | undefined;
  /** The structure may be built anew. */
  conceptMode: boolean;
  /** It is a base image for graphic design: the pictures show what it is about, and no room. */
  visualMode: boolean;
  /** It is a drawn plan, which is looked at in a way of its own. */
  planMode: boolean;
  /** The style gives its light and mood only. */
  isMoodReference: boolean;
  /** It goes to 火山方舟 itself, which takes pictures on one way only, and no fields but its own. */
  isArk: boolean;
  /** The picture that is changed: the room, its plan, its sketch. */
  imageDataURL?: string;
  /** What a service gets that takes one picture only: the source, with the style beside it where that can be. */
  singleRef?: string;
  styleReferenceDataURL?: string;
  /** In the place of the style is the source with the user's marks on it. */
  referenceIsMarked: boolean;
  /** The source with the part in red that may change. */
  inpaintOverlayDataURL?: string;
  /** Opaque where the source stays, transparent where it may change. Only for models that take one. */
  maskDataURL?: string;
  /** Results of the same group, in the caller's order; an empty text keeps its place. */
  additionalReferenceDataURLs: string[];
  /** The plans of the other floors. */
  planRefs: string[];
  exteriorReferenceDataURL?: string;
  productReferenceDataURL?: string;
  materialReferenceDataURL?: string;
}

export function isDoubaoModel(model: string): boolean {
  return /seedream|doubao/.test(model);
}

/** These take the size in words of their own, or not at all. */
export function isGeminiOrBanana(model: string): boolean {
  return /gemini|nano-banana/.test(model);
}

/** The fields that tell most models how large the picture is to be. */
export function sizeFields(request: PreparedImageRequest): Record<string, string> {
  const { model } = request;
  if (isGeminiOrBanana(model)) return {};
  return { ...plainSizeFields(request), ...(isDoubaoModel(model) && shapeFields(request)) };
}

/** The one field that every model knows that takes a size in pixels. */
export function plainSizeFields({ resolvedSize }: PreparedImageRequest): Record<string, string> {
  return resolvedSize ? { size: resolvedSize } : {};
}

/** Its makers write "AI生成" on each picture of these models, unless they are told not to. */
export function unmarked({ model, isArk }: PreparedImageRequest): { watermark?: boolean } {
  return isArk || isDoubaoModel(model) ? { watermark: false } : {};
}

/** The size and the aspect in the words that some families of models know. */
export function shapeFields({ effectiveSize, effectiveAspect }: PreparedImageRequest): Record<string, string> {
  return {
    ...(effectiveSize !== 'auto' && { image_size: effectiveSize }),
    ...(effectiveAspect !== 'auto' && { aspect_ratio: effectiveAspect }),
  };
}

/** The prompt with the size and the aspect in words, which every model reads. `more` stands between them. */
export function promptText({ prompt, effectiveSize, effectiveAspect }: PreparedImageRequest, more = ''): string {
  const size = effectiveSize === 'auto' ? '' : `（输出${effectiveSize}分辨率）`;
  const aspect = effectiveAspect === 'auto' ? '' : `（${effectiveAspect}画幅）`;
  return prompt + more + size + aspect;
}
