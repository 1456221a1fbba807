import type { Settable } from '../../canvas/editing/history/typing';
import { fedBy } from '../../canvas/graph/connected';
import { afterMutation } from '../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { pushUndoCommand } from '../../canvas/stage/history/history';
import { canvasNodes } from '../../canvas/stage/node-list';
import { projectScope } from '../../canvas/stage/project-scope';
import { registerSection } from '../../canvas/stage/state-sections';
import { asRecord, isRecord } from '../../contract/plain';
import { type MaterialEntry, type MaterialSet, readMaterialSet } from './entries';
import type { SlotKey } from './slots';

/** The room of whoever has named none. */
export const UNNAMED_ROOM = '未命名空间';

type Part = SlotKey | 'reference';

/** What the parts of a set are to be; one that is undefined goes. */
type Change = { readonly [Key in Part]?: MaterialSet[Key] | undefined };

/** A set as it is stored, with what this version does not know of it. */
type StoredSet = Readonly<Record<string, unknown>>;

/** The materials of all rooms by their names. Replaced, never patched: whoever has taken a set keeps it as it was. */
let materialStore: Readonly<Record<string, unknown>> = {};

export function startMaterialStore(): void {
  registerSection({
    key: 'materials',
    read: (stored) => {
      materialStore = asRecord(stored);
    },
    write: () => ({ ...materialStore }),
    reset: () => {
      materialStore = {};
    },
  });
}

/** The materials of a room; null when it has none. */
export function materialsForRoom(room: string): MaterialSet | null {
  const stored = storedSet(room);
  return stored && readMaterialSet(stored);
}

/** The materials of a room as they are stored, for another project; null when it has none. */
export function storedSet(room: string): StoredSet | null {
  const set = Object.hasOwn(materialStore, room) ? materialStore[room] : null;
  return isRecord(set) ? set : null;
}

/** Gives a room the materials that it has in another project, unless it has some of its own. */
export function adoptMaterials(room: string, stored: unknown): void {
  if (isRecord(stored) && !storedSet(room)) replace(room, stored);
}

/**
 * Brings materials of another project for a room. One that has others keeps these, and what is brought goes into a room beside it.
 * Answers which it is, and how an undo step takes the materials off again.
 */
export function bringMaterials(wanted: string, brought: Record<string, unknown>) {
  const hasOthers = (name: string) => storedSet(name) && asShown(storedSet(name)) !== asShown(brought);
  let room = wanted;
  for (let number = 2; hasOthers(room); number += 1) room = `${wanted} ${number}`;
  const isNew = !storedSet(room);
  let away: StoredSet | null = brought;
  const comeBack = () => {
    adoptMaterials(room, away);
  };
  const leave = () => {
    away = storedSet(room);
    if (isNew) replace(room, {});
  };
  comeBack();
  return { room, comeBack, leave };
}

/** The same picture has another file in each project. */
function asShown(set: StoredSet | null): string {
  return JSON.stringify(set, (key, value: unknown) => (key === 'src' ? '' : value));
}

/** The nodes that show the materials of a room, and those that work with them. */
function showingMaterials(room: string): CanvasNode[] {
  const own = canvasNodes().filter(({ vdType, vdRoom }) => vdType === 'material' && (vdRoom || UNNAMED_ROOM) === room);
  return [...new Set([...own, ...own.flatMap(fedBy)])];
}

/** The material of one surface, for `typeInto`. */
export function materialPlace(room: string, slot: SlotKey): Settable<MaterialEntry> {
  return {
    id: `material ${slot} ${room}`,
    read: () => materialsForRoom(room)?.[slot] ?? {},
    write: (fields) => put(room, { [slot]: { ...storedEntry(room, slot), ...fields } }),
    seenOn: () => showingMaterials(room),
  };
}

/** Changes a material again and again while an editor of its own is open: one undo step, which holds what has changed. */
export function editMaterial(room: string, slot: SlotKey) {
  const place = materialPlace(room, slot);
  const scope = projectScope();
  const pick = (names: readonly string[]): MaterialEntry => {
    const present: Record<string, unknown> = { ...place.read() };
    return Object.fromEntries(names.map((name) => [name, present[name]]));
  };
  let before: MaterialEntry = {};
  return {
    write(fields: MaterialEntry): void {
      before = { ...pick(Object.keys(fields)), ...before };
      place.write(fields);
      afterMutation(undefined, showingMaterials(room));
    },
    end(): void {
      const after = pick(Object.keys(before));
      if (!scope?.isOpen() || JSON.stringify(after) === JSON.stringify(before)) return;
      pushUndoCommand({ undo: () => place.write(before), redo: () => place.write(after) });
    },
  };
}

/**
 * Changes some of a room's materials as one undo step, which brings back only these, and ends the change. What the user has
 * undone after it was `begun` can still be redone.
 */
export function changeMaterials(room: string, change: Change, message: string, begun?: number): void {
  const stored = storedSet(room);
  const before = Object.fromEntries(Object.keys(change).map((part) => [part, stored?.[part]]));
  const after = Object.fromEntries(
    Object.entries(change).map(([part, value]) => [part, value && { ...asRecord(stored?.[part]), ...value }]),
  );
  put(room, after);
  pushUndoCommand({ undo: () => put(room, before), redo: () => put(room, after) }, undefined, begun);
  afterMutation(message);
}

function storedEntry(room: string, part: Part): Record<string, unknown> {
  const set = storedSet(room);
  return set && Object.hasOwn(set, part) ? asRecord(set[part]) : {};
}

function put(room: string, parts: Readonly<Record<string, unknown>>): void {
  const set = Object.entries({ ...storedSet(room), ...parts }).filter(
    ([part, value]) => !Object.hasOwn(parts, part) || says(value),
  );
  replace(room, Object.fromEntries(set));
}

/** An empty set goes, too. */
function replace(room: string, set: StoredSet): void {
  const others = Object.entries(materialStore).filter(([name]) => name !== room);
  const own = Object.keys(set).length > 0 ? [[room, set] as const] : [];
  materialStore = Object.fromEntries([...others, ...own]);
}

/** Whether anything is left of a material, or of a picture. */
function says(part: unknown): boolean {
  const { name, surfaceLabel, ref, src } = asRecord(part);
  const words = [name, surfaceLabel].some((word) => String(word ?? '').trim());
  return words || !!(ref || src);
}
