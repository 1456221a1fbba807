import { type Card, cardRecord } from '../../canvas/cards/card';
import { filled, text } from '../../canvas/cards/record-fields';
import { keepStored } from '../../canvas/cards/stored-record';
import { buildPanelNode } from '../../canvas/editing/panels/panel-node';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import type { NodeRecord } from '../../contract/canvas-state';
import { clonePlain } from '../../contract/plain';
import { forWordsAlone } from '../recipes/changes';
import { graphParamsDefaults } from '../recipes/defaults';
import { type DesignMode, findStylePreset, normalizeDesignMode } from '../recipes/design-modes';
import type { GeneratorParams } from '../recipes/generator-params';
import { recipeDefaults } from '../recipes/recipe';
import { storedParams } from '../recipes/stored-params';
import { type ContinuationContext, isContinuation } from './continuation';

interface GeneratorFields {
  vdParams: GeneratorParams;
  vdLabel: string;
  vdRoom: string;
  /** How its last run went, or how the present one goes. */
  vdStatusText: string;
  /** It makes pictures from words alone, and these are the words. */
  vdTextOnly: boolean;
  vdPrompt: string;
  vdContinuationContext: ContinuationContext | null;
}

export type GeneratorNode = Card<GeneratorFields>;

const TITLES: Record<DesignMode, string> = {
  space: '空间渲染',
  visual: '视觉平面',
  plan: '平面表现',
  concept: '概念效果图',
};

export function isGeneratorNode(node: CanvasNode | null | undefined): node is GeneratorNode {
  return node?.vdType === 'generator';
}

/** Puts a generator on the canvas, whether it is new or stored. */
export function buildGeneratorGroup(record: NodeRecord): GeneratorNode {
  const node = buildPanelNode(record, generatorFields(record));
  keepStored(node, record, describeGenerator(node));
  return node;
}

/** What a record says of a generator. */
export function generatorFields(record: NodeRecord): GeneratorFields {
  const { params, textOnly, prompt, status, room, continuationContext } = record;
  const vdTextOnly = !!textOnly;
  const given = storedParams(params);
  const vdParams = wholeParams(vdTextOnly ? forWordsAlone(given) : given);
  return {
    vdParams,
    vdLabel: generatorTitle(vdParams, vdTextOnly),
    vdRoom: text(room) ?? '',
    vdStatusText: text(status) || restingWords(vdTextOnly),
    vdTextOnly,
    vdPrompt: text(prompt) ?? '',
    vdContinuationContext: isContinuation(continuationContext) ? clonePlain(continuationContext) : null,
  };
}

/** What a generator says of which there is no run to speak of. */
export function restingWords(isTextOnly: boolean): string {
  return isTextOnly ? '点击节点填写提示词' : '点击节点编辑参数';
}

/** With the usual where nothing is said. A scene that is said only in part is that of the style otherwise. */
function wholeParams(given: Partial<GeneratorParams>): GeneratorParams {
  const designMode = normalizeDesignMode(given.designMode);
  const params = { ...graphParamsDefaults(), ...given, designMode };
  const { blocks = recipeDefaults().blocks } = findStylePreset(params.styleId, designMode);
  return { ...params, blocks: { ...blocks, ...params.blocks } };
}

/** What a generator is called, by what it makes. */
export function generatorTitle({ designMode }: GeneratorParams, isTextOnly: boolean): string {
  return isTextOnly ? '文生图' : TITLES[normalizeDesignMode(designMode)];
}

export function describeGenerator(node: GeneratorNode): NodeRecord {
  return {
    ...cardRecord(node),
    params: clonePlain(node.vdParams),
    status: node.vdStatusText,
    ...filled({
      textOnly: node.vdTextOnly,
      prompt: node.vdPrompt,
      continuationContext: node.vdContinuationContext,
      room: node.vdRoom,
    }),
  };
}
