import type { Call } from './call';

/**
 * - `idle`: nothing is on offer;
 * - `available`: a newer version is; its installer is still to come;
 * - `ready`: that one lies on the disk;
 * - `installing`: it is being started, and the application ends;
 * - `error`: a download or an installation has failed.
 */
export type UpdatePhase = 'idle' | 'checking' | 'available' | 'downloading' | 'ready' | 'installing' | 'error';

/** One thing that is new in a version. Its picture is an address, or empty. */
export interface UpdateHighlight {
  title: string;
  text: string;
  image: string;
}

/** What the update server says of a version. Texts that it does not give are empty. */
export interface UpdateManifest {
  version: string;
  channel: 'beta' | 'stable';
  /** Where the installer lies. */
  url: string;
  /** The installer's digest, in small hexadecimal letters. */
  sha256: string;
  /** The installer's size in bytes. */
  size: number;
  notes: string[];
  highlights: UpdateHighlight[];
  banner: string;
  /** A page from which the user can fetch the installer. */
  manualUrl: string;
  releaseDate: string;
  /** For any older version, the update is not optional. */
  minVersion: string;
  /** It is offered also to those who have skipped it. */
  force: boolean;
}

/** How far the application is with its next version. */
export interface UpdateSnapshot {
  phase: UpdatePhase;
  /** Why it went no further. */
  error: string;
  /** The user has asked for what has failed, or has to install by hand. */
  manualError: boolean;
  release: UpdateManifest | null;
  progress: { received: number; total: number; percent: number };
  lastCheck: number;
  skippedVersion: string;
  lastInstallError: string;
  failedInstallVersion: string;
  downloadedVersion: string;
  currentVersion: string;
  channel: UpdateManifest['channel'];
  packaged: boolean;
}

export type UpdateAnswer = { ok: true; state: UpdateSnapshot } | { ok: false; error: string; state: UpdateSnapshot };

export interface UpdateRequests {
  'update:state': Call<undefined, UpdateAnswer>;
  'update:check': Call<{ manual?: boolean }, UpdateAnswer>;
  /** Answers once the download has ended, in whatever way. */
  'update:download': Call<undefined, UpdateAnswer>;
  'update:cancel': Call<undefined, UpdateAnswer>;
  /** The application ends soon after the answer when the phase is `installing` then. */
  'update:install': Call<undefined, UpdateAnswer>;
  'update:skip': Call<undefined, UpdateAnswer>;
  /** Opens where the installer lies, or with `manual` the page for the user. */
  'update:openPage': Call<{ manual?: boolean }, UpdateAnswer>;
}

/** The first folder of the addresses at which the page finds a version's pictures: `<folder>/<address on the web>`. */
export const RELEASE_PICTURES = 'release-pictures';
