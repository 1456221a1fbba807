import { AVATAR_INK, AVATAR_PAPER, ink, line } from './portrait-ink';

// The cloth goes on below the picture's edge, so that no line closes it there.
const LEFT = 'M15 75V70C15.2 60.6 21.4 55.4 30 51';
const RIGHT = 'L42 51C50.6 55.4 56.8 60.6 57 70V75';

// A dark jumper has a high collar. Its paper rim parts it from dark hair behind it.
const jumper = `<path fill="${AVATAR_INK}" stroke="${AVATAR_PAPER}" stroke-width="2.4" paint-order="stroke" d="M15 75V70C15.2 61.4 19.6 57 26.6 54.6C29 53.6 30.5 52 31.2 49H40.8C41.5 52 43 53.6 45.4 54.6C52.4 57 56.8 61.4 57 70V75Z"/>`;
const cloth = `<path fill="${AVATAR_PAPER}" d="${LEFT}${RIGHT}Z"/>`;

export const AVATAR_OUTFITS = {
  solid: jumper,
  // A dark collar shows in its neckline.
  shirt: cloth + ink('M30 51L36 60L42 51L41 49H31Z') + line(`${LEFT}L36 60${RIGHT}`, 2.4),
  stripe:
    cloth +
    `<clipPath id="shoulders"><path d="${LEFT}${RIGHT}Z"/></clipPath>` +
    `<path clip-path="url(#shoulders)" stroke="${AVATAR_INK}" stroke-width="4" stroke-linecap="square" d="M19 74L31 50M31 74L43 50M43 74L55 50"/>` +
    line(`${LEFT}${RIGHT}`, 2.4),
  collar: jumper + line('M30 51L36 59L42 51', 2.5, AVATAR_PAPER),
};
