import settings from '../contract/service-settings.json';
import { remembered } from '../shell/remember';
import { PROVIDERS } from './registry/engines';

/** Where an engine's path stands below which it has last made a picture, such as "/v1". */
export const URL_PATH_PREFIX = 'vd_urlpath_';

/** Behind such an address, no other version of the API is looked for. */
const VERSIONED = /\/v\d+(?:beta)?(?:\/openai)?$/i;

/** Whether it is an address of 火山方舟 itself, and not of somebody who sells its models. */
export function isArk(baseURL: string): boolean {
  return /\.(volces|bytepluses)\.com$/i.test(URL.parse(baseURL)?.hostname ?? '');
}

/**
 * A model's name as it tells of its family. 火山方舟 lets its users have endpoints of their own, whose ids say nothing; of
 * those that draw, all are Seedream's.
 */
export function tellingName(model: string, baseURL: string): string {
  return isArk(baseURL) && model.startsWith('ep-') ? `seedream ${model}` : model;
}

/** The addresses below which an engine's API may lie, the likeliest first. */
export function urlCandidates(engine: string, baseURL: string): string[] {
  const base = withoutSlash(baseURL);
  // What was remembered there is another address's.
  if (VERSIONED.test(base)) return [base];
  const path = remembered(URL_PATH_PREFIX + engine) ?? '';
  const likeliest = path && !base.endsWith(path) ? [base + path] : [];
  return [...new Set([...likeliest, `${base}/v1`, base])];
}

/**
 * The addresses below which an engine's API may lie, with the relay's second line in between; that is only asked when the
 * first could not be reached.
 */
export function candidatesWithMirror(engine: string, baseURL: string): string[] {
  const mirrors = mirrorCandidates(engine, baseURL);
  const candidates = urlCandidates(engine, baseURL);
  const rounds = Math.max(candidates.length, mirrors.length);
  return Array.from({ length: rounds }, (_, round) => [candidates[round], mirrors[round]])
    .flat()
    .filter((candidate) => candidate !== undefined);
}

/** The relay's second line, which takes the same key. Only who uses the relay's usual address is led there. */
function mirrorCandidates(engine: string, baseURL: string): string[] {
  const root = withoutSlash(settings.relay.secondLine);
  const usual = withoutProtocol(PROVIDERS.dazevi.baseURL);
  if (!root || !usual || engine !== 'dazevi' || !withoutProtocol(baseURL).startsWith(usual)) return [];
  return [`${root}/v1`, root];
}

export function isMirrorUrl(url: string): boolean {
  const root = withoutSlash(settings.relay.secondLine);
  return root !== '' && `${url}/`.startsWith(`${root}/`);
}

export function withoutSlash(address: string): string {
  return address.replace(/\/+$/, '');
}

function withoutProtocol(address: string): string {
  return withoutSlash(address)
    .replace(/^https?:\/\//i, '')
    .toLowerCase();
}
