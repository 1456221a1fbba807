/*
 * Puts the ways to make and edit a generator into the menus of the canvas, of pictures, of
 * generators and of edges that are let go on empty canvas. offerGenerators registers a builder for
 * each, which returns entries for the node or point that the menu was opened on; the work happens
 * when an entry is run. Builders that place a panel ask generatorSize for its room beforehand,
 * since the node does not exist yet.
 */
import { type AddNodeEntry, registerDownstreamNodes } from '../../canvas/editing/connecting/add-node-menus';
import { deleteEntry } from '../../canvas/editing/menus/common-entries';
import { revealPersistentNodePanelIfClipped } from '../../canvas/editing/panels/reveal';
import { activeMediaNode } from '../../canvas/editing/selection/selected-media';
import { select } from '../../canvas/editing/selection/selection';
import { PORT } from '../../canvas/graph/core';
import { removeEdges } from '../../canvas/graph/edge-changes';
import { graphNodePortTypes, isMediaConnectionSource } from '../../canvas/graph/node-ports';
import { afterMutation } from '../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { type NodeEntry, registerCanvasMenu, registerNodeMenu } from '../../canvas/stage/menu/menu-offers';
import { fastVisualNodeRect } from '../../canvas/stage/view/boxes';
import { isTaken } from '../../canvas/stage/view/free-place';
import type { Point } from '../../canvas/stage/view/view';
import { DESIGN_MODE_CONCEPT, DESIGN_MODE_PLAN, type DesignMode, designModeOfNode } from '../recipes/design-modes';
import {
  createConceptNode,
  createGeneratorNode,
  createPlanNode,
  createTextToImageNode,
  isForDesign,
} from './create-generator';
import { generatorSize } from './panel-size';
import { createTextToImageFromPrompt } from './prompt-tools';

/** Between a picture and a generator that is made from its menu, in world units. */
const GAP = 100;

/** What a generator can work with beside pictures. */
const FEEDING = [PORT.PROMPT, PORT.MATERIAL, PORT.LIGHT, PORT.PARAMS];

/** Generators are made from the menus of the canvas and of pictures, and have one of their own. */
export function offerGenerators(): void {
  // The active picture is looked up when an entry is run, not when the menu is built. The
  // generator from words takes no picture at all.
  registerCanvasMenu((at) => [
    { section: 'create', id: 'plan', label: '平面表现节点', run: () => createPlanNode(activeMediaNode(), at) },
    { section: 'create', id: 'concept', label: '概念效果图节点', run: () => createConceptNode(activeMediaNode(), at) },
    { section: 'create', id: 'text2img', label: '文生图节点', run: () => createTextToImageNode(at) },
  ]);
  registerNodeMenu(['image', 'variant'], forPicture);
  registerNodeMenu(['generator', 'param'], forGenerator);
  registerDownstreamNodes(forEdge);
}

/** The new node's input port is where the edge was let go. */
function forEdge(source: CanvasNode, at: Point): AddNodeEntry[] {
  const types = graphNodePortTypes(source, 'out');
  const isMedia = isMediaConnectionSource(source) && types.includes(PORT.MEDIA);
  // Media goes first: a node that gives out both a picture and a prompt is treated as a picture,
  // not as words.
  const isWords = !types.includes(PORT.MEDIA) && types.includes(PORT.PROMPT);
  const isVisual = isForDesign(source);
  const create = (make: (source: CanvasNode, at: Point) => unknown, designMode?: DesignMode) => {
    // Without a mode this is the size of a space render. That also fits a generator for graphic
    // design, as both have the same size.
    const { height } = generatorSize({ designMode });
    // Half the height is taken off so that the middle of the panel's left side meets the pointer:
    // let go at y 300, a panel 490 high starts at 55.
    return () => make(source, { x: at.x, y: at.y - height / 2 });
  };
  // The first entry is for pictures and for anything else that can feed a generator, and its label
  // and maker change with the source. The other two need a picture, and a concept is not offered
  // for graphic design.
  return [
    {
      section: 'nodes',
      id: 'generator',
      label: isWords ? '文生图（引用提示词）' : isVisual ? '视觉平面' : '空间渲染',
      when: isMedia || FEEDING.some((type) => types.includes(type)),
      run: create(isWords ? createTextToImageFromPrompt : createGeneratorNode),
    },
    {
      section: 'nodes',
      id: 'concept',
      label: '概念效果图',
      when: isMedia && !isVisual,
      run: create(createConceptNode, DESIGN_MODE_CONCEPT),
    },
    { section: 'nodes', id: 'plan', label: '平面表现', when: isMedia, run: create(createPlanNode, DESIGN_MODE_PLAN) },
  ];
}

function forPicture(node: CanvasNode): NodeEntry[] {
  const create = (make: typeof createPlanNode, designMode: DesignMode) => () => {
    const { x, y, width } = fastVisualNodeRect(node);
    const at = { x: x + width + GAP, y };
    // Selected before the maker runs, because making a generator also goes by the selection: other
    // selected pictures can be connected along with the one that is handed over.
    select(node);
    // The place to the right is used only if the whole panel fits there: a picture at x 0 that is
    // 612 wide gives x 712. If something lies in that area, null leaves the choice of a place to
    // the maker.
    make(node, isTaken({ ...at, ...generatorSize({ designMode }) }) ? null : at);
  };
  const isVisual = isForDesign(node);
  return [
    {
      section: 'next',
      after: 'layout',
      id: 'plan',
      label: '新建平面表现节点',
      when: node.vdType === 'image',
      run: create(createPlanNode, DESIGN_MODE_PLAN),
    },
    {
      section: 'next',
      after: 'plan',
      id: 'concept',
      label: '新建概念效果图节点',
      when: !isVisual,
      run: create(createConceptNode, DESIGN_MODE_CONCEPT),
    },
  ];
}

function forGenerator(node: CanvasNode): NodeEntry[] {
  const edit = () => {
    select(node);
    revealPersistentNodePanelIfClipped(node);
  };
  const unlink = () => {
    // Cuts the edges on both sides, those that feed the node and those that it feeds. When there
    // were none, afterMutation is not called, so nothing is reported as changed.
    if (removeEdges(({ from, to }) => from === node.vdId || to === node.vdId)) afterMutation('已断开节点连线');
  };
  const isPlan = designModeOfNode(node) === DESIGN_MODE_PLAN;
  return [
    { section: 'node', id: 'params', label: isPlan ? '编辑平面表现' : '编辑下方参数', run: edit },
    { section: 'anew', id: 'unlink', label: '断开全部连线', run: unlink },
    deleteEntry(node, '删除节点'),
  ];
}
