/** One part of a request, without the marks around it. */
export interface Clause {
  text: string;
  /** It ends with a question mark. */
  isQuestion: boolean;
}

const PARTS = /[，,。;；!！?？\n]+|(?<!\d)\.|\.(?!\d)|(?=然后|接着(?!跑|做|来|运行|执行)|并且)/;

/** A request part by part, in lower case and without blanks. */
export function clausesOf(request: string): Clause[] {
  const text = request.normalize('NFKC').toLowerCase();
  const parts = text.split(new RegExp(`(${PARTS.source})`));
  return parts.flatMap((part, place) => {
    const plain = part?.replace(/\s+/g, '');
    if (place % 2 === 1 || !plain) return [];
    return { text: plain, isQuestion: parts[place + 1]?.includes('?') ?? false };
  });
}
