/** The only two colours of the portraits: lines and dark shapes, and everything light. */
export const AVATAR_INK = '#17191a';
export const AVATAR_PAPER = '#f1efeb';

/** A dark shape. */
export const ink = (outline: string) => `<path fill="${AVATAR_INK}" d="${outline}"/>`;

/** A round-ended line, dark unless it lies on a dark shape. */
export const line = (course: string, width: number, colour = AVATAR_INK) =>
  `<path fill="none" stroke="${colour}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round" d="${course}"/>`;

export const dot = (x: number, y: number, radius: number) =>
  `<circle cx="${x}" cy="${y}" r="${radius}" fill="${AVATAR_INK}"/>`;
