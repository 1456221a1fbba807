import type { MediaTransform, Size } from '../../../canvas/stage/media/pictures';
import { isRecord, parseJSON } from '../../../contract/plain';
import { NoWordsLeft } from '../../../providers/requests/chat';
import { newSoftItem, type SoftItem, softItemBox } from '../items';

/** A rendering that a model has looked at, as large as it was sent. */
export interface LookedAt extends Size {
  nodeId: string;
  turned: MediaTransform;
}

/** Scales that models use for shares, beside that of 0 to 1: percent, and thousandths. Beyond them, they count pixels. */
const SCALES = [100, 1000];

/** What is no more than that is meant to lie within the picture. */
const OVER_THE_EDGE = 1.5;

/**
 * The pieces that a model has found, whatever stands around them: also those of an answer that was cut off. Prices, brands
 * and links are never taken from a model. Fails when there are none.
 */
export function parseSoftExtraction(answer: string, pictures: readonly LookedAt[]): SoftItem[] {
  const { objects, isCutOff } = completeObjects(answer);
  const named = objects.filter(({ name }) => textOf(name));
  if (named.length === 0) {
    if (isCutOff) throw new NoWordsLeft('service', '模型输出被截断，请减少图片数量后重试', true);
    throw new Error(/\[\s*]/.test(answer) ? '没有识别到明确的软装项目' : '模型没有返回可识别的软装清单');
  }
  // They are counted from 1, as they are called in the question; some count from 0 all the same.
  const first = named.some(({ image }) => image === 0 || image === '0') ? 0 : 1;
  const scale = scaleOf(named.flatMap(({ box }) => (Array.isArray(box) ? box.map(Number) : [])));
  return named.map(({ name, category, material, color, note, description, qty, image, box }) => {
    const place = pictures.length === 1 ? 0 : Number(image ?? Number.NaN) - first;
    const picture = pictures[place];
    const found = {
      name: textOf(name),
      category: textOf(category),
      material: textOf(material),
      color: textOf(color),
      note: textOf(note) || textOf(description),
      qty: Math.max(1, Math.round(Number(qty) || 1)),
    };
    if (!picture) return newSoftItem(found);
    const seen = softItemBox({ box: inShares(box, picture, scale) });
    const { nodeId: sourceNodeId, turned } = picture;
    const placements = seen ? [{ sourceNodeId, image: place, box: seen, turned }] : [];
    return newSoftItem({ ...found, sourceNodeId, image: place, box: seen, placements });
  });
}

/** Every object that is whole, and whether the text ends within one. */
function completeObjects(text: string) {
  const objects: Record<string, unknown>[] = [];
  const begun: number[] = [];
  let isQuoted = false;
  for (let at = 0; at < text.length; at++) {
    const sign = text[at];
    if (isQuoted && sign === '\\') at++;
    else if (sign === '"') isQuoted = !isQuoted && begun.length > 0;
    else if (isQuoted) continue;
    else if (sign === '{') begun.push(at);
    else if (sign === '}') {
      const object = parseJSON(text.slice(begun.pop() ?? at, at + 1));
      if (isRecord(object)) objects.push(object);
    }
  }
  return { objects, isCutOff: begun.length > 0 || text.lastIndexOf('[') > text.lastIndexOf(']') };
}

/** What all boxes of an answer count in: what is 1 for it; 0 for pixels. */
function scaleOf(values: readonly number[]): number {
  const most = Math.max(0, ...values.filter(Number.isFinite));
  return most <= OVER_THE_EDGE ? 1 : (SCALES.find((scale) => most <= scale) ?? 0);
}

function inShares(box: unknown, { width, height }: Size, scale: number): unknown {
  if (!Array.isArray(box)) return null;
  return box.map((value, place) => Number(value) / (scale || (place % 2 ? height : width)));
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? value.trim() : '';
}
