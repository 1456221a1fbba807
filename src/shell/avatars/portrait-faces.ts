/*
 * Holds the SVG markup for eyes, mouths and accessories, keyed by the words that a portrait's
 * options use. The strings are built once, at load, and share one coordinate field with the face's
 * middle at x 36, so pieces from different tables fit together.
 */
import { AVATAR_INK, AVATAR_PAPER, dot, ink, line } from './portrait-ink';

/** With a light rim, so that it shows on dark hair, too. */
const earring = (x: number) =>
  `<circle cx="${x}" cy="34" r="2.3" fill="${AVATAR_INK}" stroke="${AVATAR_PAPER}" stroke-width="1"/>`;

/**
 * The eyes are centred 5 units either side of the middle, at 31 and 41. The lenses of `glasses`
 * use the same centres and must move along with them.
 */
export const AVATAR_EYES = {
  calm: dot(31, 29, 1.7) + dot(41, 29, 1.7),
  happy: line('M28.3 29.8Q31 26.2 33.7 29.8M38.3 29.8Q41 26.2 43.7 29.8', 2),
  serious: line('M29.2 28.4H32.8M39.2 28.4H42.8M28.6 24.6Q30.8 23.3 33.3 24.8M43.4 24.6Q41.2 23.3 38.7 24.8', 1.8),
  closed: line('M28.4 28.2Q31 31.2 33.6 28.2M38.4 28.2Q41 31.2 43.6 28.2', 1.8),
};

export const AVATAR_MOUTHS = {
  smile: line('M31 35Q36 40 41 35', 2),
  slight: line('M32 36Q36 38.6 40 36', 2),
  neutral: line('M32 36H40', 2),
  open: `<ellipse cx="36" cy="36" rx="4" ry="2.8" fill="${AVATAR_INK}"/>${line('M34 34.9H38', 1.2, AVATAR_PAPER)}`,
};

/**
 * Later SVG shapes cover earlier ones, so the beard's light line has to come before its dark
 * shape.
 */
export const AVATAR_ACCESSORIES = {
  none: '',
  glasses: `<g fill="none" stroke="${AVATAR_INK}" stroke-width="1.8"><circle cx="31" cy="29" r="5"/><circle cx="41" cy="29" r="5"/><path d="M26 29H23.6M46 29H48.4"/></g>`,
  earrings: earring(22) + earring(50),
  // The light line below parts it from a dark collar.
  beard:
    line('M29 43.6C30.8 46 33 47 36 47S41.2 46 43 43.6', 4.8, AVATAR_PAPER) +
    `<path fill="${AVATAR_INK}" stroke="${AVATAR_INK}" stroke-width="2.4" stroke-linejoin="round" d="M24.2 33.6C26 38.6 29 47 36 47S46 38.6 47.8 33.6C45.6 37 43.6 41.4 36 41.4S26.4 37 24.2 33.6Z"/>`,
  mustache: ink(
    'M36 32.7C35.2 31.3 32.6 31 31.2 32.3C30.5 32.9 29.8 33.1 29 33C30.2 34.5 34.4 34.8 36 33.6C37.6 34.8 41.8 34.5 43 33C42.2 33.1 41.5 32.9 40.8 32.3C39.4 31 36.8 31.3 36 32.7Z',
  ),
  wrinkles: line(
    'M29 21.4Q30.6 20.8 32.4 21.2M39.6 21.2Q41.4 20.8 43 21.4M29.4 33Q28 34.6 28.8 36.6M42.6 33Q44 34.6 43.2 36.6',
    1.2,
  ),
};
