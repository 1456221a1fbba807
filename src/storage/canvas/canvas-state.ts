import { graphStore } from '../../canvas/graph/open-graph';
import { type NodeKind, nodeKind } from '../../canvas/stage/node-kinds';
import { nodes } from '../../canvas/stage/node-list';
import { readSections, resetSections, type SectionKey, writeSections } from '../../canvas/stage/state-sections';
import { shownView } from '../../canvas/stage/view/view';
import { type CanvasState, SCHEMA_VERSION } from '../../contract/canvas-state';
import { clonePlain } from '../../contract/plain';
import { forgetKeptRecords, holdKeptRecords, withKeptEdges, withKeptNodes } from './kept-records';

type Sections = Partial<Pick<CanvasState, SectionKey>>;

/** The sections of the open canvas that no subsystem has taken over, as they were read. */
let unowned: Sections = {};

/**
 * The open canvas as one record. Records may hold live objects of their nodes: whoever keeps the
 * state beyond the current step keeps a copy. An unchanged canvas always gives the same text.
 */
export function serialize(): CanvasState {
  const { anchor, rooms, materials, currentRoom } = { ...unowned, ...writeSections() };
  const nodeRecords = withKeptNodes(nodes.map(({ type, sceneNode }) => kindOf(type).write(sceneNode)));
  return {
    version: SCHEMA_VERSION,
    ...(anchor && { anchor }),
    rooms: rooms ?? {},
    materials: materials ?? {},
    ...(currentRoom && { currentRoom }),
    // Also while a pan or a zoom is still going on.
    stage: shownView(),
    edges: withKeptEdges(graphStore().serialize(), nodeRecords),
    nodes: nodeRecords,
  };
}

/** The answer puts the sections and the kept records back as they are now. */
export function holdState(): () => void {
  const sections = clonePlain({ ...unowned, ...writeSections() });
  const bringBackKept = holdKeptRecords();
  return () => {
    takeSections(sections);
    bringBackKept();
  };
}

/** Takes over the sections of a loaded or restored state. */
export function takeSections(sections: Sections): void {
  readSections(sections);
  const owned = writeSections();
  unowned = Object.fromEntries(Object.entries(sections).filter(([key]) => !Object.hasOwn(owned, key)));
}

/** Lets go of everything that is part of the state but not on the stage. */
export function forgetState(): void {
  resetSections();
  unowned = {};
  forgetKeptRecords();
}

function kindOf(type: string): NodeKind {
  const kind = nodeKind(type);
  if (!kind) throw new Error(`画布上有未知类型的节点：${type}`);
  return kind;
}
