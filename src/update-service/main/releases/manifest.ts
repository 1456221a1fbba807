import { asRecord, asText, isRecord } from '../../../contract/plain';
import type { UpdateHighlight, UpdateManifest } from '../../../contract/updates';
import { isChannel, parseVersion } from './versions';

const MOST_NOTES = 20;
const MOST_HIGHLIGHTS = 8;

/** What an update server has answered, as far as it can be used. */
type ReadManifest = { ok: true; manifest: UpdateManifest } | { ok: false; error: string };

/** `allowInsecure` is for servers of a developer's own computer. */
export function validateManifest(raw: unknown, { allowInsecure = false } = {}): ReadManifest {
  if (!isRecord(raw)) return refused('清单不是对象');
  const { version, channel, url, sha256, size, notes, highlights } = raw;
  const isAddress = (value: unknown): value is string => validateImageUrl(value, allowInsecure);
  if (typeof version !== 'string' || !parseVersion(version)) return refused('清单缺少合法的 version');
  if (!isChannel(channel)) return refused('清单 channel 非法');
  if (!isAddress(url)) return refused('清单下载地址必须是 https');
  if (typeof sha256 !== 'string' || !/^[0-9a-f]{64}$/i.test(sha256)) return refused('清单 sha256 非法');
  if (!Number.isInteger(size) || Number(size) <= 0) return refused('清单 size 非法');
  if (!isOptionalList(notes)) return refused('清单 notes 必须是数组');
  if (!isOptionalList(highlights)) return refused('清单 highlights 必须是数组');
  const manifest = {
    version: version.trim(),
    channel,
    url,
    sha256: sha256.toLowerCase(),
    size: Number(size),
    notes: (notes ?? []).slice(0, MOST_NOTES).map(noteText),
    highlights: (highlights ?? []).slice(0, MOST_HIGHLIGHTS).map((entry, place) => highlight(entry, place, isAddress)),
    banner: isAddress(raw.banner) ? raw.banner : '',
    manualUrl: validateImageUrl(raw.manualUrl, false) ? raw.manualUrl : '',
    releaseDate: asText(raw.releaseDate),
    minVersion: parseVersion(raw.minVersion) ? String(raw.minVersion).trim() : '',
    force: raw.force === true,
  };
  return { ok: true, manifest };
}

/** Whether a manifest may lead there: what comes on any other way can have been changed by whoever passes it on. */
export function validateImageUrl(value: unknown, allowInsecure: boolean): value is string {
  if (typeof value !== 'string') return false;
  return /^https:\/\//i.test(value) || (allowInsecure && /^http:\/\/(127\.0\.0\.1|localhost)(:\d+)?\//i.test(value));
}

function refused(error: string): ReadManifest {
  return { ok: false, error };
}

function isOptionalList(value: unknown): value is unknown[] | null | undefined {
  return value === undefined || value === null || Array.isArray(value);
}

function noteText(note: unknown): string {
  return typeof note === 'object' ? JSON.stringify(note) : String(note);
}

function highlight(entry: unknown, place: number, isAddress: (value: unknown) => value is string): UpdateHighlight {
  const { title, text, image } = asRecord(entry);
  return {
    title: asText(title).trim().slice(0, 40) || `更新 ${place + 1}`,
    text: asText(text).trim().slice(0, 160),
    image: isAddress(image) ? image : '',
  };
}
