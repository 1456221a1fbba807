import { failureText } from '../../../contract/plain';
import { writeBeside } from '../../../desktop/main/durable-files';
import type { CanvasCacheEntry } from './canvas-cache';
import { canvasFilePaths } from './canvas-paths';
import { type LiveState, plainState, stateText } from './live-state';
import { keepReplacedCanvas, type Replaced } from './save-followers';

/** Keeps a canvas that is about to give way: among the versions, or else in a file beside the canvas. */
export async function keepReplaced({ projectPath, state }: CanvasCacheEntry, which: Replaced): Promise<void> {
  try {
    await keepReplacedCanvas(projectPath, plainState(state), which);
  } catch (failure) {
    console.warn('[versions] no version of what gives way:', failureText(failure));
    await writeBeside(canvasFilePaths(projectPath).base, 'replaced', stateText(state));
  }
}

/**
 * Keeps what is known of a project when its folder holds another canvas, or only an id, and not all of it is there. Answers
 * whether there was anything to keep.
 */
export async function keepOurs(known: CanvasCacheEntry, found: CanvasCacheEntry | string): Promise<boolean> {
  const projectId = typeof found === 'string' ? found : found.projectId;
  // Another project has come into the folder.
  if (known.projectId && projectId && known.projectId !== projectId) return false;
  if (typeof found !== 'string' && holdsAll(found.state, known.state)) return false;
  try {
    await keepReplaced(known, 'ours');
    return true;
  } catch (failure) {
    // What was only read here is another computer's to keep. It may be a folder that nobody can write to.
    if (known.isOwn) throw failure;
    console.warn('[canvas] what was there before could not be kept:', failureText(failure));
    return false;
  }
}

/** Whether all that is on one canvas is on another as well, wherever the view is. */
export function holdsAll(whole: LiveState, part: LiveState): boolean {
  const { stage, version, ...sections } = part.meta;
  const isThere = (value: unknown, other: unknown) =>
    value === other || JSON.stringify(value) === JSON.stringify(other);
  return (
    [...part.nodes].every(([id, node]) => isThere(node, whole.nodes.get(id))) &&
    [...part.edges].every(([id, edge]) => isThere(edge, whole.edges.get(id))) &&
    Object.entries(sections).every(([key, section]) => isThere(section, whole.meta[key as keyof typeof sections]))
  );
}
