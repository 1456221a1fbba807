/*
 * Draws the settings that hold for the whole card and writes each choice straight into the edited
 * config. Beside them it says how the chosen engine can redraw a part of a picture, which
 * `routeOf` works out anew at each drawing from the card, the recipe and the stored engine
 * settings.
 */
import { html, type TemplateResult } from 'lit-html';
import { choice } from '../../../canvas/editing/controls/choice';
import { choiceButtons, textField } from '../../../canvas/editing/controls/fields';
import { engineOfRecipe } from '../../../generation/recipes/current-recipe';
import { enginesWithKeys } from '../../../generation/recipes/engines-with-keys';
import { loadConfigs } from '../../../providers/engine-configs';
import { inpaintRouteFor } from '../../../providers/registry/capabilities';
import { engineOf } from '../../../providers/registry/engines';
import { SOFT_PLANT_SPACE_TYPES, type SoftPlantConfig } from '../planting';
import type { PlantingEditing } from './planting-editing';

const MODES = [
  { id: 'implant', name: '植入', tip: '把商品放进空间' },
  { id: 'replace', name: '置换', tip: '用商品换掉空间里原有的同类软装' },
];

/**
 * The keys are the answers of `inpaintRouteFor`; the return type of `routeOf` ties the two
 * together, so a new route needs its words here.
 */
const ROUTES = {
  mask: '支持遮罩，只改框内',
  reference: '无遮罩通道，用红框区域',
  unsupported: '当前模型不支持局部重绘',
};

/** What all products of a card have in common. */
export function settingsRow({ config, change }: PlantingEditing): TemplateResult {
  // An engine that the registry does not know is shown by its id.
  const named = (value: string) => ({ value, label: engineOf(value)?.label ?? value });
  const engines = enginesWithKeys().map(named);
  const current = engines.length ? ` · ${named(engineOfRecipe()).label}` : '';
  const route = routeOf(config);
  // Choosing an engine empties the model, since `routeOf` prefers the card's model and would
  // otherwise ask for the old one on the new engine. An unknown mode falls back to `implant`, an
  // unknown space type to `auto`.
  return html`
    <div class="sp-settings">
      <div id="sp-mode">
        ${choiceButtons({
          name: '方式',
          look: 'segments',
          buttons: MODES,
          value: config.mode,
          choose: (mode) => change((edited) => (edited.mode = mode === 'replace' ? 'replace' : 'implant')),
        })}
      </div>
      <label id="sp-spacetype">
        <span>空间图</span>
        ${choice({
          name: '空间图',
          options: SOFT_PLANT_SPACE_TYPES.map(({ id, label }) => ({ value: id, label })),
          value: config.spaceType,
          choose: (value) =>
            change((edited) => {
              edited.spaceType = SOFT_PLANT_SPACE_TYPES.find(({ id }) => id === value)?.id ?? 'auto';
            }),
        })}
      </label>
      <div id="sp-room">
        ${textField({
          name: '空间',
          value: config.room,
          placeholder: '空间，如客厅',
          isShort: true,
          write: (room) => change((edited) => (edited.room = room)),
        })}
      </div>
      <label id="sp-engine">
        <span>引擎</span>
        ${choice({
          name: '引擎',
          options: [{ value: '', label: `跟随当前引擎${current}` }, ...engines],
          value: engines.some(({ value }) => value === config.engine) ? config.engine : '',
          choose: (engine) => change((edited) => Object.assign(edited, { engine, model: '' })),
        })}
      </label>
      <span id="sp-route" class=${route === 'unsupported' ? 'danger' : ''}>
        ${engines.length ? ROUTES[route] : '未配置引擎'}
      </span>
    </div>
  `;
}

function routeOf({ engine, model }: SoftPlantConfig): keyof typeof ROUTES {
  const id = engine || engineOfRecipe();
  // The card's own model counts first, then the one configured for the engine, then the engine's
  // default. `||` lets an empty text pass on to the next.
  return inpaintRouteFor(id, model || loadConfigs()[id]?.model || engineOf(id)?.model);
}
