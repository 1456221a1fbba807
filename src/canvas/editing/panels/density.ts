import type { OpenPanel } from './open-panels';

/** How closely a panel's rows stand; the styles say what each means. */
type Density = 'spacious' | 'normal' | 'compact' | 'dense';

/** The part of a panel that is scrolled, and all that it holds. */
interface Track {
  panel: HTMLElement;
  body: HTMLElement;
  rows: HTMLElement;
}

/** A body that is filled less than this has room to spare. */
const ROOMY = 0.8;

/** How high everything was when a panel was fitted last. */
const fitted = new WeakMap<HTMLElement, string>();

/**
 * Sets the rows of these panels so close that all of them fit in, as far as they can be read. The page is measured once
 * for each step, not for each panel, and before the user sees any of it.
 */
export function fitDensity(panels: readonly OpenPanel[]): void {
  const tracks = panels.flatMap(trackOf).filter((track) => fitted.get(track.panel) !== heights(track));
  set(tracks, 'normal');
  const full = tracks.filter(overflows);
  const roomy = tracks.filter(({ body, rows }) => rows.offsetHeight < ROOMY * body.clientHeight);
  set(roomy, 'spacious');
  set(full, 'compact');
  set(full.filter(overflows), 'dense');
  for (const track of tracks) fitted.set(track.panel, heights(track));
}

function trackOf({ element: panel }: OpenPanel): Track[] {
  const body = panel.querySelector<HTMLElement>('.ni-body');
  const rows = body?.querySelector<HTMLElement>('.ni-rows');
  return body && rows ? [{ panel, body, rows }] : [];
}

function set(tracks: readonly Track[], density: Density): void {
  for (const { panel } of tracks) panel.dataset.density = density;
}

function overflows({ body, rows }: Track): boolean {
  return rows.offsetHeight > body.clientHeight + 1;
}

function heights({ body, rows }: Track): string {
  return `${rows.offsetHeight} ${body.clientHeight}`;
}
