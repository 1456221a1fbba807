import { number, storedTransform, text } from '../../canvas/cards/record-fields';
import { UPRIGHT } from '../../canvas/stage/media/pictures';
import { asRecord } from '../../contract/plain';
import type { EditEngine } from './edit-engines';
import type { MaskedArea } from './prepare-masked-edit';

/** What a card keeps of a repainting that has failed: another try is for the same area, whatever has been selected since. */
export interface EditRecipe extends Pick<EditEngine, 'engineId' | 'model'> {
  prompt: string;
  area: MaskedArea;
}

/** The recipe on a card, where anything can stand. Null when it does not say what was to be repainted. */
export function storedEdit(recipe: unknown): EditRecipe | null {
  const { engineId, model, prompt, area } = asRecord(recipe);
  const { picture, maskDataURL, feather } = asRecord(area);
  const source = text(asRecord(picture).source);
  const mask = text(maskDataURL);
  if (!source || !mask?.startsWith('data:image/')) return null;
  const turned = storedTransform(picture) ?? UPRIGHT;
  return {
    engineId: text(engineId) ?? '',
    model: text(model) ?? '',
    prompt: text(prompt) ?? '',
    area: { picture: { source, ...turned }, maskDataURL: mask, feather: number(feather) ?? 0 },
  };
}

/** Whether two recipes ask for the same of the same area of a picture, of whomever. */
export function isSameEdit(one: unknown, other: unknown): boolean {
  const [first, second] = [one, other].map((recipe) => {
    const { prompt, area } = storedEdit(recipe) ?? {};
    return area && JSON.stringify([prompt, area.picture, area.maskDataURL]);
  });
  return first !== undefined && first === second;
}
