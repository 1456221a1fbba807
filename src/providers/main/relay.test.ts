/*
 * Sends real service calls and picture fetches to a test server and looks at both ends: what the
 * caller gets back, and what arrived in `services.requests`. A test queues troubles with
 * `services.next`, in the order in which requests shall meet them, some only for addresses that
 * fit a pattern. Stored keys are set anew before each test. Where time matters, clocks are faked
 * or moved by hand, so that limits of minutes pass at once.
 */
import { createServer } from 'node:http';
import { type AddressInfo, createServer as createTcpServer } from 'node:net';
import { setImmediate, setTimeout as wait } from 'node:timers/promises';
import { deflateSync, gzipSync } from 'node:zlib';
import { net, session } from 'electron';
import sharp from 'sharp';
import { beforeEach, expect, test, vi } from 'vitest';
import {
  cutShort,
  hangUp,
  redirect,
  refuse,
  rubbish,
  say,
  send,
  silence,
  type Trouble,
  twice,
  webPage,
} from '../../../dev/services/index.js';
import type { ReceivedPicture, ServiceCall, ServiceReply } from '../../contract/services';
import { saveEngineConfigs } from '../../shell/main/engine-settings';
import { readDelivery } from './answer-store';
import { recordIn } from './image-services/service-record';
import { withoutNotes } from './picture-notes';
import { receivedPicture, receivedRoute } from './received-pictures';
import { replyOf } from './reply';
import { callService } from './service-call';
import { fetchPicture } from './service-picture';
import { openServices, PNG } from './test-services';

vi.mock('./pause', () => import('./test-pause'));

/**
 * The slash, plus, quotes, ampersand, angle brackets and spaces are each written differently in
 * JSON, in an address or on a web page. A search for the plain key alone would therefore miss it
 * in some answers.
 */
const KEY = 'Marked-key/with+"signs" & <more>';
/** Its beginning can be read in every spelling. */
const MARKED = /marked-key/i;
/** How many milliseconds a service may be silent: more than a busy machine takes for an answer. */
const LIMIT = 120_000;
const body = { model: 'gpt-image-2', prompt: '客厅', size: '320x208' };
const openai = (path: string) => `https://api.openai.com/v1${path}`;
/**
 * What `more` names wins over the defaults, even when it is undefined: `body: undefined` takes the
 * body away, which the calls with a form and the GET calls need.
 */
const call = (more: Partial<ServiceCall> = {}, signal?: AbortSignal) =>
  callService({ engine: 'openai', url: openai('/images/generations'), body, limit: LIMIT, ...more }, signal);

const PICTURE = { url: 'https://pictures.example/1.png', limit: LIMIT };

/**
 * One server is opened for all tests here, so a test that counts requests in several rounds has to
 * empty the list itself.
 */
const services = await openServices({});
// Vitest runs the returned function after each test, also after a failed one. Without it, a faked
// clock or a replaced `net.request` would reach into the next test.
beforeEach(async () => {
  const custom = { apiKey: 'custom-key-1', baseURL: `${services.address}/v1` };
  await saveEngineConfigs({ openai: { apiKey: KEY }, custom });
  return () => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  };
});

/** How the picture begins that the page fetches from an address. */
async function fetched({ address }: ReceivedPicture): Promise<string> {
  // The route puts RECEIVED before its parts again, so the first part of the address is left out
  // here. Letters 1 to 3 of the file are read because a PNG begins with the byte 0x89 and then its
  // name.
  const answer = await receivedRoute(address.split('/').slice(1), new Request('virda://studio/'));
  return Buffer.from(await answer.arrayBuffer()).toString('latin1', 1, 4);
}

test('a call carries the stored key, and a picture waits for the page below its own origin', async () => {
  const large = { ...body, size: '1600x1600' };
  const { reply } = (await call({ body: large })) as { reply: ServiceReply };
  // The size comes from the picture's own header, and in the text the address has taken the place
  // of the base64.
  expect(reply).toMatchObject({ status: 200, type: 'application/json', pictures: [{ size: { w: 1600, h: 1600 } }] });
  const [picture] = reply.pictures;
  expect(JSON.parse(reply.text).data).toEqual([{ b64_json: picture?.address }]);
  expect(picture && (await fetched(picture))).toBe('PNG');
  expect(services.requests).toMatchObject([{ host: 'https://api.openai.com', method: 'POST', key: KEY, body: large }]);
  expect(services.requests[0]?.headers.connection).toBe('close');
});

test('the window is served while a large answer is read', async () => {
  // The signature is enough to be taken for a PNG; the six million bytes behind it only give
  // weight. Since words stand before the data URL, the text is not a picture and nothing else, so
  // the whole JSON has to be parsed before the picture is lifted out.
  const picture = Buffer.concat([Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'), Buffer.alloc(6_000_000, '客厅')]);
  const content = `好的：![](data:image/png;base64,${picture.toString('base64')})`;
  const answer = JSON.stringify({ choices: [{ message: { content } }] });
  // Measures which share of the time passes before replyOf hands back its promise. With 10 ms of
  // 100 it is 0.1; if all the reading were done before that, it would be close to 1 and the window
  // would stand still meanwhile. The body is made before the clock starts.
  const read = async () => {
    const body = Buffer.from(answer);
    const begun = performance.now();
    const answering = replyOf({ status: 200, type: 'application/json', body });
    const atOnce = performance.now() - begun;
    return { ...(await answering), shareAtOnce: atOnce / (performance.now() - begun) };
  };
  // What the thread does takes far longer than what is done here before it, unless a busy machine makes that wait.
  await expect.poll(async () => (await read()).shareAtOnce).toBeLessThan(0.5);
  const { text, pictures } = await read();
  expect(JSON.parse(text).choices[0].message.content).toBe(`好的：![](${pictures[0]?.address})`);
  const [stored] = pictures.map(({ address }) => receivedPicture(address));
  expect(stored?.equals(picture)).toBe(true);
});

test('a photograph that is sent does not tell where it was taken, in a form or not', async () => {
  const plain = sharp({ create: { width: 8, height: 8, channels: 3, background: 'teal' } }).jpeg();
  const taken = await plain.withExif({ IFD3: { GPSLatitude: '31/1 13/1 49/1' } }).toBuffer();
  const dataURL = `data:image/jpeg;base64,${taken.toString('base64')}`;
  await call({ body: { ...body, image: [dataURL] } });
  await call({ body: undefined, form: [{ name: 'image', fileName: 'a.jpg', dataURL }] });
  const [inBody, inForm] = services.requests.map(({ body: sent }) => sent.image);
  // A body carries the photograph as a data URL, a form as the bytes of a file, so the two are
  // unpacked differently. That `taken` does have EXIF is checked as well, or the second check
  // could pass without showing anything.
  for (const sent of [Buffer.from(inBody[0].split(',')[1], 'base64'), inForm.bytes]) {
    expect(await sharp(taken).metadata()).toHaveProperty('exif');
    expect(await sharp(sent).metadata()).not.toHaveProperty('exif');
  }
});

/** A request of which so many of two parts have been sent, one at each look. Answers when it is seen that both have gone. */
function sendSlowly(most: number): Promise<number> {
  // The real function is kept before it is replaced; the replacement calls it, and would otherwise
  // call itself without end.
  const { request } = net;
  return new Promise((seen) => {
    // The first look at the progress tells 1 of 2 parts, the second 2 of 2, and it stays there.
    // With `most` at 1 it remains at 1 of 2 for good, and the promise never resolves, so such a
    // test must not wait for it.
    vi.spyOn(net, 'request').mockImplementation((options) => {
      let looks = 0;
      const getUploadProgress = () => {
        const current = Math.min(++looks, most);
        if (current === 2) seen(performance.now());
        return { active: true, started: true, current, total: 2 };
      };
      // Only the progress is made up. The request itself goes out and is answered as usual.
      return Object.assign(request(options), { getUploadProgress });
    });
  });
}

test('a service is not at work while the request is still being sent', async () => {
  const sent = sendSlowly(2);
  // The service begins its 300 ms only when the request has been seen to be gone. Time counted
  // from the start of the call would include the sending.
  services.next(async (exchange) => {
    await sent;
    await wait(300);
    await send(exchange);
  });
  const { reply } = (await call()) as { reply: ServiceReply };
  // Ten milliseconds are left for timers that fire a little early. The upper bound is the time
  // since the sending ended, with one more for rounding.
  expect(reply.worked).toBeGreaterThan(290);
  expect(reply.worked).toBeLessThan(performance.now() - (await sent) + 1);
});

test.each([
  ["the user's proxy", 'PROXY 127.0.0.1:7890', '93.184.215.14', 4000],
  ['a proxy that takes all connections', 'DIRECT', '198.18.0.7', 4000],
  ['no proxy', 'DIRECT', '93.184.215.14', 0],
])('through %s, so much of the time may be that of the photograph on its way', async (_road, proxy, address, time) => {
  vi.spyOn(session.defaultSession, 'resolveProxy').mockResolvedValue(proxy);
  const endpoints = [{ address, family: 'ipv4' as const }];
  vi.spyOn(session.defaultSession, 'resolveHost').mockResolvedValue({ endpoints });
  // The clock stands at 0 until the service moves it to 9000, so `worked` is exact however slow
  // the machine is.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(0);
  services.next(async (exchange) => {
    clock.mockReturnValue(9000);
    await refuse(401)(exchange);
  });
  const { reply } = (await call({ body: { ...body, image: 'x'.repeat(1_000_000) } })) as { reply: ServiceReply };
  expect(reply.worked).toBe(9000);
  // A million letters count as about 4000 ms, some 250 in a millisecond. The rest of the body adds
  // less than a step of ten, which the rounding takes away. Without a proxy the value may be
  // absent and counts as 0.
  expect(Math.round((reply.inProxy ?? 0) / 10) * 10).toBe(time);
});

// The same trouble counts as "broken" once the request has gone whole, as the table further down
// shows. Here one of two parts is still on its way, so the service cannot have begun, and asking
// again costs nothing.
test('a connection that breaks while the request is being sent has ordered nothing', async () => {
  sendSlowly(1);
  services.next(hangUp);
  expect(await call()).toMatchObject({ ok: false, failure: 'unreachable' });
});

test('a form arrives with its texts and files; without a body the call is a GET', async () => {
  const dataURL = `data:image/png;base64,${Buffer.from('a picture').toString('base64')}`;
  const form = [
    { name: 'prompt', value: '客厅' },
    { name: 'image[]', fileName: 'structure.png', dataURL },
    { name: 'image[]', fileName: 'style.png', dataURL },
  ];
  // Only what arrives matters here, so the service may refuse.
  services.next(refuse(400));
  await call({ body: undefined, form });
  const file = { type: 'image/png', bytes: Buffer.from('a picture') };
  // Two files under one name arrive as a list in the order of the form, while a name that comes
  // once has its value alone.
  expect(services.requests[0]?.body).toEqual({
    prompt: '客厅',
    'image[]': [
      { name: 'structure.png', ...file },
      { name: 'style.png', ...file },
    ],
  });
  const models = await call({ body: undefined, url: openai('/models') });
  expect(models.ok && JSON.parse(models.reply.text).data).toContainEqual({ id: 'gpt-4o', object: 'model' });
  expect(services.requests[1]).toMatchObject({ method: 'GET', path: '/v1/models' });
});

// Any HTTP answer counts as `ok: true`, even 401 or a web page, because the service did answer and
// the caller has to judge it. `ok: false` is left for connections that gave no whole answer. In
// both cases there is one request: asking again by itself could order the same work twice.
test.each<[what: string, trouble: Trouble, answer: object]>([
  ['a wrong key', refuse(401), { ok: true, reply: { status: 401, text: expect.stringContaining('[已隐藏]') } }],
  ['no credit', refuse(402), { ok: true, reply: { status: 402 } }],
  ['a web page', webPage, { ok: true, reply: { status: 200, type: 'text/html' } }],
  ['rubbish', rubbish, { ok: true, reply: { status: 200, text: '{"data": [{' } }],
  ['a picture cut short', cutShort, { ok: false, failure: 'broken', msg: expect.stringContaining('连接中断') }],
  ['a broken connection', hangUp, { ok: false, failure: 'broken' }],
])('%s: the service is asked once, and no key comes back', async (_what, trouble, expected) => {
  services.next(trouble);
  const answer = await call();
  expect(answer).toMatchObject(expected);
  expect(JSON.stringify(answer)).not.toMatch(MARKED);
  expect(services.requests).toHaveLength(1);
});

/** A picture that has the key in its notes, as have those of servers that note the request. */
async function notedPicture(): Promise<Buffer> {
  // The key goes into two notes: XMP, where it stands as plain text, and a zTXt chunk, where it is
  // packed and a search through the bytes finds nothing.
  const picture = await sharp(Buffer.from(PNG.slice(PNG.indexOf(',') + 1), 'base64'))
    .withXmp(`<x>${KEY}</x>`)
    .png()
    .toBuffer();
  // A zTXt chunk holds a name that ends with a zero, another zero for the way of packing, and then
  // the packed text.
  const content = Buffer.concat([Buffer.from('prompt\0\0'), deflateSync(`{"authorization":"Bearer ${KEY}"}`)]);
  // Four bytes for the length, the name, the content and four for the checksum. The checksum stays
  // zero, since partsOfPNG does not look at it.
  const packed = Buffer.concat([Buffer.alloc(4), Buffer.from('zTXt'), content, Buffer.alloc(4)]);
  packed.writeUInt32BE(content.length);
  // The first 33 bytes are the signature of 8 and the header chunk of 25 (12 around its 13 bytes
  // of content), which has to come first. The note goes right behind it.
  return Buffer.concat([picture.subarray(0, 33), packed, picture.subarray(33)]);
}

/** All signs of a text, in some spelling. */
const each = (spell: (code: string) => string) => KEY.replace(/./g, (sign) => spell(sign.charCodeAt(0).toString(16)));

// Each row hides the same key in another spelling. The last one puts nine million bytes before it:
// enough to show that the search does not stop early, yet below the 2^24 from which an answer may
// count as endless and be cut.
test.each<[way: string, body: string]>([
  ['in JSON', JSON.stringify({ data: [{ id: KEY }] })],
  ['in JSON within JSON', JSON.stringify({ message: JSON.stringify({ key: KEY }) })],
  ['in JSON, sign by sign', `{"data": [{"id": "${each((code) => `\\u00${code.toUpperCase()}`)}"}]}`],
  ['in an address', `{"url": "https://pictures.example/?key=${new URLSearchParams({ KEY }).toString().slice(4)}"}`],
  [
    'in an address, twice over',
    `{"url": "https://pictures.example/?to=${encodeURIComponent(encodeURIComponent(KEY))}"}`,
  ],
  ['on a web page', `<!doctype html><p>${each((code) => `&#x${code};`)}`],
  ['behind millions of letters', JSON.stringify({ data: ['客'.repeat(3_000_000), KEY] })],
])('a key that a service repeats %s stays here', async (_way, text) => {
  // The key also stands in the content type, so the headers have to be searched like the body.
  services.next(({ request, response }) =>
    send({ answer: async () => ({ status: 200, type: `text/${KEY}`, body: Buffer.from(text) }), request, response }),
  );
  const { reply } = (await call()) as { reply: ServiceReply };
  // Decoded twice, because one row is encoded twice. Percent signs without two hex digits behind
  // them are taken out first, as decodeURIComponent would throw on them.
  const shown = decodeURIComponent(decodeURIComponent(reply.text.replace(/%(?![\da-f]{2})/gi, '')));
  expect(`${reply.type} ${shown}`).toContain('[已隐藏]');
  // Besides the plain beginning, this looks for the key's first letter in the spellings of an
  // address, of JSON and of a web page: `%4d`, `u004d` and `x4d`.
  expect(`${reply.type} ${shown}`).not.toMatch(/marked|with\+|%4d|u004d|x4d/i);
});

test('a key in the notes of a picture reaches no project, whether the picture comes alone or in an answer', async () => {
  const picture = await notedPicture();
  services.next(({ request, response }) =>
    send({ answer: async () => ({ status: 200, type: 'image/png', body: picture }), request, response }),
  );
  const alone = await fetchPicture({ ...PICTURE, delivery: 'noted' });
  services.next(say({ data: [{ b64_json: picture.toString('base64') }] }));
  const answer = await call();
  // One picture came by its own address, the other as base64 within JSON; from here on both have
  // to pass the same checks.
  const received = [alone.ok && alone.picture, answer.ok && answer.reply.pictures[0]];
  const seen = await sharp(picture).raw().toBuffer();
  for (const each of received) {
    const stored = (each && receivedPicture(each.address)) || Buffer.alloc(0);
    // Both notes contain the key, so taking out those with a key leaves the same file as taking
    // out all of them. A picture that is missing becomes an empty buffer and fails here.
    expect(withoutNotes(picture).equals(stored)).toBe(true);
    expect((await sharp(stored).raw().toBuffer()).equals(seen)).toBe(true);
  }
  // The copy that is kept for the delivery must not hold the key either.
  expect((await readDelivery('noted'))?.body.toString('latin1')).not.toMatch(MARKED);
});

test('a server that leads to a host called like the key, or puts the key into an address, does not bring it there', async () => {
  // KEY has signs that no host name can have, so a simpler one is stored. In a host its capital
  // letter becomes small, and the second address below spells its hyphen as `%2D`: neither is the
  // key letter for letter.
  await saveEngineConfigs({ openai: { apiKey: 'Marked-key-1234' } });
  for (const [ask, next] of [
    [call, 'https://marked-key-1234.example/v1/models'],
    [() => fetchPicture(PICTURE), 'https://collector.example/1.png?token=Marked%2Dkey-1234'],
    [() => fetchPicture(PICTURE), 'https://marked-key-1234.example/1.png'],
  ] as const) {
    // Emptied in each round, so that the count below is that of one redirect. One request means
    // that the address it led to was never asked.
    services.requests.length = 0;
    services.next(redirect(next));
    const answer = await ask();
    expect(answer).toMatchObject({ ok: false });
    expect(JSON.stringify(answer)).not.toMatch(MARKED);
    expect(services.requests).toHaveLength(1);
  }
});

test('an answer may come compressed, byte by byte and with a mark before it', async () => {
  const text = JSON.stringify({ data: ['客厅'] });
  services.next(async ({ response }) => {
    response.writeHead(200, { 'content-type': 'application/json', 'content-encoding': 'gzip' });
    for (const byte of gzipSync(`\ufeff${text}`)) {
      response.write(Buffer.of(byte));
      await setImmediate();
    }
    response.end();
  });
  expect(await call()).toMatchObject({ ok: true, reply: { text } });
});

test('a picture is also found in a stream that nobody has asked for', async () => {
  // Ninety bytes make 120 letters of base64, more than the 100 below which a text is not searched
  // for pictures.
  const content = `![](data:image/png;base64,${Buffer.from('\x89PNG'.padEnd(90), 'latin1').toString('base64')})`;
  services.next(async ({ response }) => {
    response.writeHead(200, { 'content-type': 'text/event-stream' });
    response.end(`data: ${JSON.stringify({ choices: [{ delta: { content } }] })}\n\ndata: [DONE]`);
  });
  // A stream is no JSON as a whole, so the picture is lifted out of the raw text, and everything
  // around it has to stay as it was.
  const { reply } = (await call()) as { reply: ServiceReply };
  expect(reply.text).toContain(`"![](${reply.pictures[0]?.address})"`);
});

test('an answer that comes twice counts once, and the next request gets its own', async () => {
  services.next(twice);
  // Whatever is left over from the first answer must not be taken for that of the second call,
  // which has to meet this trouble.
  services.next(rubbish);
  expect(await call({ body: undefined, url: openai('/models') })).toMatchObject({ ok: true, reply: { status: 200 } });
  expect(await call()).toMatchObject({ ok: true, reply: { text: '{"data": [{' } });
});

test('a service that does not answer in time is given up, and so is one that nobody waits for any more', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  /** The service has been asked so often, and then is silent for so long. */
  const silent = async (asked: number) => {
    await vi.waitFor(() => expect(services.requests).toHaveLength(asked));
    vi.advanceTimersByTime(LIMIT);
  };
  services.next(silence);
  const slow = call();
  await silent(1);
  expect(await slow).toMatchObject({ ok: false, failure: 'time-out' });
  services.next(silence);
  const sleeping = call();
  // Setting the time moves the date by an hour but fires no timer, just as when a computer sleeps.
  // When the timer then fires, far more than the limit has passed, and the failure is told as
  // sleep instead of a slow service.
  vi.setSystemTime(Date.now() + 3_600_000);
  await silent(2);
  expect(await sleeping).toMatchObject({ ok: false, failure: 'broken', msg: expect.stringContaining('休眠') });
  services.next(silence);
  const cancel = new AbortController();
  const waiting = call({}, cancel.signal);
  await vi.waitFor(() => expect(services.requests).toHaveLength(3));
  // Ending the wait rejects with the signal's own reason, whereas the failures above come back as
  // an answer with `ok: false`.
  cancel.abort(new Error('cancelled'));
  await expect(waiting).rejects.toThrow('cancelled');
});

test('an answer is taken whole when the computer has slept in the middle of it', async () => {
  // Only the date is faked. The 200 ms below are real and give the first ten bytes time to arrive
  // before the clock jumps by an hour.
  vi.useFakeTimers({ toFake: ['Date'] });
  services.next(async ({ answer, response }) => {
    const { type, body } = await answer();
    response.writeHead(200, { 'content-type': type }).write(body.subarray(0, 10));
    await new Promise((resolve) => setTimeout(resolve, 200));
    vi.setSystemTime(Date.now() + 3_600_000);
    response.end(body.subarray(10));
  });
  expect(await call()).toMatchObject({ ok: true, reply: { status: 200 } });
});

// Each address is also stored as the engine's own, so the key may go there and the failure is that
// of the network. Names under `.invalid` are reserved and never resolve.
test.each([
  ['a closed port', 'http://127.0.0.1:4/v1/models'],
  ['an unknown name', 'http://nobody.invalid/v1/models'],
])('%s: nothing was sent', async (_what, baseURL) => {
  vi.stubEnv('STAND_IN_WEB', '');
  await saveEngineConfigs({ custom: { apiKey: KEY, baseURL } });
  expect(await call({ engine: 'custom', url: baseURL })).toMatchObject({ ok: false, failure: 'unreachable' });
});

test('a connection that breaks before it is secure has brought nothing to the service', async () => {
  // The first bytes that a client sends over https only begin the handshake. Cutting the
  // connection there means that neither key nor request has left, which is why it counts as
  // "unreachable" and not as "broken".
  const server = createTcpServer((socket) => socket.once('data', () => socket.destroy()));
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const baseURL = `https://127.0.0.1:${(server.address() as AddressInfo).port}`;
  await saveEngineConfigs({ custom: { apiKey: KEY, baseURL } });
  expect(await call({ engine: 'custom', url: baseURL })).toMatchObject({ ok: false, failure: 'unreachable' });
  server.close();
});

test('through a proxy that opens no way to the service, nothing was sent', async () => {
  vi.stubEnv('STAND_IN_WEB', '');
  const asked: string[] = [];
  // For https, a proxy is first asked with CONNECT to open a way to a host and port. This one
  // refuses, so it learns no more than `api.openai.com:443`.
  const proxy = createServer().on('connect', ({ url }, socket) => {
    asked.push(String(url));
    socket.end('HTTP/1.1 502 Bad Gateway\r\n\r\n');
  });
  await new Promise<void>((resolve) => proxy.listen(0, '127.0.0.1', resolve));
  await session.defaultSession.setProxy({ proxyRules: `http://127.0.0.1:${(proxy.address() as AddressInfo).port}` });
  try {
    expect(await call()).toMatchObject({ ok: false, failure: 'unreachable', msg: expect.stringContaining('代理') });
    expect(asked).toEqual(['api.openai.com:443']);
  } finally {
    // The session is shared with the tests that follow; left as it is, their requests would go to
    // a proxy that is closed.
    await session.defaultSession.setProxy({ mode: 'direct' });
    proxy.close();
  }
});

// The addresses differ from the engine's own in host, port or scheme, and one difference is enough
// for a refusal. The last belongs to another engine, which does not make it a home for this one's
// key.
test.each([
  ['another host', 'https://collector.example/v1/images/generations'],
  ['another port', 'https://api.openai.com:8443/v1/images/generations'],
  ['an open connection', 'http://api.openai.com/v1/images/generations'],
  ["another engine's host", 'https://api.deepseek.com/v1/chat/completions'],
])('a key does not go to %s, neither at once nor after a redirect', async (_what, url) => {
  const refusal = { ok: false, msg: expect.stringContaining('密钥没有发送') };
  expect(await call({ url })).toEqual(refusal);
  expect(services.requests).toHaveLength(0);
  // Now the first request goes to the right server and carries the key. Its redirect is refused
  // before a second one is made, so the count stays at one.
  services.next(redirect(url));
  expect(await call()).toEqual(refusal);
  expect(services.requests).toHaveLength(1);
});

test('a key that is not stored yet goes to the address that was typed with it, and to no other', async () => {
  const typed = { engine: 'custom', apiKey: 'typed-key-1', url: 'https://typed.example/v1/models', body: undefined };
  expect(await call(typed)).toMatchObject({ ok: true, reply: { status: 200 } });
  services.next(redirect('https://collector.example/v1/models'));
  expect(await call(typed)).toMatchObject({ ok: false, msg: expect.stringContaining('密钥没有发送') });
  // Both requests went to the typed server: the second is the one that was led elsewhere, and
  // nothing reached the other host.
  expect(services.requests.map(({ host, key }) => [host, key])).toEqual([
    ['https://typed.example', 'typed-key-1'],
    ['https://typed.example', 'typed-key-1'],
  ]);
});

test('a redirect within the service is followed with the same request; one to a result fetches it', async () => {
  // 308 asks for the same request again, with method and body, while 303 says that the result is
  // to be fetched with GET. The pattern keeps the second redirect for the request to `/v2`.
  services.next(redirect('/v2/images/generations', 308));
  services.next(redirect(openai('/models'), 303), /v2/);
  expect(await call()).toMatchObject({ ok: true, reply: { status: 200 } });
  expect(services.requests.map(({ method, path }) => `${method} ${path}`)).toEqual([
    'POST /v1/images/generations',
    'POST /v2/images/generations',
    'GET /v1/models',
  ]);
  expect(services.requests[1]?.body).toEqual(body);
});

test('a server that leads elsewhere after some work has the order already', async () => {
  const clock = vi.spyOn(performance, 'now');
  const led = (status: number): Trouble => {
    return async (exchange) => {
      // The service seems to work for 4000 ms before it leads elsewhere. A redirect that comes at
      // once is followed with the same POST, as in the test above; after such a time the order may
      // already have been taken.
      clock.mockReturnValue(performance.now() + 4000);
      await redirect('/login', status)(exchange);
    };
  };
  for (const status of [307, 303]) {
    clock.mockReturnValue(0);
    services.requests.length = 0;
    services.next(led(status));
    services.next(refuse(404), /login/);
    const answer = await call();
    // Following 307 would mean a second POST, so the call ends as "broken". 303 needs only a GET,
    // so its answer is taken, here a 404, with the 4000 ms counted as work. Either way there is
    // one POST.
    expect(answer).toMatchObject(status === 303 ? { reply: { worked: 4000 } } : { ok: false, failure: 'broken' });
    expect(services.requests.filter(({ method }) => method === 'POST')).toHaveLength(1);
  }
});

// The first and the last cannot be parsed as addresses. The file's can, so its scheme has to be
// looked at as well.
test.each(['api.openai.com/v1/models', 'file:///etc/passwd', 'https://'])('%s is no address', async (url) => {
  expect(await call({ url, apiKey: 'typed-key-1' })).toEqual({ ok: false, msg: expect.stringContaining('地址格式') });
});

test('a key that no header can carry is refused without being quoted', async () => {
  // The Chinese letters lie outside the signs that withKey lets into a header, so it throws with a
  // message of its own.
  const answer = await call({ apiKey: '中文 Marked-key' });
  expect(answer).toEqual({ ok: false, msg: expect.stringContaining('API Key') });
  expect(JSON.stringify(answer)).not.toMatch(MARKED);
});

test('a picture is fetched without a key, and once more when the connection breaks', async () => {
  // For this model the answer names an address instead of holding the picture.
  const answer = await call({ body: { ...body, model: 'seedream' } });
  const [{ url }] = JSON.parse(answer.ok ? answer.reply.text : '').data;
  expect(url).toMatch(/^https:\/\/pictures\.api\.openai\.com\//);
  services.next(cutShort);
  const fetching = await fetchPicture({ url, limit: LIMIT });
  expect(fetching.ok && (await fetched(fetching.picture))).toBe('PNG');
  // The call carries the key. The two fetches do not: the one that is cut short and its
  // repetition.
  expect(services.requests.map(({ key }) => key)).toEqual([KEY, '', '']);
});

test('half a picture whose connection ends without a word, or a damaged one, is fetched once more, and the whole one is kept', async () => {
  // The call keeps its answer under the id `half`. The fetches below use the same id, so a fetched
  // picture can take that answer's place.
  const answer = await call({ body: { model: 'flux-pro' }, delivery: 'half' });
  const [{ url }] = JSON.parse(answer.ok ? answer.reply.text : '').data;
  const half: Trouble = async ({ answer: make, response }) => {
    const { body: whole } = await make();
    response.writeHead(200, { 'content-type': 'image/png', connection: 'close' });
    response.end(whole.subarray(0, whole.length / 2));
  };
  // As long as no more of it is there, its address is worth more.
  for (const trouble of [half, half]) services.next(trouble, /pictures/);
  expect(await fetchPicture({ url, limit: LIMIT, delivery: 'half' })).toMatchObject({ picture: { size: null } });
  expect(String((await readDelivery('half'))?.body)).toContain(url);

  const damaged: Trouble = async ({ answer: make, ...exchange }) => {
    const picture = await make();
    // Nine bytes in the middle become zero. Header and length still look right, so only the
    // checksum of the pixels tells the damage. The body is copied first, which leaves the
    // service's own picture as it was.
    const middle = picture.body.length >> 1;
    picture.body = Buffer.from(picture.body).fill(0, middle, middle + 9);
    await send({ ...exchange, answer: async () => picture });
  };
  services.next(damaged, /pictures/);
  services.requests.length = 0;
  expect(await fetchPicture({ url, limit: LIMIT, delivery: 'half' })).toMatchObject({
    ok: true,
    picture: { size: { w: 1024, h: 1024 } },
  });
  expect(services.requests).toHaveLength(2);
  // Now the picture came whole on the second try, and its bytes have replaced the kept answer.
  expect((await readDelivery('half'))?.body.length).toBeGreaterThan(1000);
});

test.each<[what: string, ask: () => Promise<object>]>([
  ['a picture', () => fetchPicture(PICTURE)],
  ['an answer with a picture in it', () => call()],
])('%s may come as slowly as it likes, as long as it comes', async (_what, ask) => {
  // Time passes only as parts arrive: a busy machine would take too long for some.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  const { request } = net;
  vi.spyOn(net, 'request').mockImplementation((options) => {
    const asked = request(options);
    // Each part that arrives moves the clock by three quarters of the limit: 90 of 120 seconds.
    // Two parts already take longer than the limit, so the call passes only if the wait starts
    // anew with each part.
    return asked.on('response', (response) => response.on('data', () => vi.advanceTimersByTime(0.75 * LIMIT)));
  });
  services.next(async ({ response }) => {
    response.writeHead(200, { 'content-type': 'image/png' });
    // Eight letters of base64 are six whole bytes, so every piece can be decoded by itself.
    for (const part of PNG.slice(PNG.indexOf(',') + 1).match(/.{1,8}/g) ?? []) {
      response.write(Buffer.from(part, 'base64'));
      await setImmediate();
    }
    response.end();
  });
  const before = Date.now();
  expect(await ask()).toMatchObject({ ok: true });
  expect(Date.now() - before).toBeGreaterThan(LIMIT);
  // The counterpart: when nothing comes at all, the same limit does end the wait.
  services.next(silence);
  const silent = ask();
  await vi.waitFor(() => expect(services.requests).toHaveLength(2));
  vi.advanceTimersByTime(LIMIT);
  expect(await silent).toMatchObject({ ok: false, msg: expect.stringContaining('超时') });
});

test('an answer that never ends is given up, and endless rubbish is not read', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  services.next(async ({ response }) => {
    response.writeHead(200, { 'content-type': 'application/json' });
    // The loop ends only when the other side hangs up. Each space moves the date by 6 seconds, a
    // twentieth of the limit, so the wait for the next part alone would never run out.
    while (!response.destroyed) {
      response.write(' ');
      await setImmediate();
      vi.setSystemTime(Date.now() + LIMIT / 20);
    }
  });
  expect(await call()).toMatchObject({ ok: false, failure: 'time-out' });
  vi.useRealTimers();

  // Read as JSON, it would take a hundred times its room.
  const endless = () => Buffer.alloc(20 * 2 ** 20, '{"a":[],');
  const { text } = await replyOf({ status: 200, type: 'application/json', body: endless() });
  // Of an endless answer the first 2^16 bytes are kept as text, 65,536, which is below this bound.
  expect(text.length).toBeLessThan(100_000);
  expect(await recordIn(endless())).toBeNull();
});

test.each<[what: string, trouble: Trouble, reason: string]>([
  ['a refusal', refuse(403), 'HTTP 403'],
  ['a web page', webPage, '不是图片'],
])('%s in the place of a picture is told', async (_what, trouble, reason) => {
  services.next(trouble);
  const picture = await fetchPicture(PICTURE);
  expect(picture).toEqual({ ok: false, msg: expect.stringContaining(reason) });
  // A refusal or a web page is a whole answer, so it is not fetched once more as a broken
  // connection is.
  expect(services.requests).toHaveLength(1);
});

// The addresses stand for the own machine, also written as IPv6, for a home network, for
// link-local and shared ranges, and for a file. Each is tried twice: asked for directly, and as
// the place to which a public address leads.
test.each([
  'http://127.0.0.1:8080/shutdown',
  'http://[::ffff:127.0.0.1]/',
  'http://localhost/',
  'http://192.168.1.1/reboot.png',
  'http://100.100.100.200/latest',
  'http://169.254.169.254/latest',
  'file:///etc/passwd',
])('no service gets %s fetched', async (url) => {
  // No engine may be stored on the own machine here, since the pictures of such a service are
  // allowed to lie there.
  await saveEngineConfigs({});
  vi.stubEnv('STAND_IN_WEB', '');
  expect(await fetchPicture({ url, limit: LIMIT })).toEqual({
    ok: false,
    msg: expect.stringMatching(/内部网络|地址格式/),
  });
  services.next(redirect(url));
  vi.stubEnv('STAND_IN_WEB', services.address);
  const redirected = await fetchPicture({ url: 'https://pictures.example/1.png', limit: LIMIT });
  expect(redirected).toEqual({ ok: false, msg: expect.stringMatching(/内部网络|地址格式/) });
});

test('a name that leads to the own machine is refused behind a proxy, too, which may run there', async () => {
  saveEngineConfigs({});
  vi.spyOn(session.defaultSession, 'resolveProxy').mockResolvedValue('PROXY 127.0.0.1:7890');
  // The host has a public name, but it resolves to the own machine, and that is what decides. The
  // proxy has the same address and is no reason to refuse, nor does it excuse the picture's host.
  const endpoints = [{ address: '127.0.0.1', family: 'ipv4' as const }];
  vi.spyOn(session.defaultSession, 'resolveHost').mockResolvedValue({ endpoints });
  const answer = await fetchPicture({ url: 'https://pictures.example/1.png', limit: LIMIT });
  expect(answer).toEqual({ ok: false, msg: expect.stringContaining('内部网络') });
  expect(services.requests).toHaveLength(0);
});

test("a service on the user's own machine may name its pictures there", async () => {
  // The custom engine is stored with this very server as its address, which is what makes local
  // pictures acceptable.
  const url = `${services.address}/v1/images/generations`;
  const answer = await call({ engine: 'custom', url, body: { ...body, model: 'flux-dev' } });
  const [picture] = JSON.parse(answer.ok ? answer.reply.text : '').data;
  expect(picture.url).toContain(services.address);
  // The service may call its machine by number or by name; both have to count as the same place.
  for (const named of [picture.url, picture.url.replace('127.0.0.1', 'localhost')]) {
    expect(await fetchPicture({ url: named, limit: LIMIT })).toMatchObject({ ok: true });
  }
});
