/**
 * Where an entry stands in a list that several features fill. The list names its sections in their order; within one,
 * entries stand as they were registered.
 */
export interface Placed<Section extends string> {
  section: Section;
  /** Right before or after another entry of the section, which goes by its `id` or `command`. */
  before?: string;
  after?: string;
  id?: string;
  command?: string;
}

/** The entries of each section in their order, one list for every section. */
export function inSections<Section extends string, Entry extends Placed<Section>>(
  sections: readonly Section[],
  entries: readonly Entry[],
): Entry[][] {
  return sections.map((section) => inOrder(entries.filter((entry) => entry.section === section)));
}

function inOrder<Entry extends Placed<string>>(entries: readonly Entry[]): Entry[] {
  const ordered = new Set<Entry>();
  const begun = new Set<Entry>();
  const put = (entry: Entry) => {
    if (begun.has(entry)) return;
    begun.add(entry);
    entries.filter(({ before }) => goesBy(entry, before)).forEach(put);
    ordered.add(entry);
    entries.filter(({ after }) => goesBy(entry, after)).forEach(put);
  };
  const isBeside = ({ before, after }: Entry) => entries.some((each) => goesBy(each, before) || goesBy(each, after));
  entries.filter((entry) => !isBeside(entry)).forEach(put);
  // Those that only name each other.
  entries.forEach(put);
  return [...ordered];
}

function goesBy({ id, command }: Placed<string>, name: string | undefined): boolean {
  return name !== undefined && (name === id || name === command);
}
