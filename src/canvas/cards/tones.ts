import { followTheme } from '../../shell/theme';
import { cssVar } from '../stage/theme-colors';

/** A colour of the theme by its name, with the light theme's value for a page without one. */
const TONES = {
  panel: '#ffffff',
  raised: '#f0ede9',
  line: '#e4e0da',
  text: '#2b2926',
  sub: '#7a756e',
  faint: '#a8a29a',
  accent: '#2b2926',
  'accent-ink': '#f6f4f1',
  danger: '#b3502f',
  warn: '#d7a55b',
} as const;

/** A colour of the theme, or any other. */
export type Tone = keyof typeof TONES | `#${string}` | `rgba(${string})`;

/** Asked for with each text that is drawn; the page takes its time to answer. */
const known = new Map<Tone, string>();

followTheme(() => known.clear());

export function colorOf(tone: Tone): string {
  const color = known.get(tone) ?? (isNamed(tone) ? cssVar(`--${tone}`, TONES[tone]) : tone);
  known.set(tone, color);
  return color;
}

function isNamed(tone: Tone): tone is keyof typeof TONES {
  return tone in TONES;
}
