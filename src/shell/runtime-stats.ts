/** What the open canvas is made of and how it runs, at one moment. */
export interface RuntimeStats {
  nodes: number;
  edges: number;
  /** How many nodes there are of each kind, the kinds in the order in which they first occur. */
  byType: Record<string, number>;
  selected: number;
  /** Nodes with a generation running. */
  running: number;
  /** Results that are still to come. */
  pending: number;
  /** Whether there are unsaved changes. */
  dirty: boolean;
  undo: number;
  redo: number;
  /** In percent. */
  zoom: number;
  viewport: { w: number; h: number } | null;
  /** How many nodes are drawn at all; null while nothing leaves out those out of sight. */
  culling: { enabled: boolean; total: number; visible: number; culled: number } | null;
  /** The pictures that are held decoded; null while nobody keeps count. */
  images: { fullCount: number; fullMB: number; thumbCount: number; thumbMB: number; worker: boolean } | null;
  /** Nodes that are drawn from a bitmap of theirs. */
  bitmapCache: number;
  /** What the next save compares the canvas with, and by which version of the saving requests; null before the first. */
  save: { snapshot: boolean; snapshotNodes: number; api: number | null };
  memory: { usedMB: number; totalMB: number; limitMB: number } | null;
  /** When the figures were taken, as an ISO 8601 text. */
  savedAt: string;
}

const sources: Array<() => Partial<RuntimeStats>> = [];

/** `read` answers the figures that one folder knows. It runs only when somebody looks at them. */
export function registerRuntimeStats(read: () => Partial<RuntimeStats>): void {
  sources.push(read);
}

/** All figures as they are now; null while nobody has any. What no one counts is not there yet, and so 0 or null. */
export function runtimeStats(): RuntimeStats | null {
  if (sources.length === 0) return null;
  const none: RuntimeStats = {
    nodes: 0,
    edges: 0,
    byType: {},
    selected: 0,
    running: 0,
    pending: 0,
    dirty: false,
    undo: 0,
    redo: 0,
    zoom: 0,
    viewport: null,
    culling: null,
    images: null,
    bitmapCache: 0,
    save: { snapshot: false, snapshotNodes: 0, api: null },
    memory: scriptMemory(),
    savedAt: new Date().toISOString(),
  };
  return Object.assign(none, ...sources.map((read) => read()));
}

/** Chromium's own measure of the page's script memory. It is exact only with the switch that the start sets. */
function scriptMemory(): RuntimeStats['memory'] {
  const { memory } = performance as Performance & {
    memory?: { usedJSHeapSize: number; totalJSHeapSize: number; jsHeapSizeLimit: number };
  };
  if (!memory) return null;
  const inMB = (bytes: number) => Math.round(bytes / 2 ** 20);
  return {
    usedMB: inMB(memory.usedJSHeapSize),
    totalMB: inMB(memory.totalJSHeapSize),
    limitMB: inMB(memory.jsHeapSizeLimit),
  };
}
