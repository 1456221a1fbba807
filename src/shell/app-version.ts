import { requestSync } from '../desktop/seam';

let version: string | undefined;

/** The application's version, asked once. */
export function appVersion(): string {
  version ??= requestSync('app:version');
  return version;
}
