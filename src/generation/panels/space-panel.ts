/*
 * Draws the panel of a generator from the node's state and what is connected to it. It first works
 * out the mode, the cameras and the style reference, then settles style and model on the node, and
 * only then builds the title and the body. The parts get the same inputs, so they agree on what is
 * connected. Controls write back through changeParams or changePrompt, and shared parameters go
 * before the node's own wherever the two are merged.
 */
import './space-panel.css';
import { html, nothing, type TemplateResult } from 'lit-html';
import { choiceButtons, textField } from '../../canvas/editing/controls/fields';
import { graphInputNodeForPort, roomWorkedIn } from '../../canvas/graph/connected';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { MAX_GENERATOR_CAMERAS } from '../../canvas/stage/constants';
import type { PanelContent } from '../../canvas/stage/node-looks';
import { normalizeMode } from '../../providers/registry/model-tuning';
import { icon } from '../../shell/icons';
import { joined } from '../../shell/texts';
import { camerasAt, markedCameras, styleInput } from '../cameras';
import { promptTextFromTool } from '../connected';
import { changeParams, changePrompt, settleParams } from '../controls/edits';
import { engineChoices, settledModel } from '../controls/engine-choices';
import { swapGeneratorReferenceInputs } from '../controls/feeding';
import { cameraStrip, inlineInputFrameHTML } from '../controls/input-frames';
import { sharedParams, sharedParamsNote } from '../controls/shared-params';
import { type GeneratorNode, generatorTitle } from '../generator/generator-node';
import { settledStyle, withMode } from '../recipes/changes';
import { DESIGN_MODE_VISUAL, normalizeDesignMode } from '../recipes/design-modes';
import type { GeneratorParams } from '../recipes/generator-params';
import { openGeneratorAdvanced } from './advanced';
import { batchChoice, secondChoice, styleChoice } from './space-choices';

/** What is connected to a generator that renders rooms or makes base images. */
interface Inputs {
  isVisual: boolean;
  cameras: readonly CanvasNode[];
  style: CanvasNode | undefined;
}

/** The panel of a generator that renders rooms, makes base images for graphic design, or makes pictures from words. */
export function renderGeneratorPanelDesign(node: GeneratorNode): Omit<PanelContent, 'status' | 'foot'> {
  const { given } = sharedParams(node);
  // A mode given by shared parameters wins over the node's own. This one flag then decides on the
  // labels, on which second list appears, and on whether marks count.
  const isVisual = normalizeDesignMode(given.designMode ?? node.vdParams.designMode) === DESIGN_MODE_VISUAL;
  const style = styleInput(node);
  const { nodes: cameras } = camerasAt(node);
  const inputs: Inputs = { isVisual, cameras, style };
  const room = roomWorkedIn(node) || '空间方案';
  // Either a camera or a style reference is enough for the engines to be chosen as for work with a
  // reference picture.
  const engines = engineChoices({ node, withRef: cameras.length > 0 || !!style, tellsSwitch: true });
  // Has to come before the title and the lists below, which read node.vdParams and would otherwise
  // show a style or model that is about to be replaced. The model's fields are spread last, so
  // they win where both set the same one.
  settleParams(node, { ...settledStyle(node.vdParams), ...settledModel(engines) });
  const tip = isVisual
    ? '视觉设置：构图 / 留白 / 主色 / 视觉要求'
    : `高级设置：引擎 / ${node.vdTextOnly ? '' : '结构保持 / '}补充要求`;
  return {
    title: generatorTitle({ ...node.vdParams, ...given }, node.vdTextOnly),
    detail: isVisual ? '视觉平面 · 底图生成' : `${room} · 多机位一致性`,
    icon: 'generate',
    actions: html`
      <button class="icon-button" type="button" title=${tip} aria-label=${tip} @click=${() => openGeneratorAdvanced(node)}>
        ${icon('settings', 15)}
      </button>
    `,
    body: html`
      ${sharedParamsNote(node)}
      ${modeSwitch(node)}
      ${node.vdTextOnly ? promptField(node) : references(node, inputs)}
      <div class="choices two">${styleChoice(node, inputs)}${secondChoice(node, inputs)}</div>
      <div class="choices model">${engines.engine}${engines.model}</div>
      <div class="choices three">
        ${engines.size}${engines.aspect}${batchChoice(node, { isVisual, cameras: cameras.length })}
      </div>
      ${wishes({ ...node.vdParams, ...given }, isVisual)}
    `,
    hint: '拖动顶部标题移动节点',
  };
}

/** What is written in the settings behind the panel: it is asked for, too. */
function wishes({ constraint, visualPalette, visualPrompt }: Partial<GeneratorParams>, isVisual: boolean) {
  // The palette and the visual prompt count for base images only, while the constraint counts in
  // both modes and stands last. With '保留壁炉' as constraint and '秋季新品海报' as visual prompt, a base
  // image shows '秋季新品海报 · 保留壁炉' and a room only '保留壁炉'. If nothing is written, no paragraph is
  // drawn.
  const written = [...(isVisual ? [visualPalette, visualPrompt] : []), constraint].map((words) => words?.trim());
  const all = joined(...written);
  return all ? html`<p class="wishes" title=${all}>${isVisual ? '视觉要求' : '补充要求'}：${all}</p>` : nothing;
}

function modeSwitch(node: GeneratorNode): TemplateResult {
  const { designMode } = node.vdParams;
  const { given, lock } = sharedParams(node);
  return choiceButtons({
    name: '设计模式',
    isOff: lock('designMode'),
    look: 'segments',
    buttons: [
      { id: 'space', name: '空间渲染' },
      { id: 'visual', name: '视觉平面' },
    ],
    value: normalizeDesignMode(given.designMode ?? designMode),
    choose(next) {
      // Compares with the node's own mode, since that is what would be changed. withMode brings
      // more than the mode, such as the shape '1:1' for 'visual', so pressing the button of the
      // present mode must not apply it again.
      if (next !== normalizeDesignMode(designMode)) changeParams(node, withMode(node.vdParams, next));
    },
  });
}

/** Where a connected tool has found words, these are what the pictures are made from. */
function promptField(node: GeneratorNode): TemplateResult {
  // Found words only cover the node's own prompt; they are not written into it, so the own words
  // are back once the tool is disconnected. The same value switches the field off.
  const found = promptTextFromTool(graphInputNodeForPort(node, 'prompt'));
  return textField({
    name: '提示词',
    value: found || node.vdPrompt,
    isOff: found && '以连接的提示词节点为准，断开后可以修改',
    placeholder: '描述空间、风格、材质、家具和光线',
    write: (prompt) => changePrompt(node, prompt),
  });
}

/** The pictures of the room on the left, and the one whose look is wanted on the right. */
function references(node: GeneratorNode, { isVisual, style }: Inputs): TemplateResult {
  // markBySource goes by the vdId of the source picture. An entry only says that a marking tool
  // stands between picture and generator; whether something is marked is told by camera.isMarked.
  // That is why a tile can be fixed without being marked.
  const { nodes: cameras, markBySource } = camerasAt(node);
  // A base image shows what is on the picture without its marks.
  const marked = isVisual ? 0 : [...markBySource.values()].filter(({ camera }) => camera.isMarked).length;
  const count = isVisual ? `已连接 ${cameras.length} 张参考` : `已连接 ${cameras.length} 个机位`;
  // A single marking tool is enough to take away the swap button, even if nothing is marked in it
  // yet.
  const hasTool = markBySource.size > 0;
  // When all cameras of a room carry marks, only the marks are followed, so the connected style
  // reference is labelled as unused.
  const isUnused = !isVisual && markedCameras(node).areAll;
  const swapTip = isVisual ? '交换主体与视觉风格参考' : '交换结构图与风格参考';
  const what = isVisual ? '主体 / 构图参考' : '结构图';
  return html`
    <div class="references">
      ${cameraStrip(node, {
        cameras: cameras.map((source) => {
          const mark = markBySource.get(source.vdId);
          return { source, isMarked: !isVisual && mark?.camera.isMarked, isFixed: !!mark };
        }),
        caption: `${what} · ${cameras.length ? count : '拖入图片或点击'}${marked ? ` · ${marked} 个含修改` : ''}`,
        invitation: isVisual ? '拖入主体或参考图' : '拖入画布图片作为机位',
        addTip: isVisual ? '添加主体参考' : '添加机位',
        most: MAX_GENERATOR_CAMERAS,
      })}
      ${
        cameras.length && style && !hasTool
          ? html`
              <button
                class="icon-button swap"
                type="button"
                title=${swapTip}
                aria-label=${swapTip}
                @click=${() => swapGeneratorReferenceInputs(node)}
              >${icon('swap', 15)}</button>
            `
          : nothing
      }
      ${inlineInputFrameHTML(node, {
        port: 'style',
        label: `${isVisual ? '视觉风格' : '风格参考'} · ${style ? (isUnused ? '未用' : '外观优先') : '可选'}`,
        source: style,
        overlay: style ? referenceModes(node, isVisual) : nothing,
      })}
    </div>
  `;
}

/** What of the style reference the pictures take over. */
function referenceModes(node: GeneratorNode, isVisual: boolean): TemplateResult {
  // Drawn over the style picture, and only while one is connected. The stored mode and the pressed
  // one both go through normalizeMode, so the highlighted button and the value that is written
  // have the same form.
  return choiceButtons({
    name: '参考图使用方式',
    look: 'reference-modes',
    buttons: [
      {
        id: 'atmosphere',
        name: '氛围参考',
        glyph: 'sun',
        tip: isVisual
          ? '氛围：只继承光影、色彩和视觉氛围，主体与场景材质保持不变'
          : '氛围：只继承光影、色彩和氛围，保留机位图材质',
      },
      {
        id: 'material',
        name: '材质与光影参考',
        glyph: 'material',
        tip: isVisual
          ? '材质：接管背景与场景表面材质，主体材质和识别特征保持不变'
          : '材质：继承材质、光影和软装表面，但物理结构仍以机位图为准',
      },
    ],
    value: normalizeMode(node.vdParams.referenceMode),
    choose: (mode) => changeParams(node, { referenceMode: normalizeMode(mode) }),
  });
}
