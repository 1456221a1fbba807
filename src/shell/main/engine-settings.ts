import {
  type EngineConfig,
  type EngineConfigs,
  type EngineLoadAnswer,
  type EngineSaveAnswer,
  KEPT_KEY,
} from '../../contract/engines';
import { listAccounts } from './accounts';
import { canEncrypt, loadEngineSecrets, NO_ENCRYPTION, saveEngineSecrets } from './engine-secrets';
import { currentAccountId } from './sign-in';

/** All accounts of a computer work with one key, which belongs to the one that has entered it. */
interface OwnedConfig extends EngineConfig {
  keyOwner?: string;
}

/** The settings with their keys, from the first look at them on. What the disk does not take lasts until the end. */
let current: Record<string, OwnedConfig> | null = null;
let problem = '';

/** The settings for the window, which learns that an engine has a key, and not the key. */
export function loadEngineConfigs(): EngineLoadAnswer {
  current ??= loadEngineSecrets();
  return {
    configs: current && eachConfig(current, forWindow),
    problem: problem || (canEncrypt() ? '' : NO_ENCRYPTION),
  };
}

/** Stores the settings as the window has them. */
export function saveEngineConfigs(configs: EngineConfigs): EngineSaveAnswer {
  const moved = Object.keys(configs).filter((engine) => wouldSendElsewhere(engine, configs[engine]));
  current = eachConfig(configs, (config, engine) => withKey(config, engineConfig(engine), moved.includes(engine)));
  const saved = saveEngineSecrets(current);
  problem = saved.ok ? '' : saved.msg;
  if (!saved.ok) return { ...saved, mode: 'unavailable' };
  current = saved.stored;
  if (moved.length === 0) return { ok: true, mode: 'encrypted' };
  return { ok: false, mode: 'unavailable', msg: '密钥由另一个账号填写，接口地址没有更改。请先填写自己的密钥' };
}

/** One engine's settings with its key, for calls to its service: also before the window has asked for any. */
export function engineConfig(engine: string): OwnedConfig {
  current ??= loadEngineSecrets();
  return current?.[engine] ?? {};
}

/** An engine's key for whoever has entered it; empty without one. Fails for other accounts. */
export function readEngineKey(engine: string): string {
  const { apiKey = '' } = engineConfig(engine);
  if (apiKey && !isOwnKey(engine)) throw new Error('这个密钥由另一个账号填写，可以使用，不能查看');
  return apiKey;
}

/** Before keys had owners, nobody noted who entered them. */
function isOwnKey(engine: string): boolean {
  const { keyOwner } = engineConfig(engine);
  return keyOwner ? keyOwner === currentAccountId() : listAccounts().length < 2;
}

/** Whether another account's key would go to an address of the user's choice, where it can be read. */
function wouldSendElsewhere(engine: string, { apiKey, baseURL = '' }: EngineConfig = {}): boolean {
  const stored = engineConfig(engine);
  return apiKey === KEPT_KEY && !!stored.apiKey && baseURL !== (stored.baseURL ?? '') && !isOwnKey(engine);
}

function withKey(config: EngineConfig, stored: OwnedConfig, keepsAddress: boolean): OwnedConfig {
  if (!config.apiKey) return config;
  const isNew = config.apiKey !== KEPT_KEY && config.apiKey !== stored.apiKey;
  const { apiKey, keyOwner, baseURL } = isNew ? { ...config, keyOwner: currentAccountId() } : stored;
  return { ...config, apiKey, ...(keyOwner && { keyOwner }), ...(keepsAddress && { baseURL }) };
}

function forWindow({ keyOwner, ...config }: OwnedConfig): EngineConfig {
  return config.apiKey ? { ...config, apiKey: KEPT_KEY } : config;
}

function eachConfig<Config extends EngineConfig, Changed extends EngineConfig>(
  configs: Record<string, Config>,
  change: (config: Config, engine: string) => Changed,
): Record<string, Changed> {
  return Object.fromEntries(Object.entries(configs).map(([engine, config]) => [engine, change(config, engine)]));
}
