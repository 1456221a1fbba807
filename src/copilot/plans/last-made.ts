import { madeAt } from '../../canvas/graph/results';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { presentNode, presentNodes } from '../../canvas/stage/merged-nodes';
import { graphParamsDefaults } from '../../generation/recipes/defaults';
import { DESIGN_MODE_VISUAL, isDrawing } from '../../generation/recipes/design-modes';
import type { GeneratorParams } from '../../generation/recipes/generator-params';
import { storedContext } from '../../generation/results/generation-context';
import { madeWith, originOf } from '../../generation/results/origin';
import { isVariantNode } from '../../generation/variants/variant-node';
import { mannerOf } from './wished-params';

/**
 * By what these pictures were made, or what has been made of them since. Of photographs, by what the newest result was: of theirs,
 * otherwise of their rooms, otherwise of all. What was wished for some of them is not wished for the others. Null where there is
 * none.
 */
export function lastMadeWith(ids: readonly string[]): GeneratorParams | null {
  const asked = ids.flatMap((id) => presentNode(id) ?? []).map(originOf);
  const rooms = asked.filter(({ mode }) => mode !== DESIGN_MODE_VISUAL);
  const made = presentNodes().filter((node) => isVariantNode(node) || storedContext(node));
  const results = newestFirst(made).map(originOf);
  // Graphic design has styles of its own.
  const own = (rooms.length ? rooms : asked).map(
    (origin) => newestFirst(madeOf(origin, results))[0] ?? newestFor(origin, results),
  );
  const last = newestFirst(own.flatMap((node) => node ?? []))[0] ?? results[0]?.way[0];
  if (!last) return null;
  const params = madeWith(last);
  const isWishedForAll = own.length > 0 && own.every((node) => node && madeWith(node).constraint === params.constraint);
  if (!isDrawing(originOf(last).mode)) return isWishedForAll ? params : mannerOf(params);
  // How freely plans and concepts are drawn is nothing for a room.
  const { styleId, styleName, weather, weatherChosen, blocks } = params;
  return { ...graphParamsDefaults(), styleId, styleName, weather, weatherChosen, blocks };
}

type Origin = ReturnType<typeof originOf>;

/** Whoever has a finished picture changed once more goes on from the last change. */
function madeOf({ way: [picture], made, mode }: Origin, results: readonly Origin[]): CanvasNode[] {
  if (!picture || !made) return [];
  const ofIt = results.filter((result) => result.way.includes(picture) && result.mode === mode);
  return [made, ...ofIt.flatMap(({ way: [result] }) => result ?? [])];
}

function newestFor({ photograph, way: [picture] }: Origin, results: readonly Origin[]): CanvasNode | undefined {
  const newest =
    results.find((result) => result.photograph === photograph) ??
    results.find(({ way: [result] }) => picture?.vdRoom && result?.vdRoom === picture.vdRoom);
  return newest?.way[0];
}

function newestFirst(nodes: readonly CanvasNode[]): CanvasNode[] {
  const dated = nodes.map((node) => ({ node, at: madeAt(node) }));
  return dated.sort((one, other) => other.at - one.at).map(({ node }) => node);
}
