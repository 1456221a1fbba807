/*
 * Follows paid answers from the request to the disk and back, with test services and a real
 * folder. `callService` keeps an answer under its delivery id, `fetchPicture` with the same id
 * replaces it or adds to it, and `readDelivery` and `dropDelivery` hand it out and remove it. The
 * tests share the services and the folder, which is emptied before each one, so a test can count
 * the files it finds.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { removeFolder } from '../../../dev/remove-folder.js';
import { hangUp, late, refuse, webPage } from '../../../dev/services/index.js';
import { userDataPath } from '../../desktop/main/files';
import { dropDelivery, listDeliveries, noteDelivery, readDelivery } from './answer-store';
import { callService } from './service-call';
import { fetchPicture } from './service-picture';
import { openServices } from './test-services';

// Vitest lifts this above the imports, so the modules loaded there already get the replacement.
vi.mock('./pause', () => import('./test-pause'));

const KEY = 'marked-key-1';
const url = 'https://api.openai.com/v1/images/generations';
/**
 * The key is sent as the prompt too, so it stands in the body of the request as well.
 */
const body = { model: 'seedream', prompt: KEY, size: '160x100' };
const folder = userDataPath('deliveries');

const services = await openServices({ openai: { apiKey: KEY } });
beforeEach(() => removeFolder(folder));

const call = (delivery: string) => callService({ engine: 'openai', url, body, limit: 120_000, delivery });
const ids = async () => (await listDeliveries()).map(({ id, isUnderWay }) => `${id} ${isUnderWay}`);

test('an answer is kept until it is stored; the picture that it names takes its place', async () => {
  expect(await ids()).toEqual([]);
  await call('客厅/1');
  await call('客厅/2');
  expect(await ids()).toEqual(['客厅/1 false', '客厅/2 false']);
  const answer = await readDelivery('客厅/1');
  expect(answer).toMatchObject({ status: 200, type: 'application/json' });
  const [{ url: picture }] = JSON.parse(String(answer?.body)).data;

  // The refusal meets the first fetch alone. A failed fetch must leave the kept answer as it is,
  // because its address is still needed to try again.
  services.next(refuse(403), /pictures/);
  await fetchPicture({ url: picture, limit: 120_000, delivery: '客厅/1' });
  expect(await readDelivery('客厅/1')).toEqual(answer);
  await fetchPicture({ url: picture, limit: 120_000, delivery: '客厅/1' });
  const kept = await readDelivery('客厅/1');
  expect(kept?.type).toBe('image/png');
  // A PNG starts with byte 0x89, followed by these three letters.
  expect(kept?.body.toString('latin1', 1, 4)).toBe('PNG');

  await dropDelivery('客厅/1');
  expect(await ids()).toEqual(['客厅/2 false']);
  expect(await readDelivery('客厅/1')).toBeNull();
});

test('pictures that one answer names are kept beside it, and are there when the service has them no more', async () => {
  await call('客厅');
  const answer = await readDelivery('客厅');
  const [{ url: picture }] = JSON.parse(String(answer?.body)).data;
  const fetch = (named: string) => fetchPicture({ url: named, limit: 120_000, delivery: '客厅', isOneOfMany: true });
  // Two fetches of one picture at the same time must not spoil each other's file.
  expect(await Promise.all([fetch(picture), fetch(picture)])).toMatchObject([{ ok: true }, { ok: true }]);
  services.next(refuse(403), /pictures/);
  // Succeeds although a refusal is waiting, so the picture comes from the disk without a request.
  // The refusal is used up by the next line, whose address differs and has nothing kept.
  expect(await fetch(picture)).toMatchObject({ ok: true, picture: { size: { w: 160, h: 100 } } });
  expect(await fetch(`${picture}?other`)).toMatchObject({ ok: false });
  expect([await ids(), await readDelivery('客厅')]).toEqual([['客厅 false'], answer]);
  await dropDelivery('客厅');
  expect(readdirSync(folder)).toEqual([]);
});

test('a page that starts anew can wait for what is still under way', async () => {
  services.next(late(300));
  // Not awaited, so that the delivery can be seen under way. `readDelivery` then waits for the
  // answer instead of returning null.
  const answering = call('late');
  expect(await ids()).toEqual(['late true']);
  expect(await readDelivery('late')).toMatchObject({ status: 200 });
  expect(await ids()).toEqual(['late false']);
  await answering;
});

test('what is noted before the request is found with the answer, and also when none has come', async () => {
  await noteDelivery({ id: '客厅', note: '机位 1', isUnsent: true });
  await noteDelivery({ id: '主卧', note: '机位 2', isUnsent: true });
  services.next(late(200));
  const answering = call('客厅');
  // 客厅 was noted first but is listed second once its request has begun. It keeps its note, though
  // the call passes none.
  expect(await listDeliveries()).toMatchObject([
    { id: '主卧', note: '机位 2', isUnderWay: false },
    { id: '客厅', note: '机位 1', isUnderWay: true },
  ]);
  await answering;
  expect(await listDeliveries()).toMatchObject([
    { id: '主卧', isUnsent: true },
    { id: '客厅', note: '机位 1', isUnderWay: false, isUnsent: false },
  ]);
  await dropDelivery('客厅');
  await dropDelivery('主卧');
  expect(readdirSync(folder)).toEqual([]);
});

test('a refusal is not kept, and no key is', async () => {
  services.next(refuse(402));
  await call('refused');
  services.next(webPage);
  await call('a page that quotes the key');
  expect(await ids()).toEqual(['a page that quotes the key false']);
  // Reads the file itself, since the key must be gone from the disk and not just from what
  // `readDelivery` returns.
  expect(readFileSync(`${folder}/${readdirSync(folder)[0]}`, 'utf8')).toMatch(/Welcome.*已隐藏/);
});

test('the answer to an earlier request is not taken for that of one which has brought none', async () => {
  services.next(webPage);
  await call('客厅');
  // The same id is used again and the connection breaks. Were the earlier page still there, it
  // would pass for the answer to the second request.
  services.next(hangUp);
  await call('客厅');
  expect(await readDelivery('客厅')).toBeNull();
});

test('an answer for which the disk had no room is kept later, whoever has read it by then', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const timer = vi.spyOn(globalThis, 'setTimeout');
  onTestFinished(() => [warn, timer].forEach((spy) => void spy.mockRestore()));
  // A plain file where the folder belongs makes the writing fail.
  writeFileSync(folder, 'in the way');
  // With `b64_json` the picture lies in the answer itself, which makes it large. Its bytes must
  // still be complete for the second attempt, after the caller has read them.
  const large = { ...body, size: '4000x4000', response_format: 'b64_json' };
  await callService({ engine: 'openai', url, body: large, limit: 120_000, delivery: '客厅' });
  rmSync(folder);
  // Takes the callback that was set for ten seconds later and runs it at once. The writing goes on
  // after it returns, hence the poll.
  const [tryAgain] = timer.mock.calls.find(([, milliseconds]) => milliseconds === 10_000) ?? [];
  tryAgain?.();
  await expect.poll(ids).toEqual(['客厅 false']);
  const { body: kept } = (await readDelivery('客厅')) ?? {};
  expect(String(kept)).toMatch(/^\{.*"b64_json":"iVBOR.*\}$/);
});

test('what is damaged or half written is no delivery; what cannot be written still arrives', async () => {
  await call('whole');
  writeFileSync(`${folder}/${readdirSync(folder)[0]}.tmp`, '{"id":"half","at":1}\n');
  writeFileSync(`${folder}/damaged`, '{"id":');
  expect(await ids()).toEqual(['whole false']);
  expect(await readDelivery('unknown')).toBeNull();

  // What another program holds is not called missing: it would be forgotten, and paid for again.
  const [whole = ''] = readdirSync(folder).filter((name) => !name.includes('.') && name !== 'damaged');
  rmSync(`${folder}/${whole}`);
  // A folder under the file's name exists but cannot be read as a file, so reading fails with
  // EISDIR, where an unknown id gives null.
  mkdirSync(`${folder}/${whole}`);
  await expect(readDelivery('whole')).rejects.toThrow('EISDIR');

  rmSync(folder, { recursive: true });
  writeFileSync(folder, 'in the way');
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  // The service has done its work by now, so a failed write costs a warning and not the answer.
  expect(await call('lost')).toMatchObject({ ok: true });
  expect(warn).toHaveBeenCalled();
  rmSync(folder);
  mkdirSync(folder);
});
