import { type EngineConfig, type EngineConfigs, type EngineSaveAnswer, KEPT_KEY } from '../contract/engines';
import { followersOf } from '../contract/followers';
import { clonePlain, failureText, isRecord, parseJSON } from '../contract/plain';
import { requestSync } from '../desktop/seam';
import { tellOfEngines } from './engine-news';
import { engineOf, PROVIDERS } from './registry/engines';

/** Where settings stood before the main process kept them. What it cannot store is left here, without the keys. */
const LOCAL_CONFIGS = 'vd_engines';

/** The settings of all engines, from the first look at them on. */
let engineConfigCache: EngineConfigs | null = null;
/** Whether the protected store has answered with settings or taken some. */
let secureEngineStorage = false;
/** Why keys are forgotten when the application closes; empty when they are stored. */
let keyProblem = '';

const { follow, tell } = followersOf<[engine: string]>('the keys of the engines');
/** Tells of an engine that has a key now and had none. */
export const followNewKeys = follow;

/** A copy of all settings; `saveConfig` changes them. */
export function loadConfigs(): EngineConfigs {
  engineConfigCache ??= readConfigs();
  return normalizedConfigs(engineConfigCache);
}

/** Where an engine is reached: where the user says, or at its usual address. Empty where nobody knows one. */
export function addressOf(engine: string): string {
  engineConfigCache ??= readConfigs();
  return engineConfigCache[engine]?.baseURL || engineOf(engine)?.baseURL || '';
}

/** Puts one engine's record in place of the stored one. What was not stored holds until the application closes. */
export function saveConfig(engine: string, config: EngineConfig): EngineSaveAnswer {
  const before = loadConfigs();
  const configs = { ...before, [engine]: config };
  const answer = keep(configs);
  if (answer.mode === 'unavailable') storeWithoutKeys(configs);
  if (config.apiKey && !before[engine]?.apiKey) tell(engine);
  tellOfEngines();
  return answer;
}

export function storageMode(): 'encrypted' | 'local' {
  loadConfigs();
  return secureEngineStorage ? 'encrypted' : 'local';
}

/** Why the keys that the user enters are forgotten when the application closes; empty when they are stored. */
export function keyStorageProblem(): string {
  loadConfigs();
  return keyProblem;
}

function readConfigs(): EngineConfigs {
  try {
    const { configs, problem } = requestSync('engines:loadSync');
    keyProblem = problem;
    if (configs) {
      secureEngineStorage = !problem;
      const left = readLocalConfigs();
      if (!problem && left) storeWithoutKeys(left);
      return configs;
    }
  } catch (failure) {
    console.warn('[engines] the settings could not be read', failureText(failure));
  }
  engineConfigCache = readLocalConfigs() ?? {};
  if (Object.keys(engineConfigCache).length > 0) keep(engineConfigCache);
  return engineConfigCache;
}

/** Hands the settings to the main process, and forgets the keys that it has then. */
function keep(configs: EngineConfigs): EngineSaveAnswer {
  engineConfigCache = configs;
  try {
    const answer = requestSync('engines:saveSync', configs);
    if (answer.mode === 'refused') {
      engineConfigCache = null;
      return answer;
    }
    engineConfigCache = withoutKeys(configs, KEPT_KEY);
    keyProblem = answer.ok ? '' : answer.msg;
    if (answer.ok) {
      secureEngineStorage = true;
      localStorage.removeItem(LOCAL_CONFIGS);
    }
    return answer;
  } catch (failure) {
    return { ok: false, mode: 'unavailable', msg: failureText(failure, '引擎设置没有保存') };
  }
}

function readLocalConfigs(): EngineConfigs | null {
  const stored = parseJSON(localStorage.getItem(LOCAL_CONFIGS));
  if (!isRecord(stored)) return null;
  return Object.fromEntries(Object.entries(stored).filter(([, config]) => isRecord(config))) as EngineConfigs;
}

function storeWithoutKeys(configs: EngineConfigs): void {
  try {
    localStorage.setItem(LOCAL_CONFIGS, JSON.stringify(withoutKeys(configs)));
  } catch (failure) {
    console.warn('[engines] the settings are not in the local storage', failureText(failure));
  }
}

/** A copy in which every key is gone, or another text stands for it. */
function withoutKeys(configs: EngineConfigs, instead?: string): EngineConfigs {
  const changed = clonePlain(configs);
  for (const config of Object.values(changed)) {
    if (config.apiKey && instead) config.apiKey = instead;
    else delete config.apiKey;
  }
  return changed;
}

/** A copy with the models that have taken the place of earlier ones. */
function normalizedConfigs(configs: EngineConfigs): EngineConfigs {
  const copy = clonePlain(configs);
  const { dazevi, deepseek } = copy;
  if (dazevi) dazevi.visionModel ||= PROVIDERS.dazevi.visionModel;
  if (deepseek) {
    if (isOneOf(deepseek.model, ['', 'deepseek-chat'])) deepseek.model = PROVIDERS.deepseek.model;
    if (isOneOf(deepseek.visionModel, ['', 'deepseek-vl2', 'deepseek-v4-pro'])) {
      deepseek.visionModel = PROVIDERS.deepseek.visionModel;
    }
  }
  return copy;
}

function isOneOf(model = '', outdated: string[]): boolean {
  return outdated.includes(model.toLowerCase());
}
