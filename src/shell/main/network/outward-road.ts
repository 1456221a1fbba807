import { once } from 'node:events';
import { createServer, type IncomingMessage, request, type ServerResponse } from 'node:http';
import { type AddressInfo, connect, isIP, type LookupFunction } from 'node:net';
import type { Duplex } from 'node:stream';
import { type Session, session } from 'electron';
import { hostOf, isNearHost, leadNearby } from './nearby';
import { networkFailure } from './no-answer';

/** Shares nothing with the application's pages. */
const PARTITION = 'outward';

/**
 * The road for addresses that strangers have written: it leads nowhere on this computer, nor in the network around it. The
 * owner of a name can have it lead elsewhere between any look at it and the connection, so that this road looks by itself,
 * and connects to the very address that it has seen. Through a proxy of the user's, that one finds the way.
 */
export async function outwardRoad(address: URL): Promise<Session> {
  const usual = session.defaultSession;
  const isDirect = (await usual.resolveProxy(address.href)) === 'DIRECT';
  if (!isDirect) return usual;
  // On the road itself, a name that leads nowhere only breaks the connection.
  await usual.resolveHost(hostOf(address)).catch((failure) => {
    throw networkFailure(failure, false);
  });
  return watchedSession();
}

let watched: Promise<Session> | undefined;

function watchedSession(): Promise<Session> {
  watched ??= startWatch().then(async (port) => {
    const own = session.fromPartition(PARTITION);
    // Otherwise whatever is called local would go past it.
    await own.setProxy({ proxyRules: `http://127.0.0.1:${port}`, proxyBypassRules: '<-loopback>' });
    return own;
  });
  return watched;
}

/** A proxy of this process; answers its port. */
async function startWatch(): Promise<number> {
  const watch = createServer(passOn).on('connect', openTunnel);
  watch.listen(0, '127.0.0.1').unref();
  await once(watch, 'listening');
  return (watch.address() as AddressInfo).port;
}

const lookup: LookupFunction = (host, { all }, answer) => {
  session.defaultSession.resolveHost(host).then(
    ({ endpoints }) => {
      const [first, ...others] = endpoints.map(({ address }) => ({ address, family: isIP(address) }));
      if (!first || leadNearby(endpoints)) answer(refusal(host), '');
      else if (all) answer(null, [first, ...others]);
      else answer(null, first.address, first.family);
    },
    (failure) => answer(failure, ''),
  );
};

function refusal(host: string): Error {
  return new Error(`no way leads to ${host}`);
}

/** What is not secured comes to a proxy as a request of its own. */
function passOn(asked: IncomingMessage, response: ServerResponse): void {
  const { url = '', method, headers } = asked;
  if (!URL.canParse(url) || isNearHost(hostOf(new URL(url)))) {
    response.writeHead(403).end();
    return;
  }
  const onward = request(url, { method, headers, lookup, agent: false }, (answer) => {
    response.writeHead(answer.statusCode ?? 502, answer.headers);
    answer.on('error', () => response.destroy());
    answer.pipe(response);
  });
  onward.on('error', () => response.destroy());
  response.on('close', () => onward.destroy());
  asked.pipe(onward);
}

function openTunnel({ url }: IncomingMessage, client: Duplex, head: Buffer): void {
  const target = URL.canParse(`https://${url}`) ? new URL(`https://${url}`) : null;
  client.on('error', () => {});
  if (!target || isNearHost(hostOf(target))) {
    client.end('HTTP/1.1 403 Forbidden\r\n\r\n');
    return;
  }
  const server = connect({ host: hostOf(target), port: Number(target.port) || 443, lookup }, () => {
    client.write('HTTP/1.1 200 Connection established\r\n\r\n');
    server.write(head);
    server.pipe(client).pipe(server);
  });
  server.on('error', () => client.destroy());
  client.on('close', () => server.destroy());
}
