/*
 * Builds the lists on a generator's panel for the style, for the weather or the space kept clear
 * for words, and for the number of pictures. The style and weather lists first look for something
 * that decides in the user's place, and the first that applies returns a locked list with a note
 * saying who decides. Otherwise the list gets a callback that writes through changeParams. What is
 * shown may come from shared or effective parameters, but what is written builds on the node's
 * own.
 */
import { html, type TemplateResult } from 'lit-html';
import { type Choice, choice, labelledChoice, lockedBy } from '../../canvas/editing/controls/choice';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { markedCameras } from '../cameras';
import { changeParams } from '../controls/edits';
import { sharedParams } from '../controls/shared-params';
import { effectiveGeneratorLight, effectiveGeneratorParams } from '../generator/effective-params';
import type { GeneratorNode } from '../generator/generator-node';
import { BLOCK_DEFS, WEATHER_CASCADE, weatherOf } from '../recipes/blocks';
import { withStyle } from '../recipes/changes';
import { findStylePreset, stylePresetsForMode } from '../recipes/design-modes';
import { applyWeather, batchOf } from '../recipes/recipe';
import { VISUAL_WHITESPACES } from '../recipes/style-presets';

interface Inputs {
  isVisual: boolean;
  style: CanvasNode | undefined;
}

const BY_PARAMS = '以参数节点为准';
const BY_LIGHT = { tip: '由光影参数节点控制', note: '以光影参数为准' };
const BY_MARKS = { tip: '标记过的图片只改标记处，其余保持原图', kept: '保持原图', rest: '标记过的机位除外' };

/** The style that the pictures are made in, unless a reference or a light decides. */
export function styleChoice(node: GeneratorNode, { isVisual, style }: Inputs): TemplateResult {
  // The order of the checks below matters: marks on all cameras, then a style reference, then a
  // light, then shared parameters. An earlier one hides the later ones, so a reference and a light
  // together give the reference's text. For a base image, marks and light are passed over.
  const light = isVisual ? undefined : effectiveGeneratorLight(node);
  const { given, lock } = sharedParams(node);
  const { designMode, styleId, styleName } = { ...node.vdParams, ...given };
  const name = isVisual ? '视觉风格' : '方案配方';
  const presets = stylePresetsForMode(designMode);
  const options = presets.map((preset) => ({
    value: preset.id,
    label: `${isVisual ? '视觉' : '方案'} · ${preset.name}`,
  }));
  const preset = findStylePreset(styleId, designMode);
  // One that is in no list has been asked for in words.
  const isOwn = !!styleName && styleName !== preset.name && preset.id === styleId;
  // An own style has its name as value, which matches no option, so its label has to come along in
  // shown. With styleId 'warm', the name '暖木居' is the preset's and the value is 'warm'; another
  // name under that id counts as an own style.
  const own = isOwn
    ? { value: styleName, shown: `${isVisual ? '视觉' : '方案'} · ${styleName}` }
    : { value: preset.id };
  const { value } = own;
  const { marked, areAll } = isVisual ? { marked: [], areAll: false } : markedCameras(node);
  if (areAll) {
    return noted(
      { name, tip: BY_MARKS.tip, options, value, shown: `方案 · ${BY_MARKS.kept}`, isLocked: true },
      '只改标记处',
    );
  }
  if (style) {
    const shown = `${isVisual ? '视觉' : '外观'} · 跟随参考图（已锁定）`;
    return noted({ name, tip: '已连接参考图，方案预设只读并跟随参考图', options, value, shown, isLocked: true });
  }
  if (light) {
    const shown = `方案 · 跟随光影 · ${light.name || '自然日光'}`;
    // The light decides on the scene only.
    const note = `风格仍为${isOwn ? styleName : preset.name} · ${BY_LIGHT.note}`;
    return noted({ name, tip: BY_LIGHT.tip, options, value, shown, isLocked: true }, note);
  }
  // The list offers the styles of the merged mode. Where that mode is not given as the node's own,
  // the lock on the mode is what holds the style, so that one is asked for.
  const reason = lock(given.designMode === node.vdParams.designMode ? 'styleId' : 'designMode');
  if (reason) return noted({ name, ...lockedBy(reason), options, ...own }, BY_PARAMS);
  return noted(
    {
      name,
      tip: isVisual ? name : sceneOf(node),
      options,
      ...own,
      // Starts from the node's own parameters, not the merged ones, so that shared values are not
      // copied into the node.
      choose: (id) => changeParams(node, withStyle(node.vdParams, id)),
    },
    marked.length ? BY_MARKS.rest : '预设可选',
  );
}

/** Of a room, the weather; of a base image, where it keeps clear for words. */
export function secondChoice(node: GeneratorNode, { isVisual, style }: Inputs): TemplateResult {
  if (isVisual) {
    const { given, lock } = sharedParams(node);
    const reason = lock('visualWhitespace');
    return noted(
      {
        name: '文字留白方向',
        ...lockedBy(reason),
        options: VISUAL_WHITESPACES.map((value) => ({ value, label: `留白 · ${value}` })),
        value: given.visualWhitespace || node.vdParams.visualWhitespace || VISUAL_WHITESPACES[0],
        choose: (visualWhitespace) => changeParams(node, { visualWhitespace }),
      },
      reason ? BY_PARAMS : '用于后期排版',
    );
  }
  const light = effectiveGeneratorLight(node);
  const options = [...WEATHER_CASCADE.keys()].map((value) => ({ value, label: `天气 · ${value}` }));
  // Here the light comes before the marks and the style reference, as it brings a weather of its
  // own.
  if (light) {
    const value = light.weather || '晴天';
    return noted({ name: '天气', tip: BY_LIGHT.tip, options, value, isLocked: true }, BY_LIGHT.note);
  }
  // Beside a style reference, nothing is asked for the scene of the style.
  const value = style ? node.vdParams.weather || '晴天' : weatherOf(effectiveGeneratorParams(node));
  const { marked, areAll } = markedCameras(node);
  if (areAll) {
    const shown = `天气 · ${BY_MARKS.kept}`;
    return noted({ name: '天气', tip: BY_MARKS.tip, options, value, shown, isLocked: true }, '只改标记处');
  }
  const choose = (weather: string) => {
    // applyWeather works on this object and its result is not used, so it has to run before
    // changeParams. '夜晚', for example, sets the time to '夜晚 · 灯光' and the light to '烛光氛围'. One
    // call then writes weather and blocks together, which makes them one undo step.
    const scene = { weather, weatherChosen: true, blocks: node.vdParams.blocks };
    applyWeather(scene, weather);
    changeParams(node, scene);
  };
  return noted({ name: '天气', options, value, choose }, marked.length ? BY_MARKS.rest : '可选，仅调整天气氛围');
}

/** How many pictures are made, for each camera where there are several. */
export function batchChoice(node: GeneratorNode, { isVisual, cameras }: { isVisual: boolean; cameras: number }) {
  const name = isVisual ? '版本' : cameras > 1 ? '每机位' : '数量';
  // The options hold strings, so the number is turned into one here and back again in choose.
  const value = `${batchOf(node.vdParams)}`;
  const options = ['1', '2', '3', '4'].map((count) => ({ value: count, label: `×${count}` }));
  const choose = (count: string) => changeParams(node, { batch: Number(count) });
  return labelledChoice({ name, options, value, choose });
}

/** All that a style brings along, for who rests on it with the pointer: it is asked for as well. */
function sceneOf(node: GeneratorNode): string {
  const { blocks } = effectiveGeneratorParams(node);
  return BLOCK_DEFS.map(({ key, name }) => `${name} ${blocks[key] || '不指定'}`).join('，');
}

function noted(chosen: Choice, note = ''): TemplateResult {
  return html`<div class="noted">${choice(chosen)}<small>${note}</small></div>`;
}
