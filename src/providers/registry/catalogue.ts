import { asRecord } from '../../contract/plain';
import { isMirrorUrl } from '../addresses';
import { loadConfigs } from '../engine-configs';
import { readStoredJSON } from '../stored-json';
import { engineOf } from './engines';
import { realIdOf } from './model-names';
import { BUILTIN_MODELS } from './model-registry';

/** Where the models stand that an engine has listed. */
export const MODEL_CATALOG_PREFIX = 'vd_models_';

/** The models that an engine's service has listed when it was last asked. */
interface CatalogStatus {
  count: number;
  /** 0 when it was never asked. */
  syncedAt: number;
  /** The address that has answered. */
  source: string;
  models: string[];
}

interface ModelAvailability {
  status: 'unset' | 'unknown' | 'available' | 'missing';
  /** The real id. */
  model: string;
  message: string;
}

export function readModelCatalog(engine: string): string[] {
  return modelCatalogStatus(engine).models;
}

/** Nothing is listed yet when the engine has moved to another service since: that one has models of its own. */
export function modelCatalogStatus(engine: string): CatalogStatus {
  const about = readStoredJSON(`${MODEL_CATALOG_PREFIX}${engine}_meta`);
  const { syncedAt, source } = asRecord(about);
  const known = typeof source === 'string' ? source : '';
  if (isElsewhere(engine, known)) return { count: 0, syncedAt: 0, source: '', models: [] };
  const stored = readStoredJSON(MODEL_CATALOG_PREFIX + engine);
  const models = Array.isArray(stored) ? stored.map(String).filter(Boolean) : [];
  return { count: models.length, syncedAt: typeof syncedAt === 'number' ? syncedAt : 0, source: known, models };
}

function isElsewhere(engine: string, source: string): boolean {
  const base = loadConfigs()[engine]?.baseURL || engineOf(engine)?.baseURL;
  if (!source || !base || isMirrorUrl(source)) return false;
  return URL.parse(source)?.host !== URL.parse(base)?.host;
}

/** What a designer can choose from: the models that are known, then those that the service has listed. */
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
  const listed = readModelCatalog(engine);
  if (listed.length === 0) return { status: 'unknown', model, message: '尚未同步模型目录' };
  // Some services have a model of its own for a size; its real id is the one without.
  const names = [model, name?.trim()].map((id) => id?.toLowerCase());
  if (listed.some((id) => names.includes(id.toLowerCase()))) {
    return { status: 'available', model, message: '模型目录中可用' };
  }
  return { status: 'missing', model, message: '当前模型不在最近同步的模型目录中，请同步模型或检查模型名称' };
}
