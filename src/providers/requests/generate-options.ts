import type { ImageSize } from '../../contract/image-header';
import type { PaidWaiting } from './picture-in-reply';

/** What a picture is to be. Pictures are data URLs. */
export interface GenerateOptions extends PaidWaiting {
  prompt: string;
  /** The picture that is changed: the room, its plan, its sketch. Without it, one is made from the words. */
  imageDataURL?: string;
  styleReferenceDataURL?: string;
  /** The style gives its light and mood only. */
  isMoodReference?: boolean;
  /** In the place of the style is the source with the user's marks on it. */
  referenceIsMarked?: boolean;
  /** The source and the style side by side, for services that take one picture only. */
  composedReferenceDataURL?: string;
  materialReferenceDataURL?: string;
  exteriorReferenceDataURL?: string;
  /** Results of the same group that the new one has to go with. */
  additionalReferenceDataURLs?: string[];
  planReferenceDataURLs?: string[];
  productReferenceDataURL?: string;
  /** Opaque where the source stays, transparent where it may change. */
  maskDataURL?: string;
  /** The source with the part in red that may change, for models that take no mask. */
  inpaintOverlayDataURL?: string;
  /** `auto` follows the source, as for the aspect. */
  size?: string;
  aspect?: string;
  /** An id or a display name; the engine's own when left out. */
  model?: string;
  /** The source's full size, where the caller knows it. */
  sourceSize?: Partial<ImageSize>;
  planMode?: boolean;
  conceptMode?: boolean;
  /** A base image for graphic design. Its pictures show what it is about. */
  visualMode?: boolean;
}
