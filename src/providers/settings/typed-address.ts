/**
 * An address as its user means it. Chats and Chinese keyboards put wide signs and blanks into it, which look like those
 * that belong there, or like nothing.
 */
export function typedAddress(text: string): string {
  return text.normalize('NFKC').replace(/[\s\p{Cf}]/gu, '');
}
