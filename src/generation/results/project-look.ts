import { canvasNodes } from '../../canvas/stage/node-list';
import { isGeneratorNode } from '../generator/generator-node';
import { DESIGN_MODE_SPACE, normalizeDesignMode } from '../recipes/design-modes';
import { isVariantNode } from '../variants/variant-node';
import { generatedResultTimeMs, storedContext } from './generation-context';

/** What the rooms of the open project look like, by its latest rendering, in words; empty as long as nothing says it. */
export function projectLook(): string {
  const renderings = canvasNodes().flatMap((node) => {
    const look = lookOf(node);
    return look ? { look, time: generatedResultTimeMs(node) } : [];
  });
  const latest = renderings.reduce((one, other) => (other.time >= one.time ? other : one), { look: '', time: 0 });
  return latest.look || named(plannedStyle());
}

function lookOf(node: ReturnType<typeof canvasNodes>[number]): string {
  if (isVariantNode(node)) return named(node.vdStyleName);
  const made = storedContext(node);
  // All but what was marked has the look that it had before.
  if (made?.designMode !== DESIGN_MODE_SPACE || made.referenceKind === 'mark') return '';
  const colours = made.referenceAppearance?.summary;
  // What went by a reference has no style of its own, but its colours.
  if (made.referenceKind === 'style') return colours ?? '';
  return 'styleName' in made.recipe ? named(made.recipe.styleName) : '';
}

/** Nothing has been made yet, but chosen. */
function plannedStyle(): string {
  const rooms = canvasNodes()
    .filter(isGeneratorNode)
    .filter(({ vdParams }) => normalizeDesignMode(vdParams.designMode) === DESIGN_MODE_SPACE);
  return rooms.at(-1)?.vdParams.styleName ?? '';
}

function named(style: string): string {
  return style && `「${style}」风格`;
}
