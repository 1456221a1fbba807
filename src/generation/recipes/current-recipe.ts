import { clonePlain } from '../../contract/plain';
import { firstRecipe } from './engines-with-keys';
import { type Recipe, wholeRecipe } from './recipe';

/** What the recipe panel edits in place. It belongs to the open project, and is not saved with it. */
let curRecipe: Recipe | null = null;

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
}

/** A copy of the live recipe, or of the one that everything begins with. */
export function getRecipeSnapshot(): Recipe {
  return curRecipe ? clonePlain(curRecipe) : firstRecipe();
}
