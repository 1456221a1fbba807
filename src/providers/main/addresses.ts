import { BlockList, isIP } from 'node:net';
import { session } from 'electron';
import settings from '../../contract/service-settings.json';
import { engineConfig } from '../../shell/main/engine-settings';

/** The user's own machine and the network around it. */
const NEARBY = new BlockList();
for (const [start, bits] of [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.168.0.0', 16],
] as const) {
  NEARBY.addSubnet(start, bits);
}
NEARBY.addSubnet('::', 127, 'ipv6');
NEARBY.addSubnet('fc00::', 7, 'ipv6');
NEARBY.addSubnet('fe80::', 10, 'ipv6');

/** Fails unless an engine's key may go to this address: only its own servers get it, the user's choice among them. */
export function admitKey(engine: string, address: URL): void {
  admitServer(ownAddresses(engine), address);
}

/** Fails unless a key for these servers may go to this address. */
export function admitServer(own: URL[], address: URL): void {
  if (own.some((server) => isSameServer(server, address))) return;
  throw new Error(`${address.host} 不是这个引擎的接口地址，密钥没有发送。请在「设置 → 引擎」检查接口地址`);
}

/**
 * Fails for an address in the user's own network, where a service has nothing to fetch. One that the user has there may
 * name pictures on its machine.
 */
export async function admitPicture(address: URL): Promise<void> {
  if (address.protocol !== 'https:' && address.protocol !== 'http:') throw new Error('图片地址不是网页地址');
  if (!(await isNearby(address))) return;
  const engines = Object.keys(settings.baseURLs);
  if (engines.some((engine) => ownAddresses(engine).some(({ hostname }) => hostname === address.hostname))) return;
  throw new Error('图片地址指向本机或内部网络，已拒绝下载');
}

function ownAddresses(engine: string): URL[] {
  const { [engine as keyof typeof settings.baseURLs]: usual = '' } = settings.baseURLs;
  const second = engine === 'dazevi' ? settings.relay.secondLine : '';
  const texts = [usual, second, engineConfig(engine).baseURL ?? ''];
  return texts.filter((text) => URL.canParse(text)).map((text) => new URL(text));
}

/** Also where it has only moved to the secure protocol. */
function isSameServer(own: URL, address: URL): boolean {
  if (address.origin === own.origin) return true;
  return address.hostname === own.hostname && own.protocol === 'http:' && address.protocol === 'https:';
}

async function isNearby({ href, hostname }: URL): Promise<boolean> {
  const host = hostname.replace(/^\[|\]$/g, '');
  if (isIP(host)) return isNear(host);
  if (host === 'localhost' || host.endsWith('.localhost')) return true;
  // A proxy finds names by itself, and what they mean here says nothing.
  if ((await session.defaultSession.resolveProxy(href)) !== 'DIRECT') return false;
  const { endpoints } = await session.defaultSession.resolveHost(host).catch(() => ({ endpoints: [] }));
  return endpoints.some((endpoint) => isNear(endpoint.address));
}

function isNear(address: string): boolean {
  return NEARBY.check(address, isIP(address) === 6 ? 'ipv6' : 'ipv4');
}
