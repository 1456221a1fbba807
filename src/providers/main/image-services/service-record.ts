import { isRecord } from '../../../contract/plain';
import { NoAnswer } from '../../../shell/main/network/no-answer';
import { workOnAnswer } from '../answer-threads';
import type { Answer } from '../exchange';

/** A service has answered that it does not do what it was asked. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
    /** By what the service calls its reason, where it does so. */
    readonly code = '',
  ) {
    super(message);
  }
}

/** What a service has answered, field by field. */
export type ServiceRecord = Record<string, unknown>;

/** So many letters of an answer say what kind it is. */
const LONGEST_PAGE = 10_000;

/** How a service tells of its failures. */
interface Dialect {
  /** What the user is told that has answered, such as "302.AI". */
  name: string;
  /** The fields that can say what is wrong, the most telling first. */
  details: string[];
  /** The most letters of it that are shown. */
  most: number;
  /** For a service that also refuses with a `code` in a sound answer: what its code is called, and which ones are fine. */
  codes?: { name: string; fine: string[] };
}

/** The record that a service has answered; an empty one for anything else. Fails with the service's own words. */
export async function readRecord(
  { status, body }: Answer,
  { name, details, most, codes }: Dialect,
): Promise<ServiceRecord> {
  const text = body.toString('utf8', 0, LONGEST_PAGE);
  const record = (await recordIn(body)) ?? {};
  if (status >= 200 && status < 300) {
    const code = firstText(record, 'code');
    if (!codes || !code || codes.fine.includes(code)) return record;
    throw new Refusal(status, (firstText(record, 'message', 'msg') || codes.name + code).slice(0, most), code);
  }
  const said = details.map((field) => textOf(record[field])).find(Boolean);
  // A page for people says nothing in few words.
  const detail = said ?? (/^\s*<(?:!doctype|html)/i.test(text) ? '对方返回的是网页，不是接口数据' : text);
  throw new Refusal(status, `${name} 返回 HTTP ${status}：${detail.slice(0, most)}`, firstText(record, 'code'));
}

/** Why a service has not taken on what it was given, though its answer is sound: some refusals come so, which say why. */
export function notTaken(answer: ServiceRecord, { name, details, most }: Dialect, otherwise: string): Error {
  const reason = firstText(answer, ...details).slice(0, most);
  if (!reason) return new NoAnswer('broken', otherwise);
  return new Refusal(200, `${name} 返回错误：${reason}`, firstText(answer, 'code'));
}

/** The first of the fields that says something. */
export function firstText(record: ServiceRecord, ...fields: string[]): string {
  return fields.map((field) => textOf(record[field])).find(Boolean) ?? '';
}

/** A body read as JSON; null for one that is no record. */
export function recordIn(body: Buffer): Promise<ServiceRecord | null> {
  return workOnAnswer('parse', body);
}

/** Some services put a record with a message where others have the message. */
function textOf(value: unknown): string {
  if (value === undefined || value === null) return '';
  if (isRecord(value)) return textOf(value.message) || JSON.stringify(value);
  return String(value);
}
