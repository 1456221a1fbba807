import {
  type EngineConfig,
  type EngineConfigs,
  type EngineLoadAnswer,
  type EngineSaveAnswer,
  KEPT_KEY,
} from '../../contract/engines';
import settings from '../../contract/service-settings.json';
import { listAccounts } from './accounts';
import { canEncrypt, loadEngineSecrets, NO_ENCRYPTION, saveEngineSecrets } from './engine-secrets';
import { currentAccountId } from './sign-in';

/** All accounts of a computer work with one key, which belongs to the one that has entered it. */
interface OwnedConfig extends EngineConfig {
  keyOwner?: string;
}

const SERVICE_HOSTS = new Set(JSON.stringify(settings).match(/[\w-]+(?:\.[\w-]+)+/g));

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
  if (Object.keys(configs).some((engine) => wouldSendElsewhere(engine, configs[engine]))) {
    return { ok: false, mode: 'refused', msg: '密钥由另一个账号填写。要换接口地址，请同时填写自己的密钥' };
  }
  current = eachConfig(configs, (config, engine) => withKey(config, engineConfig(engine)));
  const saved = saveEngineSecrets(current);
  problem = saved.ok ? '' : saved.msg;
  if (!saved.ok) return { ...saved, mode: 'unavailable' };
  current = saved.stored;
  return { ok: true, mode: 'encrypted' };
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
  if (apiKey !== KEPT_KEY || !stored.apiKey || isOwnKey(engine)) return false;
  return baseURL !== '' && baseURL !== stored.baseURL && !isServiceAddress(baseURL);
}

/** Whether an address is one of those that the services have themselves. */
function isServiceAddress(address: string): boolean {
  if (!URL.canParse(address)) return false;
  const { protocol, hostname } = new URL(address);
  return protocol === 'https:' && SERVICE_HOSTS.has(hostname.replace(/^www\./, ''));
}

function withKey(config: EngineConfig, stored: OwnedConfig): OwnedConfig {
  if (!config.apiKey) return config;
  const isNew = config.apiKey !== KEPT_KEY && config.apiKey !== stored.apiKey;
  const { apiKey, keyOwner } = isNew ? { ...config, keyOwner: currentAccountId() } : stored;
  return { ...config, apiKey, ...(keyOwner && { keyOwner }) };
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
