import { loadConfigs } from '../engine-configs';
import { engineOf } from '../registry/engines';
import { drawsWith } from '../registry/model-lists';
import { realIdOf } from '../registry/model-names';

/** The model that an engine works with where nobody says another: the one that it is set to, if it can use that. */
export function modelOfEngine(engine: string): string {
  const usual = engineOf(engine)?.model ?? '';
  const chosen = realIdOf(loadConfigs()[engine]?.model || usual, engine);
  return drawsWith(engine, chosen) ? chosen : usual;
}
