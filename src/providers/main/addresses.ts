import { type Session, session } from 'electron';
import settings from '../../contract/service-settings.json';
import { engineConfig } from '../../shell/main/engine-settings';
import { isNearby } from '../../shell/main/network/nearby';
import { outwardRoad } from '../../shell/main/network/outward-road';

/** What some engines have beside their usual address. */
const MORE_ADDRESSES: Record<string, string[]> = {
  dazevi: [settings.relay.secondLine],
  runninghub: Object.values(settings.runninghub.domains).map((domain) => `https://www.${domain}`),
};

/** Whether an engine's stored key may go to this address: only its own servers get it, the user's choice among them. */
export function isOwnServer(engine: string, address: URL): boolean {
  return ownAddresses(engine).some((own) => isSameServer(own, address));
}

/** Whether both lie on one server, also where that has moved to the secure protocol. */
export function isSameServer(own: URL, address: URL): boolean {
  if (address.origin === own.origin) return true;
  return address.hostname === own.hostname && own.protocol === 'http:' && address.protocol === 'https:';
}

/**
 * Fails for an address in the user's own network, where a service has nothing to fetch. One that the user has there may
 * name pictures on its machine.
 */
export async function admitPicture(address: URL): Promise<undefined> {
  if (isMachineOfEngine(address) || !(await isNearby(address))) return;
  throw new Error('图片地址指向本机或内部网络，已拒绝下载');
}

/** The road to a picture that a project names by its address. The project can come from a stranger. */
export async function projectPictureRoad(address: URL): Promise<Session> {
  return isMachineOfEngine(address) ? session.defaultSession : outwardRoad(address);
}

function isMachineOfEngine(address: URL): boolean {
  const engines = Object.keys(settings.baseURLs);
  return engines.some((engine) => ownAddresses(engine).some((own) => machineOf(own) === machineOf(address)));
}

/** The user's own machine has many names, and a service on it may call it by another one than the user. */
function machineOf({ hostname }: URL): string {
  return /^(localhost|127\..*|\[::1\])$/.test(hostname) ? 'localhost' : hostname;
}

function ownAddresses(engine: string): URL[] {
  const { [engine as keyof typeof settings.baseURLs]: usual = '' } = settings.baseURLs;
  const texts = [usual, ...(MORE_ADDRESSES[engine] ?? []), engineConfig(engine).baseURL ?? ''];
  return texts.filter((text) => URL.canParse(text)).map((text) => new URL(text));
}
