import { setTimeout as pause } from 'node:timers/promises';

/** @typedef {{ status: number, type: string, body: Buffer }} Answer */
/** @typedef {(exchange: { answer: () => Promise<Answer>, request: import('./request.js').SeenRequest, response: import('node:http').ServerResponse }) => Promise<void>} Trouble */

/** The sound way. @type {Trouble} */
export async function send({ answer, response }) {
  const { status, type, body } = await answer();
  response.writeHead(status, { 'content-type': type, 'content-length': body.length }).end(body);
}

/** @param {number} milliseconds @returns {Trouble} */
export const late = (milliseconds) => async (exchange) => {
  await pause(milliseconds);
  await send(exchange);
};

/** Answers this record. @param {unknown} record @returns {Trouble} */
export const say =
  (record) =>
  ({ request, response }) =>
    send({ answer: async () => json(record), request, response });

/** Refuses, and quotes the key, as careless services do. @param {number} status @param {string} [message] @returns {Trouble} */
export const refuse =
  (status, message = 'Refused') =>
  ({ request, response }) => {
    const said = { message: `${message} (key: ${request.key})` };
    return send({ answer: async () => json({ ...said, error: said }, status), request, response });
  };

/** A page in the place of an answer, as from a portal or a wrong address. @type {Trouble} */
export const webPage = ({ request, response }) =>
  send({
    answer: async () => ({
      status: 200,
      type: 'text/html; charset=utf-8',
      body: Buffer.from(`<!doctype html><title>Welcome</title><p>${request.key}`),
    }),
    request,
    response,
  });

/** @type {Trouble} */
export const rubbish = ({ request, response }) =>
  send({
    answer: async () => ({ status: 200, type: 'application/json', body: Buffer.from('{"data": [{') }),
    request,
    response,
  });

/** The connection breaks in the middle of the answer. @type {Trouble} */
export const cutShort = async ({ answer, response }) => {
  const { status, type, body } = await answer();
  response.writeHead(status, { 'content-type': type, 'content-length': body.length });
  response.write(body.subarray(0, body.length / 2), () => response.destroy());
};

/** The connection breaks when the request has been read. @type {Trouble} */
export const hangUp = async ({ response }) => {
  response.destroy();
};

/** Never answers. @type {Trouble} */
export const silence = async () => {};

/** Sends the whole answer once more behind itself. @type {Trouble} */
export const twice = async ({ answer, response }) => {
  const { status, type, body } = await answer();
  const head = `HTTP/1.1 ${status} OK\r\ncontent-type: ${type}\r\ncontent-length: ${body.length}\r\n\r\n`;
  const whole = Buffer.concat([Buffer.from(head), body]);
  response.socket?.write(Buffer.concat([whole, whole]));
};

/** Sends the asker on to another address. @param {string} address @param {number} [status] @returns {Trouble} */
export const redirect =
  (address, status = 307) =>
  async ({ response }) => {
    response.writeHead(status, { location: address }).end();
  };

/** @param {unknown} record @param {number} [status] @returns {Answer} */
export function json(record, status = 200) {
  return { status, type: 'application/json; charset=utf-8', body: Buffer.from(JSON.stringify(record)) };
}
