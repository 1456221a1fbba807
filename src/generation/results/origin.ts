import { edgesInto } from '../../canvas/graph/connected';
import { picturesGiven } from '../../canvas/graph/given-pictures';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { presentNode } from '../../canvas/stage/merged-nodes';
import { picturesOf } from '../../canvas/stage/node-kinds';
import { asRecord, asText } from '../../contract/plain';
import { graphParamsDefaults } from '../recipes/defaults';
import {
  DESIGN_MODE_PLAN,
  DESIGN_MODE_SPACE,
  DESIGN_MODE_VISUAL,
  type DesignMode,
  designModeOfNode,
  findStylePreset,
} from '../recipes/design-modes';
import { inMadeSize } from '../recipes/fitting';
import type { GeneratorParams } from '../recipes/generator-params';
import { recipeDefaults } from '../recipes/recipe';
import { storedParams } from '../recipes/stored-params';
import { VISUAL_STYLE_PRESETS } from '../recipes/style-presets';
import { isVariantNode } from '../variants/variant-node';
import { asContext, rerollParamsFromContext, seenResultContext } from './generation-context';

/** What a picture is: where it comes from, and how it was made. */
export interface Origin {
  /** The pictures that have led to this one: itself, what it was made from, and so on. */
  way: readonly CanvasNode[];
  /** The last of them: what the user has brought in, as long as that is there. */
  photograph: CanvasNode;
  /** The nearest of them that knows with what it was made (`madeWith`); null where none does. */
  made: CanvasNode | null;
  /** In which mode that was. Of what makes pictures, or shows many, its own. */
  mode: DesignMode;
}

/** Answers for any node, above all for those that show a picture, wherever it comes from. */
export function originOf(node: CanvasNode): Origin {
  const passed = [node];
  for (let at = beforeThat(node, passed); at; at = beforeThat(at, passed)) passed.push(at);
  const way = passed.filter((each) => each === node || isPicture(each));
  const made = way.find(isMade) ?? null;
  return { way, photograph: way.at(-1) ?? node, made, mode: designModeOfNode(made ?? node) };
}

/** Whether a picture is sure to show a single room: what the user has brought in can be the plan of a whole flat. */
export function showsRoom(picture: CanvasNode): boolean {
  const { made, mode } = originOf(picture);
  return !!made && mode !== DESIGN_MODE_PLAN;
}

/** By what such a picture was made: what makes another one like it. */
export function madeWith(made: CanvasNode): GeneratorParams {
  if (isVariantNode(made)) return inMadeSize({ ...ofStyle(made.vdRecipe), ...storedParams(made.vdRecipe) });
  const record = recordOf(made);
  const context = isRecorded(made) ? asContext(record) : seenResultContext(made);
  const params = context ? rerollParamsFromContext(context) : graphParamsDefaults();
  return record.designMode === DESIGN_MODE_VISUAL ? { ...params, ...ofDesign(record) } : params;
}

/** Whether a picture itself knows with what it was made. */
function isMade(node: CanvasNode): boolean {
  return isVariantNode(node) || isRecorded(node) || seenResultContext(node) !== null;
}

function isRecorded(node: CanvasNode): boolean {
  return Object.keys(recordOf(node)).length > 0;
}

/** What was made of words alone has kept its style, and no scene. */
function ofStyle({ styleId }: Record<string, unknown>): GeneratorParams {
  const { weather, weatherChosen, blocks: usual } = recipeDefaults();
  const { blocks } = findStylePreset(styleId, DESIGN_MODE_SPACE);
  return { ...graphParamsDefaults(), weather, weatherChosen, blocks: { ...usual, ...blocks } };
}

/** Base images for graphic design have words of their own for how they were made. */
function ofDesign({ styleName, composition, whitespace, palette }: Record<string, unknown>): Partial<GeneratorParams> {
  const { id: styleId } = VISUAL_STYLE_PRESETS.find(({ name }) => name === styleName) ?? VISUAL_STYLE_PRESETS[0];
  const chosen = { visualComposition: composition, visualWhitespace: whitespace, visualPalette: palette };
  return { ...storedParams({ ...chosen, styleName }), designMode: DESIGN_MODE_VISUAL, styleId };
}

/** One step back, on the surest way that leads anywhere. What stands between two pictures, such as a tool's card, is a step, too. */
function beforeThat(node: CanvasNode, passed: readonly CanvasNode[]): CanvasNode | undefined {
  const isCard = !isPicture(node);
  const at = (id: unknown) => {
    const named = presentNode(asText(id));
    // A card works on what it is given, and a picture was made on the card itself.
    const found = named && isCard ? picturesGiven(named)[0] : named;
    return found && !passed.includes(found) ? found : undefined;
  };
  const noted =
    asText(recordOf(node).sourceNodeId) ||
    ('vdWorkedOnId' in node && node.vdWorkedOnId) ||
    (node !== passed[0] && 'vdDrawnOnId' in node && node.vdDrawnOnId);
  // Where that has gone, the way ends: a tool can have got another picture since, on which only the tool itself works.
  if (noted) return at(noted);
  // Results and cut-out pictures of earlier versions are told by their line. Of any other picture, it says nothing: the user has
  // drawn it.
  const line = edgesInto(node).find(({ port }) => port === 'source');
  return (
    (line && at(seenResultContext(node)?.sourceNodeId)) ??
    at(node.vdSourceId) ??
    (isCard || node.vdToolKind === 'removebg' ? at(line?.from) : undefined)
  );
}

function isPicture(node: CanvasNode): boolean {
  return !!picturesOf(node)?.isMedia;
}

function recordOf(node: CanvasNode): Record<string, unknown> {
  return 'vdGenerationContext' in node ? asRecord(node.vdGenerationContext) : {};
}
