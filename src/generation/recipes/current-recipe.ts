import { clonePlain } from '../../contract/plain';
import { firstRecipe, rememberRecipeEngine } from './engines-with-keys';
import { type Recipe, wholeRecipe } from './recipe';

/** Who makes the pictures of a recipe, and how large. */
type Output = Pick<Recipe, 'engineId' | 'model' | 'size'>;

/** What the recipe panel edits in place. It belongs to the open project, and is not saved with it. */
let curRecipe: Recipe | null = null;

/** Somebody has said so since the project was opened: until then, the recipe has what everything begins with. */
let isOutputChosen = false;

/** The live recipe, if there is one. */
export function currentRecipe(): Recipe | null {
  return curRecipe;
}

/** The live recipe; made now if there was none. */
export function editedRecipe(): Recipe {
  curRecipe ??= firstRecipe();
  return curRecipe;
}

/** Another recipe takes the live one's place: a stored one, or none when another project opens. */
export function replaceRecipe(recipe: Partial<Recipe> | null): void {
  curRecipe = recipe && wholeRecipe(recipe);
  isOutputChosen = !!recipe?.engineId;
}

/** Sets the live recipe's output, also for what is tried again from then on. */
export function chooseOutput(output: Partial<Output>): void {
  if (output.engineId) rememberRecipeEngine(output.engineId);
  Object.assign(editedRecipe(), output);
  isOutputChosen = true;
}

/** Null until somebody has chosen one. */
export function chosenOutput(): Output | null {
  if (!curRecipe || !isOutputChosen) return null;
  const { engineId, model, size } = curRecipe;
  return { engineId, model, size };
}

/** The engine of the live recipe, or of the one that everything begins with. */
export function engineOfRecipe(): string {
  return (curRecipe ?? firstRecipe()).engineId;
}

/** A copy of the live recipe, or of the one that everything begins with. */
export function getRecipeSnapshot(): Recipe {
  return curRecipe ? clonePlain(curRecipe) : firstRecipe();
}
