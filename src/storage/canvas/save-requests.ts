import type { CanvasDiff, CanvasSaved, CanvasSaveResult, CanvasState } from '../../contract/canvas-state';
import { failureText } from '../../contract/plain';
import type { ProjectRecord } from '../../contract/projects';
import type { Requests } from '../../contract/requests';
import { request } from '../../desktop/seam';

let asked: Promise<number> | undefined;
let saveApiVersion: number | null = null;

/** Which saves the main process understands: 2 with differences, 0 when it cannot say. Asked once. */
async function ensureSaveApiVersion(): Promise<number> {
  asked ??= request('canvas:apiVersion').catch(() => 0);
  const version = await asked;
  saveApiVersion ??= version;
  return saveApiVersion;
}

/** Which saves the main process understands, if it has been asked. */
export function knownSaveApiVersion(): number | null {
  return saveApiVersion;
}

/**
 * Has the main process write a canvas: the difference where it can take one, else the whole state.
 * Answers how it was written; fails with the reason when it was not. What the files hold becomes a version first where `replaces`
 * says that something of it gives way.
 */
export async function sendCanvas(
  { id, path }: Pick<ProjectRecord, 'id' | 'path'>,
  diff: CanvasDiff | null,
  state: CanvasState,
  replaces = false,
): Promise<CanvasSaved> {
  const target = { projectPath: path, projectId: id };
  const answer =
    (await sendDiff({ ...target, replaces, ...(diff ? { diff } : { fullState: state }) })) ??
    (await request('canvas:save', { ...target, state }));
  if (!answer.ok) throw new Error(answer.msg || '写入失败');
  return answer;
}

/** Answers null when only the whole state will do. */
async function sendDiff(change: Requests['canvas:saveDiff']['payload']): Promise<CanvasSaveResult | null> {
  if ((await ensureSaveApiVersion()) < 2) return null;
  try {
    const answer = await request('canvas:saveDiff', change);
    return !answer.ok && answer.msg.includes('基础存档') ? null : answer;
  } catch (failure) {
    if (!/no handler registered/i.test(failureText(failure))) throw failure;
    saveApiVersion = 0;
    return null;
  }
}
