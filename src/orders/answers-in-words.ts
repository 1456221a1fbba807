import { isOnCanvas } from '../canvas/kinds/groups/group-node';
import { historyMoment } from '../canvas/stage/history/history';
import { newImageId } from '../canvas/stage/image-ids';
import { followSaves } from '../canvas/stage/into-project';
import { nodeIndex } from '../canvas/stage/node-list';
import { type ProjectScope, projectScope } from '../canvas/stage/project-scope';
import { say } from '../canvas/stage/say';
import { asText, failureText, isRecord, parseJSON } from '../contract/plain';
import type { DeliveryId } from '../contract/services';
import { request } from '../desktop/seam';
import { EngineError } from '../providers/engine-error';
import { wordsIn } from '../providers/requests/chat';
import { guarded } from '../shell/guarded';
import { lasting } from '../shell/lasting-work';
import { addCost, type WordsCost } from './log/generation-log';
import type { Step } from './order-steps';
import { isOrderedFor, orderedFor } from './ordered-for';

/**
 * Where an answer belongs, in plain data: it lies on the disk with the question, so that the answer gets there after a crash,
 * too. `step` names who puts it there.
 */
export interface WordsPlace extends Step {
  /** How it stands in the log of what was bought. */
  cost?: WordsCost;
}

/** What becomes of a model's words. */
interface Reading<Place, Answer> {
  /** In the list of what is under way. */
  job: string;
  /** What they say; fails when they are of no use. The project need not be on the canvas. */
  read(words: string, place: Place, scope: ProjectScope): Answer | Promise<Answer>;
  /** The id of the node without which it has no place. As long as that is deleted or merged, the answer waits for it. */
  owner?(place: Place): string;
  /**
   * Puts it in its place on the canvas, where its project is now. An undo step that stands where the question was `asked` takes
   * nothing from the user that they could redo.
   */
  put(place: Place, answer: Answer, asked?: number): void;
}

interface Asked {
  scope: ProjectScope;
  place: WordsPlace;
  /** When, among the changes of its project; unknown of an earlier session's. */
  moment?: number;
  /** What the answer says, once it has come. */
  answer?: { said: unknown };
  /** It is in its place, and the next save takes it along. */
  isPut?: boolean;
}

const readings = new Map<string, Reading<WordsPlace, unknown>>();

/** What this page has asked, until the answers are saved. */
const asked = new Map<DeliveryId, Asked>();

/** Whoever asks a model for words registers what becomes of them, at once and after a crash. */
export function registerWords<Place extends WordsPlace, Answer>(
  step: Place['step'],
  reading: Reading<Place, Answer>,
): void {
  readings.set(step, reading as Reading<WordsPlace, unknown>);
}

/** An answer that came for a project that had left, or after a crash, is put in its place when the project is opened. */
export function startAnswersInWords(): void {
  followSaves((saved) => {
    for (const [id, { scope, isPut }] of [...asked]) {
      if (scope !== saved) continue;
      if (isPut) void forget(id);
      else put(id);
    }
  });
  addEventListener('project-ready', () => void guarded(bringLeftAnswers));
}

/**
 * Asks a model, and puts its answer in its place. `ask` hands the id on as the delivery's: the answer is kept on the
 * disk until the project has it, wherever that is by then. Fails as `ask` does, and when the words are of no use.
 */
export async function askFor<Answer>(
  scope: ProjectScope,
  place: WordsPlace,
  ask: (delivery: DeliveryId) => Promise<string>,
): Promise<Answer> {
  const id = newImageId();
  const moment = scope.isOpen() ? historyMoment() : undefined;
  asked.set(id, { scope, place, moment });
  try {
    const note = JSON.stringify({ ...orderedFor(scope), answer: place });
    await request('delivery:note', { id, note }).catch((failure) =>
      console.warn('[orders] a question is not on the disk', failureText(failure)),
    );
    const said = (await understood(id, place, scope, await ask(id))) as Answer;
    asked.set(id, { scope, place, moment, answer: { said } });
    await scope.loaded;
    if (scope.isOpen()) put(id);
    return said;
  } catch (failure) {
    if (mayBeBilled(failure)) count(id, place);
    void forget(id);
    throw failure;
  }
}

/** A question that is cancelled has gone out by then. */
function mayBeBilled(failure: unknown): boolean {
  return failure instanceof EngineError ? failure.mayBeBilled : isRecord(failure) && failure.name === 'AbortError';
}

async function bringLeftAnswers(): Promise<void> {
  const scope = projectScope();
  if (!scope) return;
  for (const id of [...asked.keys()]) if (asked.get(id)?.scope === scope) put(id);
  for (const { id, note } of await request('delivery:list')) {
    const place = await placeIn(note, scope);
    const reading = place && readings.get(place.step);
    if (!reading || asked.has(id)) continue;
    asked.set(id, { scope, place });
    await lasting({ scope, running: 1, job: reading.job }, bring(id));
  }
}

async function bring(id: DeliveryId): Promise<void> {
  const left = asked.get(id);
  if (!left) return;
  try {
    const kept = await request('delivery:read', id);
    if (!kept.ok) throw new Error('没有收到回答');
    const said = await understood(id, left.place, left.scope, wordsIn(kept.reply, '服务'));
    const owner = ownerOf(left.place);
    if (owner && left.scope.isOpen() && !isOnCanvas(owner)) {
      // No undo reaches back so far.
      await forget(id);
      return;
    }
    asked.set(id, { ...left, answer: { said } });
    if (left.scope.isOpen()) put(id);
    say('已取回上次的回答');
  } catch (failure) {
    console.warn('[orders] an answer cannot be used', failureText(failure));
    count(id, left.place);
    await forget(id);
  }
}

/** It has come, and is paid for, whatever it says. */
function understood(id: DeliveryId, place: WordsPlace, scope: ProjectScope, words: string): unknown {
  count(id, place);
  return readings.get(place.step)?.read(words, place, scope);
}

function count(id: DeliveryId, { cost }: WordsPlace): void {
  if (cost) addCost(cost.engineId, 0, cost.model, cost.what, id);
}

function ownerOf(place: WordsPlace): string | undefined {
  return readings.get(place.step)?.owner?.(place);
}

/** Once, and as soon as its place is there. */
function put(id: DeliveryId): void {
  const each = asked.get(id);
  if (!each?.answer || each.isPut) return;
  const owner = ownerOf(each.place);
  if (owner && !nodeIndex.has(owner)) return;
  readings.get(each.place.step)?.put(each.place, each.answer.said, each.moment);
  asked.set(id, { ...each, isPut: true });
}

async function placeIn(note: string, scope: ProjectScope): Promise<WordsPlace | null> {
  const found = parseJSON(note);
  if (!isRecord(found) || !isRecord(found.answer)) return null;
  const { answer, projectId, folder } = found;
  if (!(await isOrderedFor({ projectId: asText(projectId), folder: asText(folder) }, scope))) return null;
  // Earlier versions have only kept answers about pictures.
  return { ...answer, step: typeof answer.step === 'string' ? answer.step : 'picture-question' };
}

async function forget(id: DeliveryId): Promise<void> {
  await request('delivery:stored', id).catch((failure) =>
    console.warn('[orders] an answer is still on the disk', failureText(failure)),
  );
  asked.delete(id);
}
