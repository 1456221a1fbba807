import type { ProjectScope } from '../../canvas/stage/project-scope';
import type { DeliveryId } from '../../contract/services';
import { askFor, registerWords, type WordsPlace } from '../../orders/answers-in-words';
import { type AnswerPlace, checkedAnswer, putAnswer } from './answer-places';

interface PaidAnswer extends WordsPlace, AnswerPlace {}

/** As it is called in questions that lie on the disk. */
const STEP = 'picture-question';

export const ASKING_JOB = '图片问答';

/** Answers about pictures reach their places through crashes, too. */
export function startPaidAnswers(): void {
  registerWords<PaidAnswer, string>(STEP, {
    job: ASKING_JOB,
    read: (words, { tool }) => checkedAnswer(tool, words),
    owner: ({ nodeId, isCard }) => (isCard ? nodeId : ''),
    put: putAnswer,
  });
}

/** Asks a model about a picture, and puts its answer in its place. Fails as `ask` does. */
export function askAbout(
  scope: ProjectScope,
  place: AnswerPlace,
  { engineId, model }: { engineId: string; model: string },
  ask: (delivery: DeliveryId) => Promise<string>,
): Promise<string> {
  const cost = { engineId, model, what: ASKING_JOB };
  return askFor<string>(scope, { ...place, step: STEP, cost }, ask);
}
