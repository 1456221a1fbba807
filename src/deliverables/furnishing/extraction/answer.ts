import type { MediaTransform, Size } from '../../../canvas/stage/media/pictures';
import { isRecord } from '../../../contract/plain';
import { NoWordsLeft } from '../../../providers/requests/chat';
import { completeObjects, countedIn, numberIn } from '../../../providers/requests/found-objects';
import { newSoftItem, type SoftItem, softItemBox } from '../items';

/** A rendering that a model has looked at, as large as it was sent. */
export interface LookedAt extends Size {
  nodeId: string;
  turned: MediaTransform;
  /** Its file, if it has one. */
  file?: string;
}

/**
 * The pieces that a model has found, whatever stands around them: also those of an answer that was cut off. Prices, brands
 * and links are never taken from a model. Fails when there are none.
 */
export function parseSoftExtraction(answer: string, pictures: readonly LookedAt[]): SoftItem[] {
  const { objects, isCutOff } = completeObjects(answer);
  const named = objects.filter((object) => textOf(object.name) && !isRoom(object));
  if (named.length === 0) {
    if (isCutOff) throw new NoWordsLeft('service', '模型输出被截断，请减少图片数量后重试', true);
    throw new Error(/\[\s*]/.test(answer) ? '没有识别到明确的软装项目' : '模型没有返回可识别的软装清单');
  }
  const { first, scale } = countedIn(named);
  return named.map(({ name, category, material, color, note, description, qty, image, box }) => {
    const place = pictures.length === 1 ? 0 : numberIn(image) - first;
    const picture = pictures[place];
    const found = {
      name: textOf(name),
      category: textOf(category),
      material: textOf(material),
      color: textOf(color),
      note: textOf(note) || textOf(description),
      qty: Math.max(1, Math.round(numberIn(qty) || 1)),
    };
    if (!picture) return newSoftItem(found);
    const seen = softItemBox({ box: inShares(box, picture, scale) });
    const { nodeId: sourceNodeId, turned, file } = picture;
    const placements = seen ? [{ sourceNodeId, image: place, box: seen, turned, ...(file && { picture: file }) }] : [];
    return newSoftItem({ ...found, sourceNodeId, image: place, box: seen, placements });
  });
}

function inShares(box: unknown, { width, height }: Size, scale: number): unknown {
  if (!Array.isArray(box)) return null;
  return box.map((value, place) => Number(value) / (scale || (place % 2 ? height : width)));
}

/** Some models sort what they have found by rooms, which have names, too. */
function isRoom(object: Record<string, unknown>): boolean {
  return Object.values(object).some((value) => Array.isArray(value) && value.some(isRecord));
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? value.replace(/\s+/g, ' ').trim() : '';
}
