/*
 * Describes the panel of a parameter node: a fixed size, a title and summary taken from the node's
 * parameters, and a note on what connecting it does.
 */
import { html } from 'lit-html';
import type { NodePanel } from '../../canvas/engine/node-kinds';
import { paramSummary } from '../generator/summary';
import { type ParamNode, paramTitle } from './param-node';

export const paramPanel: NodePanel<ParamNode> = {
  class: () => 'param-panel',
  size: () => ({ width: 320, height: 408 }),
  render: (node) => ({
    title: paramTitle(node.vdParams),
    detail: '参数节点',
    icon: 'sliders',
    body: html`<p>${paramSummary(node)}</p>`,
    status: '参数节点会覆盖它所连接的生成节点参数。',
  }),
};
