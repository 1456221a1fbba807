import type { CanvasState } from '../../contract/canvas-state';

/** The parts of the canvas state that live beside nodes, edges and view. */
export type SectionKey = 'anchor' | 'rooms' | 'materials' | 'currentRoom';

type Sections = Partial<Pick<CanvasState, SectionKey>>;

/** One such part. The subsystem that owns the data registers it; loading and saving know only this. */
interface StateSection<Key extends SectionKey> {
  key: Key;
  /** Takes over the value of a loaded or restored state; undefined when the state has none. */
  read(value: CanvasState[Key] | undefined): void;
  /** The value to be saved. */
  write(): CanvasState[Key];
  /** Goes back to the value of an empty canvas. */
  reset(): void;
}

interface RegisteredSection {
  readFrom(sections: Sections): void;
  write(): unknown;
  reset(): void;
}

const registered = new Map<SectionKey, RegisteredSection>();

let room = '';

registerSection({
  key: 'currentRoom',
  read: (value) => setCurrentRoom(value ?? ''),
  write: currentRoom,
  reset: () => setCurrentRoom(''),
});

/** The room that the user works in; empty when none. */
export function currentRoom(): string {
  return room;
}

export function setCurrentRoom(name: string): void {
  room = name;
}

export function registerSection<Key extends SectionKey>({ key, read, write, reset }: StateSection<Key>): void {
  registered.set(key, { readFrom: (sections) => read(sections[key]), write, reset });
}

/** Hands every registered section its part of a loaded or restored state. */
export function readSections(sections: Sections): void {
  for (const section of registered.values()) section.readFrom(sections);
}

/** What the registered sections have to be saved; a part that nobody owns is missing. */
export function writeSections(): Sections {
  return Object.fromEntries([...registered].map(([key, section]) => [key, section.write()]));
}

export function resetSections(): void {
  for (const section of registered.values()) section.reset();
}
