import './shared-params.css';
import { html, nothing, type TemplateResult } from 'lit-html';
import { revealPersistentNodePanelIfClipped } from '../../canvas/editing/panels/reveal';
import { select } from '../../canvas/editing/selection/selection';
import { nodeById } from '../../canvas/stage/node-list';
import { connectedParamNode, paramsFromNodes } from '../generator/effective-params';
import { type GeneratorNode, generatorTitle } from '../generator/generator-node';
import { normalizeDesignMode } from '../recipes/design-modes';
import type { GeneratorParams } from '../recipes/generator-params';
import type { ParamNode } from '../recipes/param-node';

/** Why a parameter cannot be set on a generator; false where it can. */
export type Lock = (name: keyof GeneratorParams) => string | false;

interface SharedParams {
  given: Partial<GeneratorParams>;
  lock: Lock;
  /** It makes another thing than it is there for: why what only that knows cannot be set. */
  otherMode: string | false;
}

/** What a connected parameter node sets for a generator, which then cannot set it itself. */
export function sharedParams(node: GeneratorNode | ParamNode): SharedParams {
  const given = paramsFromNodes(node);
  const lock: Lock = (name) => given[name] !== undefined && '由参数节点控制';
  return {
    given,
    lock,
    otherMode: given.designMode !== normalizeDesignMode(node.vdParams.designMode) && lock('designMode'),
  };
}

/** Says what a connected parameter node decides, and leads there. */
export function sharedParamsNote(node: GeneratorNode): TemplateResult | typeof nothing {
  const source = connectedParamNode(node);
  if (!source) return nothing;
  const { given, otherMode } = sharedParams(node);
  const edit = (event: Event) => {
    // The panel would select its own node.
    event.stopPropagation();
    const there = nodeById(source.vdId);
    select(there);
    if (there) revealPersistentNodePanelIfClipped(there);
  };
  return html`
    <p class="shared-params">
      <span>${otherMode ? `参数节点使它按「${generatorTitle({ ...node.vdParams, ...given }, false)}」生成` : '灰色的参数由参数节点控制'}</span>
      <button type="button" title="选中参数节点" @click=${edit}>去修改</button>
    </p>
  `;
}
