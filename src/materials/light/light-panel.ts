/*
 * Draws the light node's panel with lit-html: ready-made lights, lamps, daylight sliders, the view
 * out of the windows and a free note. Every render reads node.vdLight afresh, and nothing is kept
 * here between renders. Controls do not touch the settings themselves but hand the node and the
 * new value to the functions in edits, or to takeFile for a picture. Values that a file may lack
 * pass through helpers such as temperatureOf and litGroups, so the panel shows the same fallbacks
 * as the summary line.
 */
import './light-panel.css';
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { until } from 'lit-html/directives/until.js';
import { choice } from '../../canvas/editing/controls/choice';
import { choiceButtons, slider, textField } from '../../canvas/editing/controls/fields';
import { fedBy } from '../../canvas/graph/connected';
import { choosePictures } from '../../canvas/kinds/image/import/choosing';
import type { NodePanel } from '../../canvas/stage/node-looks';
import { leaveButton } from '../../generation/controls/leave-button';
import { LIGHT_FIXTURE_GROUPS } from '../../providers/prompts/light';
import { guarded } from '../../shell/guarded';
import { icon } from '../../shell/icons';
import { plainPictureURL } from '../pictures/tinting';
import {
  applyWeatherToLight,
  changeLight,
  chooseLightPreset,
  chooseView,
  linkView,
  removeWindowPicture,
  setIntensity,
  setLightingMode,
  setSoftness,
  setTemperature,
  toggleLamps,
} from './edits';
import type { LightNode } from './light-node';
import { lightingModeOf, lightSummary, litGroups, otherWeather, temperatureOf } from './light-settings';
import { LIGHT_DIRECTIONS, LIGHT_MODES, LIGHT_PRESETS, LIGHT_WEATHERS } from './light-tables';
import { takeFile } from './taking-pictures';
import { LIGHT_EXTERIOR_PRESETS, lightExteriorPresetFor } from './window-views';

/** What is lit together, in a word. */
const LAMPS: Record<(typeof LIGHT_FIXTURE_GROUPS)[number]['id'], string> = {
  ceiling: '顶面',
  cove: '灯带',
  decor: '装饰灯',
};

/** The longer side of what is shown of a view, in pixels: panels are looked at from nearby, too. */
const PREVIEW_EDGE = 1024;
/**
 * Shared by intensity and softness, which are both whole shares of 100 and are shown with a
 * percent sign.
 */
const PERCENT = { least: 0, most: 100 };
/**
 * The ready-made lights and weathers, from 3000 to 6800, lie inside this range and on its steps:
 * 4300 is 42 steps of 50 above 2200. A new one should do so too, or the slider could not stand on
 * it.
 */
const KELVIN = { least: 2200, most: 8000, step: 50 };

export const lightPanel: NodePanel<LightNode> = {
  class: () => 'light-panel',
  // Takes no account of the node, so a light is equally large whatever it holds; start-light
  // spaces new nodes with this width in mind.
  size: () => ({ width: 320, height: 592 }),

  render(node) {
    // Other kinds of connected nodes are left out. At 0 both the status and the hint change, and
    // the user is told where to connect.
    const fed = fedBy(node).filter(({ vdType }) => vdType === 'generator').length;
    return {
      title: '光影参数',
      detail: lightSummary(node),
      icon: 'light',
      actions: leaveButton(),
      body: html`${presets(node)}${lamps(node)}${daylight(node)}${windowView(node)}${note(node)}`,
      status: fed ? `已连接 ${fed} 个生成节点` : '尚未连接生成节点',
      hint: fed ? '参数会写入生成提示词' : '从右侧端口连接到生成节点',
    };
  },
};

/**
 * The value is the stored presetId. After a weather or a change by hand it is `weather` or
 * `custom`, which matches no button, so none is marked as chosen.
 */
function presets(node: LightNode): TemplateResult {
  return choiceButtons({
    name: '光影预设',
    look: 'preset-buttons light-presets',
    buttons: LIGHT_PRESETS.map(({ id, name, temperature, softness }) => ({
      id,
      name,
      face: html`<b>${name}</b><small>${temperature}K · ${characterOf(softness)}</small>`,
    })),
    value: node.vdLight.presetId,
    choose: (id) => chooseLightPreset(node, id),
  });
}

/**
 * Both limits belong to the outer words: 30 is still hard and 70 already soft. The night light
 * with 22 is 硬光, dusk with 34 is 中性, and the diffuse one with 86 is 柔光.
 */
function characterOf(softness: number): string {
  if (softness <= 30) return '硬光';
  return softness >= 70 ? '柔光' : '中性';
}

function lamps(node: LightNode): TemplateResult {
  const mode = lightingModeOf(node.vdLight);
  // Falls back to all groups when none of the stored ids is known, so the buttons never show a
  // room without lamps.
  const lit = litGroups(node.vdLight);
  // The lamp buttons are only marked with aria-disabled and not really disabled. A click therefore
  // still reaches toggleLamps, which can tell the user to switch the lamps on first.
  return html`
    <div class="lamps">
      <div class="light-row">
        <span>室内灯光</span>
        ${choiceButtons({
          name: '室内灯光开关',
          look: 'segments',
          buttons: LIGHT_MODES,
          value: mode.id,
          choose: (id) => setLightingMode(node, id),
        })}
      </div>
      <div class="preset-buttons ${mode.id === 'on' ? '' : 'off'}" role="group" aria-label="点亮的灯型">
        ${LIGHT_FIXTURE_GROUPS.map(
          ({ id, fixtures }) => html`
            <button
              type="button"
              class=${lit.includes(id) ? 'on' : ''}
              title=${fixtures.replace('和', '、')}
              aria-pressed=${lit.includes(id)}
              aria-disabled=${mode.id !== 'on'}
              @click=${() => toggleLamps(node, id)}
            >${LAMPS[id]}</button>
          `,
        )}
      </div>
    </div>
  `;
}

function daylight(node: LightNode): TemplateResult {
  const { intensity, softness, weather, direction } = node.vdLight;
  // A stored 0 is shown as 5600 here, but the record keeps its 0 until the user moves the slider.
  const temperature = temperatureOf(node.vdLight);
  // The label carries the name of the list because the closed control shows nothing else; the
  // value stays bare, as in `天气 · 雪天` for 雪天, since that is what is stored and looked up.
  const named = (name: string, values: readonly string[]) =>
    values.map((value) => ({ value, label: `${name} · ${value}` }));
  return html`
    <div class="daylight">
      ${slider({
        name: '主光强度',
        value: intensity,
        range: PERCENT,
        shown: `${intensity}%`,
        move: (value) => setIntensity(node, value),
      })}
      ${slider({
        name: '色温',
        value: temperature,
        range: KELVIN,
        shown: `${temperature}K`,
        move: (value) => setTemperature(node, value),
      })}
      ${slider({
        name: '阴影柔度',
        value: softness,
        range: PERCENT,
        shown: `${softness}%`,
        move: (value) => setSoftness(node, value),
      })}
    </div>
    <div class="choices">
      ${choice({
        name: '天气',
        options: named('天气', LIGHT_WEATHERS),
        value: weather || '晴天',
        choose: (value) => applyWeatherToLight(node, value),
      })}
      ${choice({
        name: '光源方向',
        options: named('光源', LIGHT_DIRECTIONS),
        value: direction,
        choose: (value) => changeLight(node, { direction: value }),
      })}
    </div>
  `;
}

function windowView(node: LightNode): TemplateResult {
  const { exterior, exteriorPreset, exteriorAffectLight } = node.vdLight;
  // By the time of the change event the box already has its new state, so that state is passed on
  // instead of turning the stored one round.
  const link = ({ currentTarget }: Event) => {
    if (currentTarget instanceof HTMLInputElement) linkView(node, currentTarget.checked);
  };
  // A picture of the user's own outranks the stored preset and shows as `custom`, which is not
  // among the options and so needs its own wording. The checkbox uses live because a click alters
  // it without lit-html knowing: compared with the last rendered value only, a box that differs
  // from the settings could stay wrong.
  return html`
    <div class="window-view">
      <div class="light-row">
        <span>窗外外景</span>
        ${choice({
          name: '外景预设',
          options: LIGHT_EXTERIOR_PRESETS.map(({ id, name }) => ({ value: id, label: name })),
          value: exterior ? 'custom' : lightExteriorPresetFor(exteriorPreset).id,
          ...(exterior && { shown: '自定义图片' }),
          choose: (id) => chooseView(node, id),
        })}
        <label title="选中后，外景色温、明暗和天气会影响室内自然光">
          <input type="checkbox" .checked=${live(exteriorAffectLight)} @change=${link} />室内光影联动
        </label>
      </div>
      ${viewFrame(node)}
    </div>
  `;
}

/** Shows what is seen out of the windows, and takes a picture of the user's own. */
function viewFrame(node: LightNode): TemplateResult {
  const { exterior, exteriorPreset, exteriorName } = node.vdLight;
  // With a picture of the user's own, the gradient behind it is that of `original`, so a preset
  // that was chosen earlier does not shine through while the picture loads.
  const { name, preview, image } = lightExteriorPresetFor(exterior ? 'original' : exteriorPreset);
  // The name in the picture's record comes first, then the one in the settings, then a general
  // word, so the label is never empty.
  const shown = exterior ? exterior.name || exteriorName || '自定义外景' : name;
  const weather = otherWeather(node.vdLight);
  // The user's picture arrives by promise; until then the image has no source and the gradient is
  // seen. A preset without an image likewise leaves the source out.
  const picture = exterior ? until(plainPictureURL(exterior.src, PREVIEW_EDGE), nothing) : (image ?? nothing);
  const choose = () =>
    guarded(async () => {
      // Only the first chosen file counts, and choosing none leaves the view as it was.
      const [file] = await choosePictures();
      if (file) await takeFile(node, file, file.name);
    });
  return html`
    <div class="picture-input">
      <div class="picture-frame" data-picture-zone="exterior" data-light-exterior-drop>
        <button
          class="picture filled"
          type="button"
          title="点击上传，或把图片拖到这里"
          aria-label=${`窗外外景：${shown}`}
          .style=${`background-image: linear-gradient(145deg, ${preview})`}
          @click=${choose}
        ><small>${shown}</small><img src=${picture} alt="" />${weather ? html`<b>以${weather}呈现</b>` : nothing}</button>
        ${
          exterior
            ? html`
                <button class="remove" type="button" title="移除外景图" aria-label="移除外景图" @click=${() => removeWindowPicture(node)}>
                  ${icon('close', 10)}
                </button>
              `
            : nothing
        }
      </div>
    </div>
  `;
}

function note(node: LightNode): TemplateResult {
  return textField({
    name: '补充要求',
    value: node.vdLight.note,
    placeholder: '例如：窗外是阴天，室内只保留窗光和两处暖色灯带',
    // Hands over the note alone, so the other settings are not written back from an older render.
    write: (text) => changeLight(node, { note: text }),
  });
}
