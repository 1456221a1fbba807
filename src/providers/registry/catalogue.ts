import { listedIds, readModelCatalog } from './listed-models';
import { realIdOf } from './model-names';
import { BUILTIN_MODELS } from './model-registry';

interface ModelAvailability {
  status: 'unset' | 'unknown' | 'available' | 'missing';
  /** The real id. */
  model: string;
  message: string;
}

/** What a user can choose from: the models that are known, then those that the service has listed. */
export function modelsForEngine(engine: string): string[] {
  const offered = new Map<string, string>();
  for (const listed of [...(BUILTIN_MODELS[engine] ?? []), ...readModelCatalog(engine)]) {
    const id = listed.trim();
    if (id && !offered.has(id.toLowerCase())) offered.set(id.toLowerCase(), id);
  }
  return [...offered.values()];
}

/** Whether the service has listed a model. Until it was asked, every model may be there. */
export function modelAvailability(engine: string, name?: string): ModelAvailability {
  const model = realIdOf(name, engine);
  if (!model) {
    return { status: 'unset', model, message: '请先在右侧生成面板选择模型（引擎页这栏只显示当前模型）' };
  }
  const listed = listedIds(engine);
  if (listed.size === 0) return { status: 'unknown', model, message: '尚未同步模型目录' };
  // Some services have a model of its own for a size; its real id is the one without.
  if ([model, name?.trim() ?? ''].some((id) => listed.has(id.toLowerCase()))) {
    return { status: 'available', model, message: '模型目录中可用' };
  }
  return { status: 'missing', model, message: '当前模型不在最近同步的模型目录中，请同步模型或检查模型名称' };
}
