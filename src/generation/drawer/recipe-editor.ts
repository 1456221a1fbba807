/*
 * Draws the form for the live recipe and writes what the user sets back into it. The controls do
 * their writing inside `change`, so that a redraw follows. Most values are assigned to the recipe
 * in place; engine, model and size go through `chooseOutput`, and a model is also saved in the
 * engine's settings, which `settleRecipe` puts before the recipe's own. What can be picked as
 * model, size and aspect comes from `offers`, which must therefore belong to the recipe's present
 * engine and model.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { choice, labelledChoice } from '../../canvas/editing/controls/choice';
import { choiceButtons, slider, textField } from '../../canvas/editing/controls/fields';
import type { ImageNode } from '../../canvas/kinds/image/image-node';
import { say } from '../../canvas/stage/say';
import { loadConfigs, saveConfig } from '../../providers/engine-configs';
import { isRegisteredModel } from '../../providers/registry/capabilities';
import { aliasOf } from '../../providers/registry/model-names';
import { logBoot } from '../../shell/boot-log';
import { followingLabel } from '../controls/followed-sizes';
import { modelPicker } from '../controls/model-picker';
import { imageEngines } from '../controls/models';
import { BLOCK_DEFS, WEATHERS } from '../recipes/blocks';
import { chooseOutput } from '../recipes/current-recipe';
import { applyWeather, type Recipe } from '../recipes/recipe';
import { STYLE_PRESETS } from '../recipes/style-presets';
import { styleNameOf } from './rooms/room-facts';
import { roomReferenceNode } from './rooms/room-references';
import { SENT_EDGE } from './runs/recipe-request';
import type { Offers } from './settle-recipe';
import { alignWith, chooseStyle } from './styles';

interface Editing {
  /**
   * Changed in place by the callbacks, so this must be the live object and not a copy.
   */
  recipe: Recipe;
  images: readonly ImageNode[];
  offers: Offers;
  /** Something has been chosen: makes the change, and draws the panel anew. */
  change(make: () => void): void;
}

/** How long the parts stand out that a weather has brought along, in milliseconds. */
const STANDS_OUT = 1400;

/** All that can be set of the live recipe. */
export function recipeEditor(editing: Editing): TemplateResult {
  const { recipe, images, change } = editing;
  // The note on the total appears from two images on: 3 images with a batch of 2 make 6. Button
  // ids are strings, so the batch is turned into text for the buttons and back into a number when
  // chosen.
  return html`
    ${images.length > 1 ? html`<p class="note">已框选 ${images.length} 张图 — 每张生成 ${recipe.batch} 张，共 ${images.length * recipe.batch} 张</p>` : nothing}
    ${styleBase(editing)}
    <section>
      <h3>参数块</h3>
      <div id="gp-blocks">${BLOCK_DEFS.map((block) => blockRow(editing, block))}</div>
    </section>
    <section>
      <h3>天气（主控：切换联动时段光影）</h3>
      ${choiceButtons({
        name: '天气',
        look: 'segments',
        buttons: WEATHERS.map((id) => ({ id, name: id })),
        value: recipe.weather,
        choose: (weather) => change(() => chooseWeather(recipe, weather)),
      })}
    </section>
    ${textField({
      name: '核心约束（本次硬装要求）',
      value: recipe.constraint,
      placeholder: '如：保留壁炉和原木地板',
      write: (constraint) => change(() => Object.assign(recipe, { constraint })),
    })}
    ${slider({
      name: `结构保持（${tierOf(recipe.strength)}）`,
      value: recipe.strength,
      range: { least: 0, most: 100 },
      shown: `${recipe.strength}`,
      move: (strength) => change(() => Object.assign(recipe, { strength })),
    })}
    ${output(editing)} ${engine(editing)}
    <section>
      <h3>批量（每图张数）</h3>
      ${choiceButtons({
        name: '批量',
        look: 'segments',
        buttons: [1, 2, 3, 4].map((count) => ({ id: `${count}`, name: `×${count}` })),
        value: `${recipe.batch}`,
        choose: (count) => change(() => Object.assign(recipe, { batch: Number(count) })),
      })}
    </section>
  `;
}

/**
 * Tested from the top down, each limit belonging to the higher tier: 95 is 绝对锁定, 94 is 严格锁死, 84 is
 * 保持构图 and 39 is 大胆重构.
 */
function tierOf(strength: number): string {
  if (strength >= 95) return '绝对锁定';
  if (strength >= 85) return '严格锁死';
  return strength >= 40 ? '保持构图' : '大胆重构';
}

/** The style, and whether it goes with that of the pictures that were made in the same room. */
function styleBase({ recipe, images, change }: Editing): TemplateResult {
  // The first image alone decides which room counts; with no image, or one without a room, the
  // look-up is made with an empty name.
  const reference = roomReferenceNode(images[0]?.vdRoom ?? '');
  const style = styleNameOf(reference);
  // An empty name on either side is no clash, so the warning and the button to align need two
  // styles that are both known and differ.
  const clashes = style !== '' && recipe.styleName !== '' && style !== recipe.styleName;
  // After a reference, a recipe can have a style that is no preset's.
  const isPreset = STYLE_PRESETS.some(({ id, name }) => id === recipe.styleId && name === recipe.styleName);
  const align = () => change(() => reference && alignWith(recipe, reference));
  return html`
    <section>
      ${labelledChoice({
        name: '风格基底',
        options: STYLE_PRESETS.map(({ id, name }) => ({ value: id, label: name })),
        value: isPreset ? recipe.styleId : '',
        shown: recipe.styleName,
        choose: (id) =>
          change(() => {
            const preset = STYLE_PRESETS.find((each) => each.id === id);
            if (preset) chooseStyle(recipe, preset);
          }),
      })}
      ${
        style
          ? html`<p class="note">
              空间参考风格：${style}${clashes ? html`<span class="warning"> · 与当前基底不一致，可能互相冲突</span>` : ' · 已一致'}
            </p>`
          : nothing
      }
      ${clashes ? html`<button id="gp-align-ref" class="button" type="button" @click=${align}>对齐空间参考</button>` : nothing}
    </section>
  `;
}

function blockRow({ recipe, change }: Editing, { key, name, values }: (typeof BLOCK_DEFS)[number]): TemplateResult {
  // A block without a value shows the first of its list; the recipe itself stays as it is until
  // something is chosen.
  const value = recipe.blocks[key] || values[0];
  // A light of its own, or an earlier version, has names that are in no list.
  const all = values.some((each) => each === value) ? values : [...values, value];
  // `chooseWeather` finds the list of a block by this `data-block` and the id of the element
  // around the rows, so the names must change together.
  return html`
    <div class="block-row" data-block=${key}>
      <span>${name}</span>
      ${choice({
        name,
        options: all.map((each) => ({ value: each, label: each })),
        value,
        choose: (chosen) => change(() => Object.assign(recipe.blocks, { [key]: chosen })),
      })}
    </div>
  `;
}

function chooseWeather(recipe: Recipe, weather: string): void {
  // This is a reference and not a copy. The comparison below relies on `applyWeather` putting a
  // new object in `recipe.blocks`; with blocks changed in place, no difference would be found and
  // nothing would stand out.
  const before = recipe.blocks;
  applyWeather(recipe, weather);
  for (const { key } of BLOCK_DEFS) {
    if (recipe.blocks[key] === before[key]) continue;
    const list = document.querySelector(`#gp-blocks [data-block="${key}"] select`);
    // The three colours are spaced evenly over the 1400 ms: the border stays blue for the first
    // 700 and fades to its usual colour in the rest.
    list?.animate({ borderColor: ['var(--vd-blue)', 'var(--vd-blue)', 'var(--line)'] }, STANDS_OUT);
  }
}

function output({ recipe, images, offers, change }: Editing): TemplateResult {
  const { engineId } = recipe;
  const following = followingLabel({ engineId, model: recipe.model, sources: images, sent: SENT_EDGE });
  // A size that needs another model carries that model's id in place of its value, which is how
  // `choose` below tells the two apart. No plain size may therefore have the same text as a model
  // id.
  const sizes = offers.sizes.map(({ value, label, switchModel, switchAlias }) => ({
    id: switchModel ?? value,
    name: value === 'auto' ? following : label,
    tip: switchModel && `当前模型最高 2K，点击切到 ${switchAlias ?? switchModel}`,
  }));
  // For a plain size, `find` comes back empty and the id is itself the size. For one with a
  // `switchModel`, the option's `value` becomes the size and the id becomes the engine's model,
  // both within one `change`.
  return html`
    <section>
      <h3>比例（随模型能力）</h3>
      ${choiceButtons({
        name: '比例',
        look: 'chips',
        buttons: offers.aspects.map((id) => ({ id, name: id === 'auto' ? '跟随原图' : id })),
        value: recipe.aspect,
        choose: (aspect) => change(() => Object.assign(recipe, { aspect })),
      })}
    </section>
    <section>
      <h3>尺寸（随模型能力）</h3>
      ${choiceButtons({
        name: '尺寸',
        look: 'chips',
        buttons: sizes,
        value: recipe.size,
        choose: (id) =>
          change(() => {
            const other = offers.sizes.find(({ switchModel }) => switchModel === id);
            chooseOutput({ size: other?.value ?? id });
            if (!other) return;
            setModel(engineId, id);
            say(`已切到 4K 通道：${aliasOf(id)}`);
          }),
      })}
    </section>
  `;
}

function engine({ recipe, offers, change }: Editing): TemplateResult {
  // Another engine clears the model, since an id belongs to its engine; `settleRecipe` then fills
  // in the one from the new engine's settings. A model that is not registered is logged but still
  // taken, and a missing key brings a warning without locking the lists.
  const { engineId, model = '' } = recipe;
  return html`
    <section>
      ${labelledChoice({
        name: '引擎',
        options: imageEngines(),
        value: engineId,
        choose: (chosen) => change(() => chooseOutput({ engineId: chosen, model: undefined })),
      })}
      ${modelPicker({
        engineId,
        models: offers.models,
        current: model,
        onSelect: (chosen) =>
          change(() => {
            if (!isRegisteredModel(engineId, chosen)) logBoot(`[model-registry] 未登记模型: ${chosen}`);
            setModel(engineId, chosen);
            say(`模型已选：${aliasOf(chosen)}`);
          }),
      })}
      ${offers.hasKey ? nothing : html`<p class="warning">该引擎未配置 Key → 头像菜单 → 设置 → 引擎</p>`}
    </section>
  `;
}

/** The recipe follows the engine's settings. */
function setModel(engineId: string, model: string): void {
  // The rest of the engine's settings, its key among them, is spread in first so that saving a
  // model does not drop it. A model set on the recipe alone would give way to that of the settings
  // the next time `settleRecipe` runs.
  saveConfig(engineId, { ...loadConfigs()[engineId], model });
  chooseOutput({ model });
}
