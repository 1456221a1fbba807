import { madeAt, resultsOf } from '../../canvas/graph/results';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { presentNode, presentNodes } from '../../canvas/stage/merged-nodes';
import { nodeById } from '../../canvas/stage/node-list';
import { graphParamsDefaults } from '../../generation/recipes/defaults';
import { DESIGN_MODE_PLAN, DESIGN_MODE_VISUAL, isDrawing } from '../../generation/recipes/design-modes';
import type { GeneratorParams } from '../../generation/recipes/generator-params';
import { storedContext } from '../../generation/results/generation-context';
import { madeWith, type Origin, originOf } from '../../generation/results/origin';
import { isVariantNode } from '../../generation/variants/variant-node';
import { isDoneSince } from '../context/image-context';
import type { PlanWork } from './plan';
import { mannerOf } from './wished-params';

/**
 * By what these pictures were made, or what has been made of them since. Of photographs, by what the newest result was: of theirs,
 * otherwise of their rooms, otherwise of all, unless only their own count. What was wished for some of them is not wished for the
 * others. Null where there is none.
 */
export function lastMadeWith(ids: readonly string[], isOwn = false): GeneratorParams | null {
  const asked = ids.flatMap((id) => presentNode(id) ?? []).map(originOf);
  const rooms = asked.filter(({ mode }) => mode !== DESIGN_MODE_VISUAL);
  const made = presentNodes().filter((node) => isVariantNode(node) || storedContext(node));
  // How a plan was coloured is no style for a room, unless somebody points at it.
  const results = made
    .toSorted(byAge)
    .map(originOf)
    .filter(({ mode }) => !isOwn || mode !== DESIGN_MODE_PLAN);
  // Graphic design has styles of its own.
  const own = (rooms.length ? rooms : asked).map((origin) => newestFor(origin, results));
  const last = own.flatMap((node) => node ?? []).toSorted(byAge)[0] ?? (isOwn ? null : results[0]?.way[0]);
  if (!last) return null;
  const params = madeWith(last);
  const isWishedForAll = own.length > 0 && own.every((node) => node && madeWith(node).constraint === params.constraint);
  if (!isDrawing(originOf(last).mode)) return isWishedForAll ? params : mannerOf(params);
  // How freely plans and concepts are drawn is nothing for a room.
  const { styleId, styleName, weather, weatherChosen, blocks } = params;
  return { ...graphParamsDefaults(), styleId, styleName, weather, weatherChosen, blocks };
}

/** Whoever has a finished picture changed once more goes on from the last change, unless they have selected it anew. */
function newestFor({ way: [picture], photograph, made, mode }: Origin, results: readonly Origin[]) {
  if (made && !isDoneSince()) return made;
  const isOfIt = ({ way, ...result }: Origin) =>
    made ? way.includes(made) && result.mode === mode : result.photograph === photograph;
  const isOfRoom = ({ way: [result] }: Origin) => !!picture?.vdRoom && result?.vdRoom === picture.vdRoom;
  return results.find(isOfIt)?.way[0] ?? made ?? results.find(isOfRoom)?.way[0];
}

const byAge = (one: CanvasNode, other: CanvasNode) => madeAt(other) - madeAt(one);

/** What a plan has made, with what has come since it was stopped, also where the rest was given up. */
export function madeBy({ made, nodeIds, phase, stop }: PlanWork): string[] {
  const makers = phase === 'ready' || stop.signal.aborted ? (nodeIds ?? []).flatMap((id) => nodeById(id) ?? []) : [];
  return [...new Set([...made.ids, ...makers.flatMap(resultsOf).map(({ vdId }) => vdId)])];
}
