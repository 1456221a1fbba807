import { refused, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { followNewKeys, loadConfigs } from '../../providers/engine-configs';
import { isEngineId } from '../../providers/registry/engine-ids';
import { engineOf } from '../../providers/registry/engines';
import { engineToSetUp } from '../../providers/settings/engine-choice';
import { openEngineSettings } from '../../providers/settings/engine-page';
import { askWhich } from '../../shell/dialogs';
import { toast } from '../../shell/toast';
import { enginesWithKeys } from '../recipes/engines-with-keys';
import { USUAL_ENGINE } from '../recipes/recipe';

export function hasKey(engineId: string): boolean {
  return !!loadConfigs()[engineId]?.apiKey?.trim();
}

/** What was asked for is not begun, because its engine has no key: see `askForKey`. */
export function refuseWithoutKey(engineId: string, take?: (engineId: string) => void): WorkOutcome {
  void askForKey(engineId, take);
  return refused(`「${nameOf(engineId)}」还没有填写 API Key`);
}

type Answer = 'cancel' | 'take other' | 'fill in';

/** What is asked now, by the engines. */
const questions = new Map<string, Promise<Answer | null>>();

/**
 * Leads the user to where an engine gets its key, or to another one that has a key; `take` has that one chosen, where it
 * can do the same. Whoever has several things done at once that lack the same key is asked once for all.
 */
export async function askForKey(engineId: string, take?: (engineId: string) => void): Promise<void> {
  const [other] = enginesWithKeys();
  const asked = questions.get(engineId);
  const question = asked ?? whatToDo(engineId, { other, canTake: !!take });
  questions.set(engineId, question);
  const answer = await question;
  questions.delete(engineId);
  if (answer === 'take other' && other) take?.(other);
  if (answer === 'fill in' && !asked) leadToKeys(engineId);
}

function whatToDo(
  engineId: string,
  { other, canTake }: { other: string | undefined; canTake: boolean },
): Promise<Answer | null> {
  return askWhich<Answer>({
    title: '还差一个 API Key',
    message:
      other || !canTake
        ? `「${nameOf(engineId)}」还没有填写 API Key。`
        : '图片由外部的 AI 引擎生成。在设置里选一个引擎，填写它的 API\u00a0Key，只需一次。',
    answers: [
      { answer: 'cancel', label: '取消' },
      ...(other && canTake ? [{ answer: 'take other', label: `改用${nameOf(other)}` } as const] : []),
      { answer: 'fill in', label: '去填写' },
    ],
    otherwise: 'cancel',
  });
}

function nameOf(engineId: string): string {
  return engineOf(engineId)?.label ?? engineId;
}

/** The settings stay open when the key has been saved: whoever has come for it alone is told how to go on. */
function leadToKeys(engineId: string): void {
  openEngineSettings(engineToSetUp(isEngineId(engineId) ? engineId : USUAL_ENGINE, loadConfigs()));
  const end = followNewKeys(() => {
    end();
    toast('密钥已填好：点设置以外的地方，回到画布继续');
  });
}
