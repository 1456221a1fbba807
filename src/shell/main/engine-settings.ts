import {
  type EngineConfig,
  type EngineConfigs,
  type EngineLoadAnswer,
  type EngineSaveAnswer,
  KEPT_KEY,
} from '../../contract/engines';
import settings from '../../contract/service-settings.json';
import { listAccounts } from './accounts';
import {
  canEncrypt,
  loadEngineSecrets,
  loadEngineSecretsNow,
  NO_ENCRYPTION,
  saveEngineSecrets,
} from './engine-secrets';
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
export async function loadEngineConfigs(): Promise<EngineLoadAnswer> {
  current ??= await loadEngineSecrets();
  return {
    configs: current && eachConfig(current, forWindow),
    problem: problem || (canEncrypt() ? '' : NO_ENCRYPTION),
  };
}

/** Stores the settings as the window has them. */
export async function saveEngineConfigs(configs: EngineConfigs): Promise<EngineSaveAnswer> {
  const elsewhere = Object.keys(configs).map((engine) => wouldSendElsewhere(engine, configs[engine]));
  if ((await Promise.all(elsewhere)).includes(true)) {
    return { ok: false, mode: 'refused', msg: '密钥由另一个账号填写。要换接口地址，请同时填写自己的密钥' };
  }
  const wanted = eachConfig(configs, (config, engine) => withKey(config, engineConfig(engine)));
  current = wanted;
  const saved = await saveEngineSecrets(wanted);
  problem = saved.ok ? '' : saved.msg;
  if (!saved.ok) return { ...saved, mode: 'unavailable' };
  if (current === wanted) current = saved.stored;
  return { ok: true, mode: 'encrypted' };
}

/** One engine's settings with its key, for calls to its service: also before the window has asked for any. */
export function engineConfig(engine: string): OwnedConfig {
  current ??= loadEngineSecretsNow();
  return current?.[engine] ?? {};
}

/** An engine's key for whoever has entered it; empty without one. Fails for other accounts. */
export async function readEngineKey(engine: string): Promise<string> {
  const { apiKey = '' } = engineConfig(engine);
  if (apiKey && !(await isOwnKey(engine))) throw new Error('这个密钥由另一个账号填写，可以使用，不能查看');
  return apiKey;
}

/** Before keys had owners, nobody noted who entered them. */
async function isOwnKey(engine: string): Promise<boolean> {
  const { keyOwner } = engineConfig(engine);
  return keyOwner ? keyOwner === currentAccountId() : (await listAccounts()).length < 2;
}

/** Whether another account's key would go to an address of the user's choice, where it can be read. */
async function wouldSendElsewhere(engine: string, { apiKey, baseURL = '' }: EngineConfig = {}): Promise<boolean> {
  const stored = engineConfig(engine);
  if (apiKey !== KEPT_KEY || !stored.apiKey || (await isOwnKey(engine))) return false;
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
