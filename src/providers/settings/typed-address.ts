/**
 * An address as its user means it. Chats and Chinese keyboards put wide signs into it, and blanks beside them, which look
 * like what belongs there, or like nothing.
 */
export function typedAddress(text: string): string {
  const narrow = text.normalize('NFKC').replace(/\p{Cf}/gu, '');
  return narrow.replace(/\s*([:/.])\s*/g, '$1').trim();
}
