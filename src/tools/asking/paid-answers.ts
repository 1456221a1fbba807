import { newImageId } from '../../canvas/kinds/image/image-node';
import { followSaves } from '../../canvas/stage/delivery';
import { type ProjectScope, projectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { failureText, isRecord, parseJSON } from '../../contract/plain';
import { request } from '../../desktop/seam';
import { wordsIn } from '../../providers/requests/chat';
import { guarded } from '../../shell/guarded';
import { lasting } from '../../shell/lasting-work';
import { type AnswerPlace, checkedAnswer, putAnswer } from './answers';

interface Asked {
  scope: ProjectScope;
  place: AnswerPlace;
  /** Once it has come. */
  answer?: string;
  /** It is in its place, and the next save takes it along. */
  isPut?: boolean;
}

/** What this page has asked, until the answers are saved. */
const asked = new Map<string, Asked>();

/** An answer that came for a project that had left, or after a crash, is put in its place when the project is opened. */
export function startPaidAnswers(): void {
  followSaves((saved) => {
    for (const [id, { scope, isPut }] of asked) if (scope === saved && isPut) void forget(id);
  });
  addEventListener('project-ready', () => void guarded(bringLeftAnswers));
}

/**
 * Asks a model, and puts its answer in its place. `ask` hands the id on as the delivery's: the answer is kept on the
 * disk until the project has it, wherever that is by then. Fails as `ask` does.
 */
export async function askFor(
  scope: ProjectScope,
  place: AnswerPlace,
  ask: (delivery: string) => Promise<string>,
): Promise<string> {
  const id = newImageId();
  asked.set(id, { scope, place });
  try {
    const note = JSON.stringify({ projectId: scope.project.id, answer: place });
    await request('delivery:note', { id, note }).catch((failure) =>
      console.warn('[asking] a question is not on the disk', failureText(failure)),
    );
    const answer = checkedAnswer(place.tool, await ask(id));
    asked.set(id, { scope, place, answer });
    await scope.loaded;
    if (scope.isOpen()) put(id);
    return answer;
  } catch (failure) {
    void forget(id);
    throw failure;
  }
}

async function bringLeftAnswers(): Promise<void> {
  const scope = projectScope();
  if (!scope) return;
  for (const id of [...asked.keys()]) if (asked.get(id)?.scope === scope) put(id);
  for (const { id, note } of await request('delivery:list')) {
    const place = placeIn(note, scope);
    if (!place || asked.has(id)) continue;
    asked.set(id, { scope, place });
    await lasting({ scope, running: 1, job: '图片问答' }, bring(id));
  }
}

async function bring(id: string): Promise<void> {
  const left = asked.get(id);
  if (!left) return;
  try {
    const kept = await request('delivery:read', id);
    if (!kept.ok) throw new Error('没有收到回答');
    asked.set(id, { ...left, answer: checkedAnswer(left.place.tool, wordsIn(kept.reply, '服务')) });
    if (left.scope.isOpen()) put(id);
    say('已取回上次的回答');
  } catch (failure) {
    console.warn('[asking] an answer cannot be used', failureText(failure));
    await forget(id);
  }
}

/** Once. */
function put(id: string): void {
  const each = asked.get(id);
  if (each?.answer === undefined || each.isPut) return;
  putAnswer(each.place, each.answer);
  asked.set(id, { ...each, isPut: true });
}

function placeIn(note: string, { project }: ProjectScope): AnswerPlace | null {
  const found = parseJSON(note);
  if (!isRecord(found) || found.projectId !== project.id || !isRecord(found.answer)) return null;
  const { tool, nodeId } = found.answer;
  return (tool === 'reverse' || tool === 'chat') && typeof nodeId === 'string' ? { tool, nodeId } : null;
}

async function forget(id: string): Promise<void> {
  await request('delivery:stored', id).catch((failure) =>
    console.warn('[asking] an answer is still on the disk', failureText(failure)),
  );
  asked.delete(id);
}
