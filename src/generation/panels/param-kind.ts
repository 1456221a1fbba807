import { cardRecord } from '../../canvas/cards/card';
import { KIND_TRAITS } from '../../canvas/cards/kind-traits';
import { keepStored, storedUnlessChanged } from '../../canvas/cards/stored-record';
import { buildPanelNode } from '../../canvas/editing/panels/panel-node';
import type { NodeKind } from '../../canvas/stage/node-kinds';
import type { NodeRecord } from '../../contract/canvas-state';
import { clonePlain } from '../../contract/plain';
import { aliasOf } from '../../providers/registry/model-names';
import { DESIGN_MODE_VISUAL, normalizeDesignMode } from '../recipes/design-modes';
import { type ParamNode, paramTitle } from '../recipes/param-node';
import { storedParams } from '../recipes/stored-params';
import { VISUAL_COMPOSITIONS, VISUAL_WHITESPACES } from '../recipes/style-presets';
import { paramPanel } from './param-panel';

export const paramKind: NodeKind<ParamNode> = {
  ...KIND_TRAITS.param,
  type: 'param',

  build: buildParamGroup,

  write: (node) => storedUnlessChanged(node, recordOf(node)),

  panel: paramPanel,

  words: {
    describe(node) {
      const short = `参数控制节点 · ${paramSummary(node)}`;
      return { short, full: `${short} · 参数面板即节点，可拖动标题移动`, status: '参数控制节点 · 参数面板即节点' };
    },
  },
};

/** Puts a parameter node on the canvas, whether it is new or stored. */
export function buildParamGroup(record: NodeRecord): ParamNode {
  const vdParams = storedParams(record.params);
  const node = buildPanelNode(record, { vdParams, vdLabel: paramTitle(vdParams) });
  keepStored(node, record, recordOf(node));
  return node;
}

function recordOf(node: ParamNode): NodeRecord {
  return {
    ...cardRecord(node),
    params: clonePlain(node.vdParams),
  };
}

/** What a parameter node sets. */
function paramSummary({ vdParams: params }: ParamNode): string {
  const { size = 'auto', aspect = 'auto' } = params;
  const model = params.model ? aliasOf(params.model) : '模型不变';
  const { visualComposition, visualWhitespace } = params;
  const look =
    normalizeDesignMode(params.designMode) === DESIGN_MODE_VISUAL
      ? [visualComposition || VISUAL_COMPOSITIONS[0], visualWhitespace || VISUAL_WHITESPACES[0]]
      : [params.styleName || '风格不变'];
  return [...look, model, size, aspect].join(' · ');
}
