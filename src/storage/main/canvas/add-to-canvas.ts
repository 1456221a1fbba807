import { type CanvasSaveResult, type NewRecords, SCHEMA_VERSION } from '../../../contract/canvas-state';
import { loadCanvasState } from './load-canvas';
import { saveCanvas, saveCanvasDiff } from './save-canvas';

/**
 * Puts new nodes and edges behind whatever a project's files hold now, which nobody has on the canvas. An edge whose other
 * end has gone meanwhile is left out. The same ones added again change nothing.
 */
export async function addToCanvas(
  projectPath: string,
  { nodes, edges }: NewRecords,
  projectId?: string,
): Promise<CanvasSaveResult> {
  const found = await loadCanvasState(projectPath);
  if (found.source === 'error') return { ok: false, msg: found.msg };
  const present = new Set([...(found.state?.nodes ?? []), ...nodes].map(({ id }) => id));
  const whole = edges.filter(({ from, to }) => present.has(from) && present.has(to));
  if (found.ok) {
    const diff = { nodeUpserts: nodes, nodeDeletes: [], edgeUpserts: whole, edgeDeletes: [], meta: {} };
    return saveCanvasDiff(projectPath, diff, projectId);
  }
  const stage = { x: 0, y: 0, scale: 1 };
  const state = { version: SCHEMA_VERSION, rooms: {}, materials: {}, stage, edges: whole, nodes };
  return saveCanvas(projectPath, state, projectId);
}
