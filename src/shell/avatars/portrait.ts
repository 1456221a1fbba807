import { AVATAR_ACCESSORIES, AVATAR_EYES, AVATAR_MOUTHS } from './portrait-faces';
import { AVATAR_HAIR } from './portrait-hair';
import { AVATAR_INK, AVATAR_PAPER } from './portrait-ink';
import { AVATAR_OUTFITS } from './portrait-outfits';

/** Who is drawn: one key of each table of parts. */
export interface PortraitOptions {
  hair: keyof typeof AVATAR_HAIR;
  eyes: keyof typeof AVATAR_EYES;
  mouth: keyof typeof AVATAR_MOUTHS;
  outfit: keyof typeof AVATAR_OUTFITS;
  accessory: keyof typeof AVATAR_ACCESSORIES;
}

/**
 * The elements of a portrait inside a view box of 72 × 72, from the back to the front. Every part is drawn for this
 * one head: the face around (36, 28), the eyes at (31, 29) and (41, 29), the neck down to 49, the shoulders from 51.
 * An unknown key gives the plainest part, so that a portrait is always whole.
 */
export function portraitAvatarArt({ hair, eyes, mouth, outfit, accessory }: PortraitOptions): string {
  const { back, front } = AVATAR_HAIR[hair] ?? AVATAR_HAIR.short;
  const skin = `fill="${AVATAR_PAPER}" stroke="${AVATAR_INK}"`;
  return [
    `<rect width="72" height="72" fill="${AVATAR_PAPER}"/>`,
    back,
    AVATAR_OUTFITS[outfit] ?? AVATAR_OUTFITS.solid,
    `<rect x="32" y="40" width="8" height="9" ${skin} stroke-width="2.2"/>`,
    `<circle cx="23" cy="30" r="2.5" ${skin} stroke-width="1.8"/>`,
    `<circle cx="49" cy="30" r="2.5" ${skin} stroke-width="1.8"/>`,
    `<ellipse cx="36" cy="28" rx="13" ry="14" ${skin} stroke-width="2.2"/>`,
    front,
    AVATAR_EYES[eyes] ?? AVATAR_EYES.calm,
    AVATAR_ACCESSORIES[accessory] ?? '',
    AVATAR_MOUTHS[mouth] ?? AVATAR_MOUTHS.smile,
  ].join('');
}
