/** One part of a request, without the marks around it. */
export interface Clause {
  text: string;
  /** What stands between its blanks. */
  pieces: string[];
  /** It ends with a question mark. */
  isQuestion: boolean;
}

const PARTS =
  /[，,。;；!！?？()\n]+|(?<!\d)[.:]|[.:](?!\d)|(?=然后|接着(?!跑|做|来|运行|执行)|并且)|(?<!不)但是?(?!凡)/;

/** What stands for a word of orders where languages are mixed, or the keyboard has chosen another one that sounds alike. */
const TYPED: readonly (readonly [typed: RegExp, meant: string])[] = [
  [/render(?:ing)?(?![a-z])|[宣选喧炫轩]染/g, '渲染'],
  [/upscale(?![a-z])/g, '放大'],
];

/** A request part by part, in lower case and without blanks. */
export function clausesOf(request: string): Clause[] {
  const typed = request.normalize('NFKC').toLowerCase();
  const text = TYPED.reduce((all, [word, meant]) => all.replace(word, meant), typed);
  const parts = text.split(new RegExp(`(${PARTS.source})`));
  return parts.flatMap((part, place) => {
    const pieces = part?.split(/\s+/).filter(Boolean) ?? [];
    if (place % 2 === 1 || !pieces.length) return [];
    return { text: pieces.join(''), pieces, isQuestion: parts[place + 1]?.includes('?') ?? false };
  });
}
