/*
 * Turns a generator's words into pictures without sending any input picture. Parameters, light,
 * material names and recipe are settled once, before anything is ordered, so the requests of a run
 * share one prompt and one variant. The order itself goes to `orderForGenerator`, which gets the
 * counts, the wording and a `tasks` callback that finds the places and describes one request for
 * each. A fresh run, a run that fills up what is missing and a retry of single cards all take this
 * path and differ only in `failed` and `present`.
 */
import type { WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { say } from '../../canvas/stage/say';
import type { ErrorNode } from '../../orders/failed/error-node';
import { missingWords, type Tally } from '../../orders/runs/tally';
import { renderLightPrompt } from '../../providers/prompts/light';
import { joined } from '../../shell/texts';
import { materialNamesOf } from '../connected';
import { connectedLight, effectiveGeneratorLight, effectiveGeneratorParams } from '../generator/effective-params';
import type { GeneratorNode } from '../generator/generator-node';
import { buildTextToImagePrompt } from '../prompts/text-prompt';
import { batchOf } from '../recipes/recipe';
import { asVariant } from '../variants/add-variant';
import { newVariant } from '../variants/variant-record';
import { counted, missingOf, nothingMissing, type Present, runIdFor } from './made-so-far';
import { missingInput, wordsOf } from './missing-input';
import { orderForGenerator } from './order-for-generator';
import { expectedGeneratorOutputSize } from './output-size';
import { resultColumn } from './result-places';

/**
 * Has a generator make pictures from words alone, one after the other. `failed` asks for single ones once more, `present` are
 * those that count as made.
 */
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
  const materials = materialNamesOf(node);
  const prompt = buildTextToImagePrompt(params, wordsOf(node), { materials: materials.text, light });
  const { styleId, styleName } = params;
  const recipe = { engineId, model, styleId, styleName, size, aspect };
  // A retry counts its cards, another run its whole batch, pictures already there included. With a
  // batch of 3 and one present, the count stays 3 and only two new places are laid out below.
  const count = failed.length || batchOf(params);
  if (present.length >= count) return nothingMissing(present);
  const runId = runIdFor(node, failed, present);
  const missed = missingOf(node, present);
  const card = expectedGeneratorOutputSize(params);
  const so = ({ made, total }: Tally) => `已生成 ${made.length}/${total}`;
  return orderForGenerator(node, {
    engineId,
    missing: missingInput(node),
    step: '文生图',
    count,
    present: counted(present),
    again: failed.length ? failed : missed,
    endsWith: 'failure',
    async tasks() {
      if (connectedLight(node)?.exterior?.src) say('文生图只发送文字，本次生成没有参照窗外外景图', true);
      if (materials.missing.length) {
        say(`文生图只发送文字，只有图片的材质没有发送：${materials.missing.join('、')}`, true);
      }
      const places = failed.length ? failed : resultColumn(node, count - present.length, card);
      const { arrival, recipe: kept } = asVariant({ ...newVariant(node, recipe), runId });
      // An error card has a `vdId` and is used as its own place; a bare place has none. Among new
      // places only the first takes over the `missed` cards, so that they are not handed to
      // several tasks.
      return places.map((place, index) => ({
        size: card,
        ...('vdId' in place ? { again: [place] } : { at: place, again: index ? [] : missed }),
        recipe: kept,
        shot: { runId },
        prepare: async () => ({ engineId, model, arrival, request: { prompt, size, aspect, model } }),
        describe: () => ({ label: `文生图 · ${styleName}`, room: node.vdRoom, source: node.vdId }),
      }));
    },
    words: {
      going: (tally) => (tally.made.length ? so(tally) : `生成中 0/${tally.total}…`),
      ended(tally, isCancelled) {
        if (isCancelled) return joined('已取消', so(tally), ...missingWords(tally));
        // One failure replaces the tally, even beside pictures that were made: one made and one
        // failed of three ends as 生成失败.
        return tally.failed ? '生成失败' : joined(so(tally), ...missingWords(tally));
      },
      made: ({ made }) => `文生图节点已生成 ${made.length} 张`,
      failed: '文生图失败',
    },
  });
}
