/** Three numbers, and what stands behind the hyphen of one that comes before its release: 0.4.30-beta.1. */
interface Version {
  core: number[];
  /** Split at its points; empty for a release. */
  pre: string[];
}

export type Channel = 'beta' | 'stable';

const VALID_CHANNELS: readonly unknown[] = ['beta', 'stable'] satisfies Channel[];

/** What a text says as a version; null when it is none. */
export function parseVersion(input: unknown): Version | null {
  const [, major, minor, patch, pre] =
    /^(\d+)\.(\d+)\.(\d+)(?:-([A-Za-z0-9][A-Za-z0-9.-]*))?$/.exec(String(input ?? '').trim()) ?? [];
  if (major === undefined) return null;
  return { core: [major, minor, patch].map(Number), pre: pre?.split('.') ?? [] };
}

/** -1 when `a` comes before `b`, 1 when after. What is no version is not compared: 0. */
export function compareVersions(a: string, b: string): -1 | 0 | 1 {
  const [one, other] = [parseVersion(a), parseVersion(b)];
  if (!one || !other) return 0;
  const byCore = one.core.map((number, place) => number - (other.core[place] ?? 0)).find((difference) => difference);
  return Math.sign(byCore ?? comparePre(one.pre, other.pre)) as -1 | 0 | 1;
}

/** Whether a user who has chosen the one channel is offered what is released in the other. */
export function channelAccepts(own: Channel, released: Channel): boolean {
  return own !== 'stable' || released === 'stable';
}

export function isChannel(value: unknown): value is Channel {
  return VALID_CHANNELS.includes(value);
}

/** The release itself comes after all that has led to it. */
function comparePre(a: string[], b: string[]): number {
  if (a.length === 0 || b.length === 0) return b.length - a.length;
  const place = a.findIndex((segment, index) => segment !== b[index]);
  const [one, other] = [a[place], b[place]];
  if (one === undefined) return a.length - b.length;
  return other === undefined ? 1 : comparePreSegment(one, other);
}

/** Numbers come before words, and count as numbers. */
function comparePreSegment(a: string, b: string): number {
  const [one, other] = [a, b].map((segment) => (/^\d+$/.test(segment) ? Number(segment) : null));
  if (typeof one === 'number' && typeof other === 'number') return one - other;
  if (one !== other) return one === null ? 1 : -1;
  return a < b ? -1 : 1;
}
