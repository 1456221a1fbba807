/** A model's answer without the marks of headings, lists, tables and emphasis, which are only noise where all is plain text. */
export function plainWords(answer: string): string {
  return answer
    .replace(/^```.*$/gm, '')
    .replace(/^ {0,3}#{1,6} +/gm, '')
    .replace(/^( *)[*+-] +/gm, '$1· ')
    .replace(/^ *(?:\| *)?(?::?-{2,}:? *\| *)+(?::?-{2,}:? *)?\n?/gm, '')
    .replace(/^ *\|(.+)\| *$/gm, (_, cells: string) =>
      cells
        .split('|')
        .map((cell) => cell.trim())
        .join(' · '),
    )
    .replace(/\[([^[\]\n]+)\]\((https?:[^)\s]{1,2000})\)/g, '$1 $2')
    .replace(/(\*\*|__)(?=\S)(.{1,1000}?)(?<=\S)\1/g, '$2')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}
