import { BlockList, isIP } from 'node:net';
import { type ResolvedEndpoint, type Session, session } from 'electron';

/** The user's own machine and the network around it. */
const NEARBY = new BlockList();
for (const [start, bits] of [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.168.0.0', 16],
] as const) {
  NEARBY.addSubnet(start, bits);
  // As networks write it that have only IPv6.
  NEARBY.addSubnet(`64:ff9b::${start}`, 96 + bits, 'ipv6');
}
NEARBY.addSubnet('::', 96, 'ipv6');
NEARBY.addSubnet('fc00::', 7, 'ipv6');
NEARBY.addSubnet('fe80::', 9, 'ipv6');

/**
 * A proxy that takes all connections of the computer can answer each name with an address of its own, and finds the way once
 * that is used. Those for IPv6 look like ones of the network around.
 */
const OF_PROXIES = new BlockList();
OF_PROXIES.addSubnet('198.18.0.0', 15);
OF_PROXIES.addSubnet('fc00::', 18, 'ipv6');
OF_PROXIES.addSubnet('fdfe:dcba:9876::', 64, 'ipv6');

/** Whether an address leads to the user's own machine, or into the network around it. */
export async function isNearby(address: URL): Promise<boolean> {
  const host = hostOf(address);
  if (isIP(host) || isLocalName(host)) return isNearHost(host);
  // Also behind a proxy, which finds names by itself: it can run on this machine, and find the same.
  const { endpoints } = await session.defaultSession.resolveHost(host).catch(() => ({ endpoints: [] }));
  return leadNearby(endpoints);
}

/** Whether a proxy takes what is sent to an address: one that the user or the system has set, or one that takes all connections. */
export async function leadsThroughProxy(address: URL, road: Session = session.defaultSession): Promise<boolean> {
  const way = await road.resolveProxy(address.href).catch(() => 'DIRECT');
  if (!way.startsWith('DIRECT')) return true;
  const { endpoints } = await road.resolveHost(hostOf(address)).catch(() => ({ endpoints: [] }));
  return endpoints.some((each) => isOfProxy(each.address));
}

function isOfProxy(address: string): boolean {
  return OF_PROXIES.check(address, isIP(address) === 6 ? 'ipv6' : 'ipv4');
}

/** Whether a name leads there, by all that was found for it. */
export function leadNearby(endpoints: readonly Pick<ResolvedEndpoint, 'address'>[]): boolean {
  const addresses = endpoints.map(({ address }) => address);
  // Only such a proxy answers with these for IPv4.
  const isAnsweredByProxy = addresses.some((address) => isIP(address) === 4 && isOfProxy(address));
  return addresses.some((address) => isNearHost(address) && !(isAnsweredByProxy && isOfProxy(address)));
}

/**
 * Whether an IP address lies on this computer or in its network, or a host is one of the names of this machine. Whether
 * other names lead there, only a look at them tells.
 */
export function isNearHost(host: string): boolean {
  return isLocalName(host) || (isIP(host) > 0 && NEARBY.check(host, isIP(host) === 6 ? 'ipv6' : 'ipv4'));
}

/** The host of an address, without the brackets of IPv6. */
export function hostOf({ hostname }: URL): string {
  return hostname.replace(/^\[|\]$/g, '');
}

function isLocalName(host: string): boolean {
  return /(^|\.)localhost\.?$/i.test(host);
}
