import { invalidatePersistentPanels } from '../../canvas/editing/panels/panels';
import { readShownPicture, type ShownPicture } from '../../canvas/stage/media/outputs';
import { nodeById } from '../../canvas/stage/node-list';
import { newCount, outcomeOf, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import type { ProjectScope } from '../../canvas/stage/project-scope';
import { registerWords, type WordsPlace } from '../../orders/answers-in-words';
import { joined } from '../../shell/texts';
import { isMaterialNode, type MaterialNode, roomOf } from '../panel/material-node';
import { type MaterialSet, materialSlotLabel } from '../store/entries';
import { MATERIAL_SLOTS } from '../store/slots';
import { changeMaterials, materialsForRoom } from '../store/store';
import { type FoundMaterial, foundMaterials } from './answer';
import { type Crop, cropMaterialReference } from './crop';
import { filledMaterials, isAsBefore, isEmptySlot, type MayFill, type ReadyMaterial } from './filling';

export const RECOGNITION_JOB = '材质识别';
export const RECOGNITION_STEP = 'materials';

/** The most pixels on the longer side of what references are cut out of. */
export const CROPPED_EDGE = 3072;

/** The surfaces that can be recognised. */
const KNOWN = MATERIAL_SLOTS.filter(({ key }) => key !== 'custom');

/** What may be written in a room: by itself, only where nothing is said yet. */
export interface Filling {
  room: string;
  before: MaterialSet;
  isAsked: boolean;
}

/** Where the answer belongs that says what a room is made of. */
export interface RoomQuestion extends WordsPlace, Filling {
  nodeId: string;
  /** What the model looks at, in its order; null for what cannot be read a second time. */
  pictures: readonly (ShownPicture | null)[];
}

export interface RoomAnswer {
  materials: readonly ReadyMaterial[];
  /** What has become of it in its room; missing until its project is on the canvas. */
  outcome?: WorkOutcome;
}

/** The pictures as they were read for the question: those of an earlier session are read once more. */
const read = new WeakMap<RoomQuestion, readonly string[]>();

export function keepPictures(question: RoomQuestion, urls: readonly string[]): void {
  read.set(question, urls);
}

/** What is recognised in a room reaches it through crashes, too. */
export function startRecognition(): void {
  registerWords<RoomQuestion, RoomAnswer>(RECOGNITION_STEP, {
    job: RECOGNITION_JOB,
    read: readAnswer,
    put(question, answer, asked) {
      answer.outcome = fill(question, answer, asked);
    },
  });
}

export function canFill(filling: Filling): boolean {
  return KNOWN.some(({ key }) => mayFillOf(filling)(key, filling.before[key]));
}

/** What a panel says of the recognition from now on. Answers what it said before. */
export function keepHint(node: MaterialNode, hint: string): string {
  const { vdMaterialHint: before = '' } = node;
  node.vdMaterialHint = hint;
  invalidatePersistentPanels([node]);
  return before;
}

function mayFillOf({ isAsked, before }: Filling): MayFill {
  return isAsked ? isAsBefore(before) : isEmptySlot;
}

async function readAnswer(words: string, question: RoomQuestion, scope: ProjectScope): Promise<RoomAnswer> {
  const found = foundMaterials(words, question.pictures.length);
  if (found.length === 0) throw new Error('没有识别到置信度足够的材质');
  const materials: ReadyMaterial[] = [];
  for (const material of found) materials.push({ ...material, crop: await cropOf(material, question, scope) });
  return { materials };
}

/** Undefined where none is needed, or none can be had. */
async function cropOf(
  { slot, spot }: FoundMaterial,
  question: RoomQuestion,
  scope: ProjectScope,
): Promise<Crop | undefined> {
  const now = question.before[slot];
  if (!spot || now?.ref || !mayFillOf(question)(slot, now)) return undefined;
  try {
    const shown = question.pictures[spot.picture];
    const url = read.get(question)?.[spot.picture] ?? (shown && (await readShownPicture(scope, shown, CROPPED_EDGE)));
    return url ? await cropMaterialReference(scope.project, url, spot.box, materialSlotLabel(slot)) : undefined;
  } catch (failure) {
    console.warn('[materials] a reference could not be cut out', failure);
    return undefined;
  }
}

/** Fills in what was found, as one undo step, and says so on the node that has asked. */
function fill(question: RoomQuestion, { materials }: RoomAnswer, asked?: number): WorkOutcome {
  const { nodeId } = question;
  const node = nodeById(nodeId);
  // The room can have been given another name meanwhile. What is written there already was not asked about.
  const room = isMaterialNode(node) ? roomOf(node) : question.room;
  const mayFill = room === question.room ? mayFillOf(question) : isEmptySlot;
  const filled = filledMaterials(materials, materialsForRoom(room) ?? {}, mayFill);
  const count = Object.keys(filled).length;
  if (count === 0) return outcomeOf(newCount(), '识别完成 · 没有需要填写的材质');
  const crops = Object.values(filled).filter(({ ref }) => ref).length;
  const cut = crops ? `，自动裁出 ${crops} 张参考图` : '';
  changeMaterials(room, filled, `已识别 ${count} 项材质${cut}，可继续微调`, asked);
  const now = materialsForRoom(room);
  const left = KNOWN.filter(({ key }) => !now?.[key]?.name).length;
  const rest = left ? `${left} 项未识别，可手动补充` : '点 ✦ 可重新识别';
  const message = joined(`自动识别完成：已填 ${count} 项`, crops > 0 && `自动裁图 ${crops} 张`, rest);
  if (isMaterialNode(node)) keepHint(node, message);
  return outcomeOf({ ...newCount(), made: [nodeId] }, message);
}
