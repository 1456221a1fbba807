import { type EngineConfig, KEPT_KEY } from '../../contract/engines';
import { asRecord, isRecord, parseJSON } from '../../contract/plain';
import type { ServiceCall } from '../../contract/services';
import { candidatesWithMirror, isMirrorUrl } from '../addresses';
import { callService, errorDetail, isNetFailure, isWebPage } from '../calls';
import { loadConfigs } from '../engine-configs';
import { EngineError, NO_SUCH_WAY, refusalOf } from '../engine-error';
import { tellOfEngines } from '../engine-news';
import { engineOf } from './engines';
import { MODEL_CATALOG_PREFIX } from './listed-models';

const LIMIT = 30_000;
/** Many thousands of models. The window's storage has room for five such lists, and others need it, too. */
const LONGEST_LIST = 1_000_000;

interface SyncResult {
  ok: true;
  count: number;
  models: string[];
  syncedAt: number;
}

/**
 * Asks an engine's service which models it has, and keeps the list. `changes` are settings that are not stored. Fails
 * with an `EngineError`, and keeps the former list then.
 */
export async function syncModels(engine: string, changes: EngineConfig = {}): Promise<SyncResult> {
  const known = engineOf(engine);
  if (!known) throw new EngineError('settings', `未知引擎：${engine}`);
  const { apiKey, baseURL } = { ...loadConfigs()[engine], ...changes };
  if (!apiKey) throw new EngineError('settings', `请先填写「${known.label}」的 API Key`);
  const base = baseURL || known.baseURL;
  if (!base) throw new EngineError('settings', '请先填写接口地址（Base URL）');

  let problem = new EngineError('settings', `${known.label} 模型目录同步失败`);
  for (const candidate of candidatesWithMirror(engine, base)) {
    if (isMirrorUrl(candidate) && !isNetFailure(problem)) continue;
    const url = `${candidate}/models`;
    const typedKey = apiKey === KEPT_KEY ? undefined : apiKey;
    try {
      return store(engine, await listModels(known.label, { engine, url, limit: LIMIT, apiKey: typedKey }), url);
    } catch (failure) {
      const mayLieElsewhere =
        isNetFailure(failure) || (failure instanceof EngineError && NO_SUCH_WAY.includes(failure.failure));
      if (!mayLieElsewhere) throw failure;
      problem = failure as EngineError;
    }
  }
  throw problem;
}

async function listModels(label: string, call: ServiceCall): Promise<string[]> {
  const reply = await callService(call);
  const { status, text } = reply;
  const isAnswered = status >= 200 && status < 300;
  if (!isAnswered || isWebPage(text)) {
    const detail = errorDetail(reply).slice(0, 240);
    const message = `${label} 模型目录返回 ${status}${detail && `：${detail}`}`;
    if (isAnswered) throw new EngineError('address', `${message}，请检查接口地址`);
    throw new EngineError(refusalOf(status, detail), message);
  }
  const models = idsIn(parseJSON(text));
  if (models.length === 0) {
    // Some services refuse with a status that tells of success.
    const said = errorDetail(reply);
    const reason = said === text ? '' : `：${said.slice(0, 240)}`;
    throw new EngineError(refusalOf(status, reason), `${label} 模型目录为空${reason}`);
  }
  if (JSON.stringify(models).length > LONGEST_LIST) throw new EngineError('service', `${label} 模型目录过大，没有保存`);
  return models;
}

/** Services list their models as records, or as mere names, in one of two places. */
function idsIn(body: unknown): string[] {
  const { data, models } = asRecord(body);
  const rows: unknown[] = [data, models].find(Array.isArray) ?? [];
  const ids = rows.map((row) => String((isRecord(row) ? row.id || row.name : row) ?? '').trim());
  // Google puts its models into a folder, and takes their names without it.
  return [...new Set(ids.map((id) => id.replace(/^models\//, '')).filter(Boolean))];
}

function store(engine: string, models: string[], source: string): SyncResult {
  const syncedAt = Date.now();
  try {
    localStorage.setItem(MODEL_CATALOG_PREFIX + engine, JSON.stringify(models));
    localStorage.setItem(`${MODEL_CATALOG_PREFIX}${engine}_meta`, JSON.stringify({ version: 1, syncedAt, source }));
  } catch {
    throw new EngineError('settings', '接口可用，但模型目录没有保存：应用的页面存储已满');
  }
  tellOfEngines();
  return { ok: true, count: models.length, models, syncedAt };
}
