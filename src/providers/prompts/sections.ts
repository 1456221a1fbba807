import { type PromptFlavor, promptFlavorFor } from '../registry/model-tuning';

/** One titled part of a prompt. Whoever writes it knows nothing of the model that will read it. */
export interface PromptSection {
  title: string;
  /** Without one the section is left out. */
  value: string;
  /** The higher comes first, for the models that read the beginning best. */
  priority: number;
}

/** How a flavour joins its sections. */
interface Joining {
  /** By priority, and not in the order in which they were written. */
  sorts?: true;
  write(section: PromptSection): string;
  between: string;
  end?: string;
}

const JOININGS: Record<PromptFlavor, Joining> = {
  keyword: { sorts: true, write: ({ title, value }) => `${title && `【${title}】`}${value}；`, between: '\n' },
  concise: { sorts: true, write: ({ value }) => value, between: '；', end: '。' },
  structured: { write: ({ title, value }) => `${title && `【${title}】\n`}${value}`, between: '\n' },
  natural: { write: ({ title, value }) => `${title && `${title}：`}${value}。`, between: '\n' },
};

/** In which way a model likes to be asked. */
export const promptFlavorForModel = promptFlavorFor;

/** The prompt that suits a model; empty when no section says anything. The task is the caller's own note. */
export function composePromptSections(engine: string, model: string, _task: string, sections: PromptSection[]): string {
  const { sorts, write, between, end = '' } = JOININGS[promptFlavorForModel(engine, model)];
  const said = sections.map(trimmed).filter(({ value }) => value);
  if (said.length === 0) return '';
  if (sorts) said.sort((one, other) => other.priority - one.priority);
  return said.map(write).join(between) + end;
}

/** The flavour has an ending of its own. */
function trimmed({ title, value, priority }: PromptSection): PromptSection {
  return { title: title.trim(), value: value.trim().replace(/[。；]+$/, ''), priority: Number(priority) || 0 };
}
