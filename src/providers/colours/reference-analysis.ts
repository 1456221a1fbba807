import { aside } from '../aside/provider-worker';
import type { ReferenceAppearance } from './appearance';
import type { Conditioning, Tint } from './colour-jobs';

/** What a reference picture looks like, measured and in words; null without one. */
export async function analyze(reference: string): Promise<ReferenceAppearance | null> {
  return reference ? aside('analyzed', reference) : null;
}

/** The source in the colours of a reference; without either, the source as it is. */
export async function conditionImage(source = '', reference = '', options: Conditioning = {}): Promise<string> {
  return source && reference ? aside('conditioned', { source, reference, ...options }) : source;
}

/** A picture in another tone, as a data URL. */
export function tintImage(pixels: ImageData, tint: Tint): Promise<string> {
  return aside('tinted', { ...tint, pixels });
}
