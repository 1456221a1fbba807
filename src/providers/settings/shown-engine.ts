import type { EngineId } from '../registry/engine-ids';
import type { EngineDraft } from './engine-draft';
import type { OutcomeLine } from './outcome-line';

/** The engine that the page shows, until it shows another one. */
export interface ShownEngine {
  engine: EngineId;
  /** What the fields hold. */
  draft: EngineDraft;
  /** Whether they hold anything that is not stored. */
  isChanged: boolean;
  /** Whether the user has entered a key since the fields were stored. */
  isKeyTyped: boolean;
  /** Whether the key can be read. */
  isKeyOpen: boolean;
  /** How the last test or the last look for models has ended. */
  outcome: OutcomeLine;
  isSyncing: boolean;
  /** Changes some of this, and draws the page anew. */
  change(fields: Partial<Omit<ShownEngine, 'engine' | 'change'>>): void;
}

/** For a field whose text is kept as it is typed. */
export function typeSetting(shown: ShownEngine, field: keyof EngineDraft): (event: Event) => void {
  return ({ target }) => {
    if (target instanceof HTMLInputElement) fill(shown, field, target.value);
  };
}

/** For a field in which Enter saves what the user has typed. */
export function onEnter(save: () => void): (event: KeyboardEvent) => void {
  return (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    // The browser would take it for the beginning of another text, and the field of a stored key empties itself then.
    event.preventDefault();
    if (!event.repeat) save();
  };
}

/** What was found out with the former text, or still will be, says nothing of the new one. */
export function fill(shown: ShownEngine, field: keyof EngineDraft, text: string): void {
  const isKeyTyped = shown.isKeyTyped || field === 'apiKey';
  shown.change({ draft: { ...shown.draft, [field]: text }, isChanged: true, isKeyTyped, outcome: { text: '' } });
}
