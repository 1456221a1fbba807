const DIGITS = '0123456789abcdefghijklmnopqrstuvwxyz';

/** Random digits and lower-case letters, exactly `length` of them. */
export function randomBase36(length: number): string {
  let text = '';
  for (let i = 0; i < length; i++) text += DIGITS[Math.floor(Math.random() * 36)];
  return text;
}
