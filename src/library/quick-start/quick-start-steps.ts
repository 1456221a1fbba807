import { isComparableNode } from '../../canvas/editing/selection/selection';
import { graphInputNodeForPort } from '../../canvas/graph/connected';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { canvasNodes, nodeById } from '../../canvas/stage/node-list';
import { workOn } from '../../canvas/stage/node-work/node-work';
import { seenRect } from '../../canvas/stage/scene/hand';
import { selection } from '../../canvas/stage/selection';
import { mount } from '../../canvas/stage/stage';
import { fastVisualNodeRect } from '../../canvas/stage/view/boxes';
import { shownView } from '../../canvas/stage/view/view';
import { createGeneratorNode } from '../../generation/generator/create-generator';
import { type GeneratorNode, isGeneratorNode } from '../../generation/generator/generator-node';
import { generationResultContext } from '../../generation/results/generation-context';
import { pictureCount } from '../../generation/runs/run-size';
import { isVariantNode } from '../../generation/variants/variant-node';
import { type ErrorNode, isErrorNode } from '../../orders/failed/error-node';
import { retryErrorNode } from '../../orders/retrying/retry';
import { runCommand } from '../../shell/keys/commands';
import { $ } from '../../shell/page-elements';
import { quickStartState, saveState } from './state';

export interface Step {
  id: string;
  eyebrow: string;
  title: string;
  body: string;
  hint: string;
  /** What the main button says. */
  action: string;
  /** What a press of it buys. */
  pictures?(): number;
  /** What the card speaks of. */
  target(): Element | DOMRect | null | undefined;
  /** What the main button does beside going on. Answers what to tell the user when that cannot be done. */
  act?(): string | undefined;
  /** What the step speaks of, where it may lie out of view. */
  node?(): CanvasNode | undefined;
  /** Whether there still is what the step goes on from; without that, the one before comes back. */
  isPossible?(): boolean;
  /** How it stands with what the step has begun, in place of its hint. While it goes on, there is nothing to press. */
  news?(): { words: string; isGoingOn?: boolean } | undefined;
  /** Whether the canvas shows what the step asks for. Without it, the main button ends the step. */
  isDone?(): boolean;
  /** What is said after a press while that is still to come. */
  coming?: string;
}

/** Between the picture and its generator, in world units. */
const GAP = 110;

/** From an empty canvas to the first rendering. */
export const STEPS: readonly Step[] = [
  {
    id: 'toolbar',
    eyebrow: '工具导航',
    title: '先认识三个区域',
    body: '左侧工具栏负责导入、资产、整理、版本和视图；中央画布用来拖图、选中和连线；图片接入生成节点后，节点上会显示生成设置。',
    hint: '这次只先记住“从左侧导入图片”。',
    action: '去导入图片',
    target: () => $('vd-rail'),
  },
  {
    id: 'import',
    eyebrow: '第 2 步',
    title: '导入一张空间结构图',
    body: '拖入图片，或点击左侧“导入图片”。这张图会锁定镜头角度、墙体、门窗和固定家具结构。',
    hint: '完成后这里会自动进入下一步。',
    action: '打开图片导入',
    target: () => document.querySelector('#vd-rail [data-rail="import"]'),
    act() {
      runCommand('import');
      return undefined;
    },
    isDone: () => canvasNodes().some(({ vdType }) => vdType === 'image'),
    coming: '导入完成后会自动继续。',
  },
  {
    id: 'generator',
    eyebrow: '第 3 步',
    title: '把结构图接入生成节点',
    body: '先选中刚导入的结构图，再创建生成节点。节点之间的连线表示图片、参数和结果的实际流向。',
    hint: '结构图是图 1，始终优先锁定物理结构。',
    action: '创建生成节点',
    target: () => boxOf(chosenPictures()[0]) ?? $('canvas-wrap'),
    node: onlyPicture,
    isPossible: () => canvasNodes().some(isComparableNode),
    act: createGeneratorFromSelection,
    isDone: () => ownGenerator() !== undefined,
  },
  {
    id: 'configure',
    eyebrow: '第 4 步',
    title: '确认模型和出图数量',
    body: '在生成节点上检查引擎、模型、清晰度和每机位数量。第一次使用建议保持 1 张，先确认结果方向和结构。',
    hint: '模型能力不同，实际可用尺寸以面板显示为准。',
    action: '设置好了',
    target: generatorPanel,
    node: ownGenerator,
    isPossible: () => ownGenerator() !== undefined,
  },
  {
    id: 'references',
    eyebrow: '第 5 步',
    title: '参考设置可以稍后再加',
    body: '材质、光影和外景都是可选增强。第一次出图先不追求参数完整，确认空间结构和镜头正确更重要。',
    hint: '不需要这些设置也可以直接生成。',
    action: '继续生成',
    target: generatorPanel,
    node: ownGenerator,
    isPossible: () => ownGenerator() !== undefined,
  },
  {
    id: 'generate',
    eyebrow: '第 6 步',
    title: '生成第一张效果图',
    body: '点击高亮的生成按钮。生成结果会作为新节点出现在画布上，并自动连接到生成节点。',
    hint: '看到生成结果后，引导会自动完成这一步。',
    action: '开始生成',
    pictures: () =>
      missingResult()?.vdOrderId
        ? 1
        : Math.max(1, ...[ownGenerator()].flatMap((own) => (own ? pictureCount(own) : []))),
    target: () => boxOf(missingResult()) ?? findGenerateButton() ?? generatorPanel(),
    node: () => missingResult() ?? ownGenerator(),
    isPossible: () => ownGenerator() !== undefined || newestResult() !== undefined,
    news: newsOfRun,
    act: clickGenerateButton,
    isDone: () => newestResult() !== undefined,
    coming: '生成开始后会自动继续。',
  },
  {
    id: 'review',
    eyebrow: '最后一步',
    title: '检查结果并保存正稿',
    body: '双击结果查看大图，选中参考图和生成图可以使用对比。满意后把结果设为定稿，再继续下一张。',
    hint: '完成这次流程后，不会再自动重复提示。',
    action: '完成第一次出图',
    target: () => boxOf(newestResult()),
    node: newestResult,
    isPossible: () => newestResult() !== undefined,
  },
];

/** The generator that the user is led through: the one made here, or else the newest that has a picture. */
function ownGenerator(): GeneratorNode | undefined {
  const fed = canvasNodes()
    .filter(isGeneratorNode)
    .filter((node) => graphInputNodeForPort(node, 'structure'));
  return fed.find(({ vdId }) => vdId === quickStartState().generatorId) ?? fed.at(-1);
}

/** Where there is only one, nobody has to choose it. */
function chosenPictures(): CanvasNode[] {
  const chosen = selection().filter(isComparableNode);
  const only = onlyPicture();
  return chosen.length > 0 || !only ? chosen : [only];
}

function onlyPicture(): CanvasNode | undefined {
  const [first, ...others] = canvasNodes().filter(isComparableNode);
  return others.length > 0 ? undefined : first;
}

/** One picture is enough for a beginning, and each one is paid for. */
function createGeneratorFromSelection(): string | undefined {
  const [source] = chosenPictures();
  if (!source) return '先在画布中点击一张结构图，再回到这里。';
  const { x, y, width } = fastVisualNodeRect(source);
  const generator = createGeneratorNode(
    source,
    null,
    { batch: 1 },
    { sources: [source], near: { x: x + width + GAP, y } },
  );
  saveState({ generatorId: generator.vdId });
  return undefined;
}

function generatorPanel(): Element | null {
  return $(`vd-node-panel-${ownGenerator()?.vdId}`);
}

/** While the generator works, there is none: its button would end the run. */
function findGenerateButton(): HTMLElement | null {
  return generatorPanel()?.querySelector<HTMLElement>('[data-generate]:not(:disabled)') ?? null;
}

function clickGenerateButton(): string | undefined {
  const own = ownGenerator();
  // What has been made, or is being made, is not bought once more.
  if (newestResult() || (own && workOn(own))) return undefined;
  const missing = missingResult();
  if (missing?.vdOrderId) {
    void retryErrorNode(missing);
    return undefined;
  }
  const button = findGenerateButton();
  button?.click();
  return button ? undefined : '先打开生成节点的设置面板。';
}

/** Stands where the picture was to come. */
function missingResult(): ErrorNode | undefined {
  const own = ownGenerator();
  return canvasNodes()
    .filter(isErrorNode)
    .findLast(({ vdSourceId }) => vdSourceId === own?.vdId);
}

function newsOfRun(): ReturnType<NonNullable<Step['news']>> {
  const own = ownGenerator();
  if (own && workOn(own)) return { words: '正在生成，完成后会自动继续。', isGoingOn: true };
  const missing = missingResult();
  if (missing?.vdOrderId) return { words: '图片已经生成，还没有送到。再按一次就能取回，不会重复计费。' };
  return missing && { words: '这张没有生成，原因写在卡片上。处理好以后，再按一次。' };
}

function newestResult(): CanvasNode | undefined {
  const own = quickStartState().generatorId;
  return canvasNodes().findLast((node) => {
    const made = generationResultContext(node);
    return own && nodeById(own) ? made?.generatorId === own : made !== null || isVariantNode(node);
  });
}

/** Where a node is seen, in pixels of the window. */
function boxOf(node: CanvasNode | undefined): DOMRect | undefined {
  if (!node?.getStage()) return undefined;
  const { left, top } = mount().getBoundingClientRect();
  const view = shownView();
  const { x, y, width, height } = seenRect(node);
  return new DOMRect(
    left + view.x + x * view.scale,
    top + view.y + y * view.scale,
    width * view.scale,
    height * view.scale,
  );
}
