import { outcomeOf, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { say } from '../../canvas/stage/say';
import { askPatiently } from '../../orders/asking';
import type { ErrorNode } from '../../orders/failed/error-node';
import { renderLightPrompt } from '../../providers/prompts/light';
import { joined } from '../../shell/texts';
import { materialNamesOf } from '../connected';
import { connectedLight, effectiveGeneratorLight, effectiveGeneratorParams } from '../generator/effective-params';
import type { GeneratorNode } from '../generator/generator-node';
import { buildTextToImagePrompt } from '../prompts/text-prompt';
import { batchOf } from '../recipes/recipe';
import { newVariant } from '../variants/variant-record';
import { nothingMissing, type Present, runIdFor, takeOver } from './made-so-far';
import { droppedWords, newTally, sentWords, stillToCome, waitingWords } from './making';
import { missingInput, wordsOf } from './missing-input';
import { expectedGeneratorOutputSize } from './output-size';
import { resultColumn } from './result-places';
import { makeSeries } from './series';
import { startRun, tellOfResults } from './starting';

/** Has a generator make pictures from words alone, one after the other. `failed` asks for single ones once more, `present` are those that count as made. */
export async function runTextToImageNode(
  node: GeneratorNode,
  failed: readonly ErrorNode[] = [],
  present: readonly Present[] = [],
): Promise<WorkOutcome> {
  const params = effectiveGeneratorParams(node);
  const { engineId, model = '', size, aspect } = params;
  const light = renderLightPrompt(engineId, model, effectiveGeneratorLight(node), {
    includeWeather: false,
    isFree: true,
  });
  const prompt = buildTextToImagePrompt(params, wordsOf(node), { materials: materialNamesOf(node), light });
  const { styleId, styleName } = params;
  const recipe = { engineId, model, styleId, styleName, size, aspect };
  const count = failed.length || batchOf(params);
  const tally = newTally();
  takeOver(tally, present);
  const runId = runIdFor(node, failed.length + present.length > 0);
  const left = () => stillToCome(count, tally);
  if (left() <= 0) return nothingMissing(tally);
  return startRun(node, {
    engineId,
    missing: missingInput(node),
    failed,
    left,
    async carryOut(run) {
      if (connectedLight(node)?.exterior?.src) say('文生图只发送文字，本次生成没有参照窗外外景图', true);
      const card = expectedGeneratorOutputSize(params);
      const status = () => `已生成 ${tally.made.length}/${count}`;
      run.signal.addEventListener('abort', () => run.end(`已取消 · ${status()}`));
      await makeSeries(run, node, {
        params,
        name: '文生图',
        failure: '文生图失败',
        size: card,
        places: failed.length ? failed.map((card) => card.position()) : resultColumn(node, left(), card),
        again: failed,
        tally,
        ask: (signal, delivery) => askPatiently(engineId, { prompt, size, aspect, model, signal, delivery }),
        describe: () => ({ label: `文生图 · ${params.styleName}`, room: node.vdRoom, source: node.vdId }),
        variant: { ...newVariant(node, recipe), runId },
        tell: () => run.say(tally.made.length ? status() : `生成中 0/${count}…`),
      });
      const { aborted: isCancelled } = run.signal;
      const cancelled = joined('已取消', status(), sentWords(tally));
      if (isCancelled) run.end(cancelled);
      else run.end(tally.failed ? '生成失败' : joined(status(), waitingWords(tally), droppedWords(tally)));
      const made = tally.made.length;
      const message = `文生图节点已生成 ${made} 张`;
      if (made) tellOfResults(run, message);
      return outcomeOf(tally, isCancelled ? cancelled : message, isCancelled);
    },
  });
}
