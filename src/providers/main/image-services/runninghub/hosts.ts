import settings from '../../../../contract/service-settings.json';
import { baseAddress } from '../base-address';

/** The service's two web hosts, the international one first. */
const { international, mainland } = settings.runninghub.domains;
const DOMAINS = [international, mainland];
const WEB_HOSTS = DOMAINS.map((domain) => `www.${domain}`);

/** Where the jobs go. Only the web hosts take them. */
export function jobRoot(named?: string): string {
  const { protocol, hostname } = baseAddress('runninghub', named, 'RunningHub 地址格式不正确');
  if (protocol !== 'https:' || !WEB_HOSTS.includes(hostname)) {
    throw new Error(`请使用 ${WEB_HOSTS.map((host) => `https://${host}`).join(' 或 ')}`);
  }
  return `https://${hostname}`;
}

/** The web host that belongs to whatever host of the service somebody has entered. */
export function webRoot(named?: string): string {
  const { protocol, hostname } = baseAddress('runninghub', named);
  if (protocol !== 'https:') throw new Error('RunningHub 地址必须使用 https://');
  const domain = DOMAINS.find((name) => [`www.${name}`, `api.${name}`, name].includes(hostname));
  if (!domain) throw new Error(`请使用 RunningHub 官方地址：${WEB_HOSTS.join(' 或 ')}`);
  return `https://www.${domain}`;
}
