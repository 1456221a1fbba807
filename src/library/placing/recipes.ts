/*
 * Applies stored recipes in two places: the current recipe, which the panel shows, and a generator
 * on the canvas. The selection decides which generator: a selected one is changed, a selected
 * picture feeds a new one, and otherwise a new one stands alone. In all three cases the current
 * recipe is updated too, without a message of its own. Stored values pass through `storedParams`
 * before they are used, and the prompt is kept apart from the parameters.
 */
import { text } from '../../canvas/cards/record-fields';
import { changeFields } from '../../canvas/editing/history/fields';
import { select } from '../../canvas/editing/selection/selection';
import { isMediaConnectionSource } from '../../canvas/graph/node-ports';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { requireProject } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { selection } from '../../canvas/stage/selection';
import type { Point } from '../../canvas/stage/view/view';
import { isRecord } from '../../contract/plain';
import { renderGenPanel } from '../../generation/drawer/recipe-panel';
import { createGeneratorNode, createTextToImageNode } from '../../generation/generator/create-generator';
import { connectedParamNode } from '../../generation/generator/effective-params';
import { type GeneratorNode, generatorTitle, isGeneratorNode } from '../../generation/generator/generator-node';
import { forWordsAlone, recipeOfRooms } from '../../generation/recipes/changes';
import { getRecipeSnapshot, replaceRecipe } from '../../generation/recipes/current-recipe';
import { graphParamsDefaults } from '../../generation/recipes/defaults';
import { isDrawing } from '../../generation/recipes/design-modes';
import { fittedToModel } from '../../generation/recipes/fitting';
import type { GeneratorParams } from '../../generation/recipes/generator-params';
import { storedParams } from '../../generation/recipes/stored-params';

interface Applied {
  mode: 'updated' | 'connected' | 'created';
  node: GeneratorNode;
}

/** Makes a stored recipe the one that the recipe panel shows, and that new generators begin with: both are about rooms. */
export function applyRecipeSnapshot(recipe: unknown, { silent = false } = {}): void {
  if (!isRecord(recipe)) throw new Error('工作流数据无效');
  // The prompt is taken out here, so that the words of one recipe do not become part of the
  // current one.
  const { prompt, ...stored } = storedParams(recipe) as Partial<GeneratorParams> & { prompt?: unknown };
  replaceRecipe(recipeOfRooms(getRecipeSnapshot(), stored));
  renderGenPanel();
  if (!silent) say(`已载入工作流：${stored.styleName || '未命名'}`);
}

/**
 * Puts a stored recipe to work: in the selected generator, or, without one or when a new one is wanted, in a new one that
 * the selected pictures feed. Null when there can be none.
 */
export function applyRecipeAsset(recipe: unknown, at?: Point | null, { forceCreate = false } = {}): Applied | null {
  // Checked before the project, so an unusable recipe throws even when no project is open.
  if (!isRecord(recipe)) throw new Error('通用资产没有可用参数');
  if (!requireProject()) return null;
  const generator = forceCreate ? undefined : selection().find((node): node is GeneratorNode => isGeneratorNode(node));
  if (generator) {
    applyToGenerator(generator, recipe);
    applyRecipeSnapshot(recipe, { silent: true });
    select(generator);
    return { mode: 'updated', node: generator };
  }
  // This goes before the generator is made, because new generators begin with the current recipe.
  applyRecipeSnapshot(recipe, { silent: true });
  const { params, prompt } = partsOf(recipe);
  const [source] = selection().filter(isMediaConnectionSource);
  if (source) {
    const node = createGeneratorNode(source, at, params, { message: '已创建预配置生成节点并连接所选图片' });
    // Without words in the recipe, the new generator keeps those it was made with.
    if (prompt !== undefined) node.vdPrompt = prompt;
    afterMutation(undefined, [node]);
    return { mode: 'connected', node };
  }
  const message = '已在画布创建预配置生成节点';
  // Drawings get a generator that may stand without a picture; the other modes get one that works
  // from words.
  const node = isDrawing(params.designMode)
    ? createGeneratorNode(null, at, params, { allowEmpty: true, message })
    : createTextToImageNode(at, undefined, { params, prompt, message });
  return node && { mode: 'created', node };
}

/** One undo step, whatever the recipe says. */
function applyToGenerator(node: GeneratorNode, recipe: Record<string, unknown>): void {
  const { params: given, prompt = node.vdPrompt } = partsOf(recipe);
  const params = node.vdTextOnly ? forWordsAlone(given) : given;
  // Merged by themselves, since the spread below would otherwise replace all blocks of the node
  // with the few a recipe may name.
  const blocks = { ...node.vdParams.blocks, ...params.blocks };
  // Later values win: a batch of 1 on the node and 2 in the recipe gives 2, and a field the recipe
  // leaves out stays as the node has it. The fitting comes last, so it sees the final mix.
  const vdParams = fittedToModel({ ...graphParamsDefaults(), ...node.vdParams, ...params, blocks });
  changeFields(
    node,
    { vdParams, vdPrompt: prompt, vdLabel: generatorTitle(vdParams, node.vdTextOnly) },
    `已把通用资产应用到当前生成节点${connectedParamNode(node) ? '；风格、比例等仍以连接的参数节点为准' : ''}`,
  );
}

/** The words of a generator are no parameter. */
function partsOf(recipe: Record<string, unknown>): { params: Partial<GeneratorParams>; prompt: string | undefined } {
  const { prompt, ...params } = recipe;
  return { params: storedParams(params), prompt: text(prompt) };
}
