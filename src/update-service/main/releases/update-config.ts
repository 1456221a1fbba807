import { asRecord } from '../../../contract/plain';
import { type Channel, isChannel } from './versions';

/** The least and the usual time, in milliseconds, before the first check, and from one to the next. */
const DELAY = { least: 1000, usual: 8000 };
const INTERVAL = { least: 600_000, usual: 21_600_000 };
/** A timer that is set to more runs at once. */
const LONGEST = 2 ** 31 - 1;

/** Where new versions are looked for, and how often. */
interface UpdateConfig {
  /** The first one decides; the others are heard when it fails. */
  manifestUrls: string[];
  /** Other places of an installer, with `{url}` for its address and `{version}` for its version. */
  assetMirrors: string[];
  channel: Channel;
  /** Whether the application looks by itself. */
  enabled: boolean;
  checkDelayMs: number;
  checkIntervalMs: number;
}

/** `primary` takes the place of the first source. */
export function updateConfig(stored: unknown, primary = ''): UpdateConfig {
  const { manifestUrl, manifestUrls, assetMirrors, channel, enabled, checkDelayMs, checkIntervalMs } = asRecord(stored);
  const sources = [primary || manifestUrl, ...textsOf(manifestUrls)];
  return {
    manifestUrls: [...new Set(textsOf(sources).map((source) => source.trim()))].filter(Boolean),
    assetMirrors: textsOf(assetMirrors).filter((template) => /\{(url|version)\}/.test(template)),
    channel: isChannel(channel) ? channel : 'beta',
    enabled: enabled !== false,
    checkDelayMs: timeOf(checkDelayMs, DELAY),
    checkIntervalMs: timeOf(checkIntervalMs, INTERVAL),
  };
}

function timeOf(value: unknown, { least, usual }: typeof DELAY): number {
  return Math.min(LONGEST, Math.max(least, Number.isInteger(value) ? Number(value) : usual));
}

function textsOf(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((entry) => typeof entry === 'string') : [];
}
