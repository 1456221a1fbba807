import { KIND_TRAITS } from '../../canvas/cards/kind-traits';
import { storedUnlessChanged } from '../../canvas/cards/stored-record';
import { PORT } from '../../canvas/graph/core';
import { newestResults } from '../../canvas/graph/results';
import { plainNode } from '../../canvas/stage/merged-nodes';
import type { NodeKind } from '../../canvas/stage/node-kinds';
import { GENERATOR_TAKES, tellOfUnused } from '../controls/feeding';
import { panelModels } from '../controls/models';
import { showStatus } from '../generator/changes';
import { paramsFromNodes } from '../generator/effective-params';
import {
  buildGeneratorGroup,
  describeGenerator,
  type GeneratorNode,
  generatorFields,
} from '../generator/generator-node';
import { generatorSummary, textToImageSummary } from '../generator/summary';
import {
  DESIGN_MODE_CONCEPT,
  DESIGN_MODE_SPACE,
  DESIGN_MODE_VISUAL,
  type DesignMode,
  designModeOfNode,
  normalizeDesignMode,
} from '../recipes/design-modes';
import { USUAL_ENGINE } from '../recipes/recipe';
import { isWaitingForMark } from '../results/refinement-labels';
import { missingInput, wordsOf } from '../runs/missing-input';
import { runGeneratorNode } from '../runs/run-generator';
import { pictureCount } from '../runs/run-size';
import { generatorPanel } from './generator-panel';

const WHAT_IT_MAKES: Record<DesignMode, string> = {
  space: '空间渲染',
  visual: '空间渲染',
  plan: '平面表现',
  concept: '概念效果图',
};

export const generatorKind: NodeKind<GeneratorNode> = {
  ...KIND_TRAITS.generator,
  ...GENERATOR_TAKES,
  type: 'generator',
  build: buildGeneratorGroup,
  recall: (record) => plainNode(record, generatorFields(record)),
  write: (node) => storedUnlessChanged(node, describeGenerator(node)),
  // A copy has made nothing yet, whatever is said of its original's last run.
  remapIds: ({ status, ...record }) => (isWaitingForMark(status) ? { ...record, status } : record),
  panel: generatorPanel,
  graph: {
    ...KIND_TRAITS.generator.graph,
    gives: newestResults,
    inputAdded: (node, edge, isAsked) => isAsked && tellOfUnused(node, edge),
    // Nobody would see that what is connected has no say in what is made.
    inputTypes(node) {
      const { vdTextOnly, vdParams } = node;
      const { designMode = vdParams.designMode } = paramsFromNodes(node);
      const mode = normalizeDesignMode(designMode);
      const hasRoom = [DESIGN_MODE_SPACE, DESIGN_MODE_CONCEPT].includes(mode);
      const ofRoom = hasRoom || (vdTextOnly && mode !== DESIGN_MODE_VISUAL) ? [PORT.MATERIAL, PORT.LIGHT] : [];
      return [vdTextOnly ? PORT.PROMPT : PORT.MEDIA, PORT.PARAMS, ...ofRoom];
    },
  },
  words: {
    describe(node) {
      const { vdTextOnly, vdParams: params } = node;
      // The panel shows one also where none has been chosen.
      const model = panelModels(params.engineId || USUAL_ENGINE, params.model).current;
      const shown = { vdPrompt: wordsOf(node), vdParams: { ...params, model } };
      const short = `图片生成节点 · ${vdTextOnly ? textToImageSummary(shown) : generatorSummary(shown)}`;
      return { short, full: `${short} · 参数面板即节点，可拖动标题移动`, status: '图片生成节点 · 参数面板即节点' };
    },
  },
  work: {
    engine: ({ vdParams }) => vdParams.engineId,
    step: (node, wishes) => runGeneratorNode(node, [], wishes),
    ahead(node, wishes) {
      const pictures = pictureCount(node, wishes);
      return {
        label: node.vdTextOnly ? '文生图' : WHAT_IT_MAKES[designModeOfNode(node)],
        pictures,
        awaits: pictures ? missingInput(node, wishes) : '',
      };
    },
    keepWords: showStatus,
  },
};
