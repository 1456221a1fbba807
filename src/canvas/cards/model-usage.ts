import { nodeKind } from '../stage/node-kinds';
import { nodes } from '../stage/node-list';

/** The engine that the next generation will use; empty while there is no such thing. */
let recipeEngine = () => '';

export function registerRecipeEngine(read: () => string): void {
  recipeEngine = read;
}

/** How often the open canvas names each AI engine, the most used first. */
export function modelUsage(): { engineId: string; count: number }[] {
  const counts = new Map<string, number>();
  const named = nodes.map(({ type, sceneNode }) => nodeKind(type)?.work?.engine?.(sceneNode));
  for (const engine of [recipeEngine(), ...named]) if (engine) counts.set(engine, (counts.get(engine) ?? 0) + 1);
  return [...counts].map(([engineId, count]) => ({ engineId, count })).sort((one, other) => other.count - one.count);
}
